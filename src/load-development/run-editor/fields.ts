import { listShownIn, listTypedIn, velocityListProblem } from '../../chronograph/velocity-lists';
import type { DocumentSettings } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import {
  type Doubt,
  type FieldProblem,
  type FormField,
  type FormOption,
  fieldProblem,
  judgeField,
  judgeKnownField,
} from '../../ui/form/fields';
import { type BatchField, batchText, readRounds, updateBatchDraftField } from './batch-draft';
import { changed, cycleOf, type Edit, type RunContent, savedMeanwhile, withEntries } from './draft';
import type { CycleDraft } from './function-cycle';
import { firedAt } from './points';
import { codeOptions, fieldsOfRun, pointFields, type RunField, velocitiesKey } from './run-fields';
import { displayDoubt, withEntry } from './summary-unit';

/** A field of the run editor: what it shows of all that stands there, and what a typed text makes of that. */
export interface EditorField extends FormField, Pick<RunField, 'isWords' | 'display'> {
  load(content: RunContent): string;
  enter(text: string): Edit;
  /** What is wrong there for as long as it stands so. */
  problemIn(content: RunContent): string | undefined;
  /** What is saved there, of a text that doesn't wait for the run's own save. */
  savedIn?(content: RunContent): string;
}

const entered = (field: RunField, text: string): Edit =>
  changed(({ run, draft: { entries } }) => {
    const saved = field.load(run);
    const { text: before = saved, over = saved } = entries[field.key] ?? {};
    return { entries: withEntry(field, entries, text, before, over) };
  });

/** The field as one of the editor. */
export const ofRun = (field: RunField): EditorField => ({
  ...field,
  load: ({ run, draft }) => draft.entries[field.key]?.text ?? field.load(run),
  enter: (text) => (content) => {
    const { [field.key]: _, ...entries } = content.draft.entries;
    // Whoever has taken a change back has nothing to save.
    return text === field.load(content.run)
      ? changed(() => ({ entries }))(content)
      : entered(field, text)(content);
  },
  problemIn(content) {
    const { run, draft } = content;
    const saved = savedMeanwhile(field, content);
    if (saved === '') return 'Another phone emptied this field meanwhile.';
    if (saved !== null) return `Another phone saved “${saved}” here meanwhile.`;
    return fieldProblem(field, draft.entries[field.key]?.text ?? field.load(run), run);
  },
});

/** The fields that the run itself keeps, from the top down. */
export const savedFields = ({ run }: RunContent): EditorField[] => fieldsOfRun(run).map(ofRun);

/** Worked out once for all fields that a save looks at. */
const asEntered = remembered(withEntries);

/**
 * Why what was typed there, or another text, looks like a slip, or tells of more powder than is published for the rounds. What is wrong with a text, its
 * field says by itself.
 */
export function fieldDoubt(
  field: EditorField,
  content: RunContent,
  wordsDoubt?: (text: string, field: EditorField) => Doubt | undefined,
  text = field.load(content),
): FieldProblem | undefined {
  const { run, draft } = content;
  const entered = asEntered(content);
  const before = draft.entries[field.key]?.over ?? field.savedIn?.(content) ?? text;
  if (text === before) {
    // Nobody is asked about what was saved, unless a value beside it says something else by now.
    const problem = judgeKnownField(field, text, entered, run);
    return problem?.mayStand ? problem : undefined;
  }
  const problem = judgeField(field, text, entered, false);
  if (problem) return problem.mayStand || problem.readings || problem.instead ? problem : undefined;
  const ofDisplay = displayDoubt(field, draft.entries);
  if (ofDisplay) return { key: field.key, mayStand: true, ...ofDisplay };
  const doubt = field.isWords ? wordsDoubt?.(text, field) : undefined;
  // Notes are written on: what they said before was answered then.
  if (field.multiline && wordsDoubt?.(before, field)?.message === doubt?.message) return undefined;
  return doubt && { key: field.key, mayStand: true, ...doubt };
}

/** Velocities are typed as the chronograph shows them: in the unit that its owner has chosen. */
export const velocitiesField = (
  resultId: string,
  place: number,
  { velocityUnit: unit }: Pick<DocumentSettings, 'velocityUnit'> = { velocityUnit: 'fps' },
): EditorField => ({
  key: velocitiesKey(resultId),
  label: `Add new individual velocities (${unit === 'mps' ? 'm/s' : 'fps'}; existing raw values cannot be edited)`,
  fullName: `Point ${place}, new velocities in ${unit === 'mps' ? 'metres' : 'feet'} per second`,
  multiline: true,
  read: (typed) => typed,
  load: ({ draft }) => listShownIn(draft.velocities[resultId] ?? '', unit),
  enter: (text) =>
    changed(({ draft }) => ({
      velocities: { ...draft.velocities, [resultId]: listTypedIn(text, unit) },
    })),
  problemIn: ({ draft }) => velocityListProblem(draft.velocities[resultId] ?? ''),
});

/** Whoever types velocities needn't count them: the save does, and the field shows what will stand there. */
export function shotsField(resultId: string, place: number): EditorField {
  const { shots } = pointFields(resultId, place);
  const field = ofRun(shots);
  return {
    ...field,
    // Beside new velocities, the saved count is another word than none.
    enter: (text) => entered(shots, text),
    load(content) {
      return field.key in content.draft.entries ? field.load(content) : String(firedAt(content, resultId));
    },
  };
}

export const batchKey = (batchId: string, field: BatchField): string => `batch.${batchId}.${field}`;

export const batchField = (
  batchId: string,
  field: BatchField,
  look: Pick<EditorField, 'label' | 'fullName' | 'keyboard' | 'multiline'>,
): EditorField => ({
  ...look,
  key: batchKey(batchId, field),
  isWords: field === 'notes',
  savedIn:
    field === 'notes' ? ({ batches }) => batches.find(({ id }) => id === batchId)?.notes ?? '' : undefined,
  read: (typed) => typed,
  load: ({ batchDraft }) => batchText(batchDraft, batchId, field),
  enter: (value) => (content) => {
    const batch = content.batches.find(({ id }) => id === batchId);
    if (!batch) return content;
    return { ...content, batchDraft: updateBatchDraftField({ ...content.batchDraft, batch, field, value }) };
  },
  problemIn({ batchDraft }) {
    const text = batchText(batchDraft, batchId, field);
    if (field !== 'actualRoundsLoaded' || !text.trim() || readRounds(text) !== null) return undefined;
    return 'Enter a whole number of rounds, such as 12.';
  },
});

/** What was typed of boxes, and waits to be confirmed there: rounds may be fired before that. */
export const notesOfBoxes = (content: RunContent): EditorField[] =>
  content.batches
    .filter(({ id, notes }) => batchText(content.batchDraft, id, 'notes') !== notes)
    .map(({ id }) => batchField(id, 'notes', { label: 'Loading notes', multiline: true }));

const MODES = codeOptions(['magazine', 'single_feed']);
const OUTCOMES = codeOptions(['pass', 'fail', 'not_observed']);

/** What is written down of a cycle, in this order. */
const CYCLE_LINES: readonly [member: keyof CycleDraft, label: string, options?: readonly FormOption[]][] = [
  ['mode', 'MODE', MODES],
  ['magazineId', 'Magazine ID / configuration'],
  ['feed', 'FEED', OUTCOMES],
  ['chamber', 'CHAMBER', OUTCOMES],
  ['boltClosure', 'BOLT CLOSURE', OUTCOMES],
  ['extraction', 'EXTRACTION', OUTCOMES],
  ['ejection', 'EJECTION', OUTCOMES],
  ['failureCode', 'Failure code / type'],
  ['notes', 'Cycle note'],
];

export const cycleKey = (resultId: string, member: keyof CycleDraft): string => `cycle.${resultId}.${member}`;

export const cycleFields = (resultId: string): EditorField[] =>
  CYCLE_LINES.map(([member, label, options]) => ({
    key: cycleKey(resultId, member),
    label,
    options,
    read: (typed) => typed,
    load: (content) => cycleOf(content, resultId)[member],
    enter: (text) => (content) => {
      const cycle = { ...cycleOf(content, resultId), [member]: text };
      return { ...content, begunCycles: { ...content.begunCycles, [resultId]: cycle } };
    },
    problemIn: () => undefined,
  }));

/** The way of the keyboard's "next": down the run's details, from batch to batch, and through the points. */
export const keysInOrder = ({ run, batches }: RunContent): string[] => [
  ...batches.map(({ id }) => batchKey(id, 'actualRoundsLoaded')),
  ...fieldsOfRun(run).flatMap(({ key, options }) => (options ? [] : key)),
];
