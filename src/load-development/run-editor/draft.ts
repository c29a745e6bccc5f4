import type { VelocityUnit } from '../../chronograph/export-units';
import { typedVelocities } from '../../chronograph/velocity-lists';
import { membersOf } from '../../shared/stored-values';
import { listed } from '../../shared/words';
import { fieldProblem, ownUnitOf } from '../../ui/form/fields';
import { toldInField } from '../../ui/form/overtaken';
import { NONE_TAKEN_BACK, type TakenBack } from '../model/evidence/taken-back';
import type {
  DevelopmentBatch,
  DevelopmentPointResult,
  DevelopmentRun,
  FunctionObservation,
} from '../model/records/run-types';
import { type BatchDraft, batchDraftHasPendingChanges, batchDraftOver } from './batch-draft';
import {
  BLANK_CYCLE,
  type CycleDraft,
  functionObservation,
  isCycleBegun,
  isCycleObserved,
  passedCycle,
} from './function-cycle';
import { fieldsOfRun, type RunField, velocitiesKey } from './run-fields';

interface Entry {
  text: string;
  /** What the saved run said there when somebody began to type. */
  over: string;
  /** The unit in which it was read from a display, where that was another one than the field's. */
  typedIn?: VelocityUnit;
}

type ByKey<Value> = Readonly<Record<string, Value>>;

/** What waits for the next save of the run. It stands over the saved run, whatever becomes of that meanwhile. */
export interface RunDraft {
  /** The texts of the run's own fields. */
  entries: ByKey<Entry>;
  /** New velocities, by point result. */
  velocities: ByKey<string>;
  /** New function cycles, by point result. */
  cycles: ByKey<readonly FunctionObservation[]>;
}

export const BLANK_DRAFT: RunDraft = { entries: {}, velocities: {}, cycles: {} };

/** All that stands in the run editor. */
export interface RunContent {
  /** As they are saved. */
  run: DevelopmentRun;
  batches: readonly DevelopmentBatch[];
  /** Shots that stand in the run by mistake. */
  takenBack: TakenBack;
  draft: RunDraft;
  /** What is typed of each batch until it is confirmed. */
  batchDraft: BatchDraft;
  /** The function cycle that is being written down, by point result. */
  begunCycles: ByKey<CycleDraft>;
}

/** One change of all that. */
export type Edit = (content: RunContent) => RunContent;

/** What outlives the app: a release that reads it must expect another one's form. */
export type KeptContent = Pick<RunContent, 'draft' | 'batchDraft' | 'begunCycles'>;

export function openedContent(
  run: DevelopmentRun,
  batches: readonly DevelopmentBatch[],
  kept: unknown,
  takenBack = NONE_TAKEN_BACK,
): RunContent {
  const { draft, batchDraft, begunCycles } = membersOf(kept);
  const { controls, touched } = membersOf(batchDraft);
  const typed: BatchDraft = {
    controls: { counts: {}, notes: {}, lots: {}, ...membersOf(controls) },
    touched: membersOf(touched) as BatchDraft['touched'],
  };
  return {
    run,
    batches,
    takenBack,
    draft: { ...BLANK_DRAFT, ...membersOf(draft) },
    batchDraft: batchDraftOver(batches, typed),
    begunCycles: membersOf(begunCycles) as RunContent['begunCycles'],
  };
}

/** Whether the run has to be saved. */
export const isUnsaved = ({ draft }: Pick<RunContent, 'draft'>): boolean =>
  Object.values(draft).some((part) => Object.keys(part).length > 0);

/** Whether what was typed of a box still waits to be confirmed. */
export const isBoxUnconfirmed = ({ batchDraft }: RunContent, batch: DevelopmentBatch): boolean =>
  batchDraftHasPendingChanges({ batches: [batch], ...batchDraft });

/** Whether something was typed that a save of the run doesn't take along. */
export const isUnconfirmed = ({ batches, batchDraft, begunCycles }: RunContent): boolean =>
  batchDraftHasPendingChanges({ batches, ...batchDraft }) || Object.values(begunCycles).some(isCycleBegun);

/** The same in words, with its place: a closed part doesn't show what was typed there. Empty where nothing was. */
export function unconfirmedText(content: RunContent): string {
  const { run, batches, begunCycles } = content;
  const boxes = batches.flatMap((batch, i) =>
    isBoxUnconfirmed(content, batch) ? `the box of point ${i + 1}` : [],
  );
  const cycles = run.results.flatMap(({ id }, i) =>
    begunCycles[id] && isCycleBegun(begunCycles[id]) ? `the function cycle of point ${i + 1}` : [],
  );
  const where = listed([...boxes, ...cycles]);
  return where && `Confirm or reset what you typed at ${where}: saving the run doesn’t do that.`;
}

/** What the owner does before they can leave the run. */
export const toSettle = (content: RunContent): string =>
  [isUnsaved(content) && 'Save run changes.', unconfirmedText(content)].filter(Boolean).join(' ') ||
  'Wait until this is saved.';

/** Changes what waits for the save. */
export const changed =
  (part: (content: RunContent) => Partial<RunDraft>): Edit =>
  (content) => ({ ...content, draft: { ...content.draft, ...part(content) } });

/** The saved run with what was typed into its fields. */
export const withEntries = ({ run: saved, draft }: Pick<RunContent, 'run' | 'draft'>): DevelopmentRun =>
  fieldsOfRun(saved).reduce((run, field) => {
    const entry = draft.entries[field.key];
    return entry ? field.enter(run, entry.text) : run;
  }, saved);

/** What another phone saved in a field while somebody typed into it here. */
export function savedMeanwhile(field: RunField, { run, draft }: RunContent): string | null {
  const entry = draft.entries[field.key];
  if (!entry) return null;
  const saved = field.load(run);
  // The common case comes first: this is asked with every key.
  if (saved === entry.over) return null;
  return saved === field.load(field.enter(run, entry.text)) ? null : saved;
}

export interface Unsavable {
  key: string;
  name: string;
}

/** The fields of all that is unsaved, when none of it can be saved as it stands; another press on SAVE is no help. */
export function unsavable({ run, draft }: RunContent): Unsavable[] {
  const entries = fieldsOfRun(run).filter(({ key }) => key in draft.entries);
  const unread = entries.filter((field) => fieldProblem(field, draft.entries[field.key]!.text, run));
  const lists = run.results.flatMap(({ id }, i) =>
    draft.velocities[id]?.trim() ? { id, place: i + 1 } : [],
  );
  const isAll =
    unread.length === entries.length &&
    Object.keys(draft.cycles).length === 0 &&
    lists.every(({ id }) => typedVelocities(draft.velocities[id]).length === 0);
  if (!isAll) return [];
  return [
    ...unread.map(({ key, label, fullName: name = label }) => ({ key, name })),
    ...lists.map(({ id, place }) => ({ key: velocitiesKey(id), name: `Point ${place}, new velocities` })),
  ];
}

/** The fields that another phone changed as well. */
export const overtakenFields = (content: RunContent): RunField[] =>
  Object.keys(content.draft.entries).length === 0
    ? []
    : fieldsOfRun(content.run).filter((field) => savedMeanwhile(field, content) !== null);

/** What another phone saved in such a field, beside what stands here: whoever saves theirs should know what it takes the place of. */
export function overtakenText(field: RunField, { run, draft }: RunContent): string {
  const told = (text: string) => {
    const isValue = field.options !== undefined || ownUnitOf(field) !== undefined;
    return (
      (isValue ? toldInField(field, text)?.replace('\u00a0', ' ') : text.trim() && `“${text.trim()}”`) ||
      'nothing'
    );
  };
  const { fullName = field.label, key } = field;
  return `${fullName}: ${told(field.load(run))} there, ${told(draft.entries[key]?.text ?? '')} here`;
}

/** Lets go of what was typed where another phone saved something else. */
export const takeSaved: Edit = (content) => {
  const overtaken = new Set(overtakenFields(content).map(({ key }) => key));
  const entries = Object.entries(content.draft.entries).filter(([key]) => !overtaken.has(key));
  return changed(() => ({ entries: Object.fromEntries(entries) }))(content);
};

export const cycleOf = ({ begunCycles }: RunContent, resultId: string): CycleDraft => ({
  ...BLANK_CYCLE,
  ...begunCycles[resultId],
});

export const clearCycle =
  (resultId: string): Edit =>
  (content) => {
    const { [resultId]: _, ...begunCycles } = content.begunCycles;
    return { ...content, begunCycles };
  };

/** The cycle waits for the next save; the next one can be written down. */
export const appendCycle =
  (resultId: string, cycleIn = (content: RunContent) => cycleOf(content, resultId)): Edit =>
  (content) => {
    const cycle = cycleIn(content);
    if (!isCycleObserved(cycle)) return content;
    const { cycles } = content.draft;
    const observed = [...(cycles[resultId] ?? []), functionObservation(cycle)];
    return changed(() => ({ cycles: { ...cycles, [resultId]: observed } }))(clearCycle(resultId)(content));
  };

/** Most rounds feed well: one press writes down the next of them. */
export const appendPassedCycle = ({ id, functionObservations }: DevelopmentPointResult): Edit =>
  appendCycle(id, (content) => {
    const last = [...functionObservations, ...(content.draft.cycles[id] ?? [])].at(-1);
    return passedCycle(cycleOf(content, id), last);
  });
