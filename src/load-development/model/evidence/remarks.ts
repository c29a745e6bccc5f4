import { ownNote } from '../../../records/app-notes';
import { isAnsweredBy } from '../../../records/charges/notes/answered-notes';
import { type NotedCharge, notedText, writtenOf } from '../../../records/charges/notes/noted-rounds';
import { tellsOfPressure } from '../../../records/charges/notes/pressure-signs';
import { isOfCharge } from '../../../records/charges/notes/told-of-charge';
import { openNumbersIn } from '../../../records/charges/numbers/bare-numbers';
import { isSameCharge } from '../../../records/charges/numbers/charge-words';
import { decimal } from '../../../records/charges/numbers/weights-in-words';
import { grouped } from '../../../shared/grouped';
import { remembered } from '../../../shared/remembered';
import { listOf, membersOf, textOf } from '../../../shared/stored-values';
import { bareName, spaced } from '../../../shared/words';
import { isSaidOfHeld } from '../plans/held-question';
import { named } from '../plans/plan-powders';
import { isOnePowder, type PowderNames } from '../plans/powder';
import { boxText, type ChargeWarnings, roundCharges, roundName } from '../plans/round-charge';
import type { DispositionReason } from '../records/evidence-types';
import type { DevelopmentRevision, DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import type { DevelopmentBatch, DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { grainsOf } from '../values/quantity';
import { mayTellOfOthers, tellsWhatWasLoaded, warnsOfRounds } from './bench-notes';
import { runWithout, takenBackShots } from './taken-back';

/** What was written of the rounds with one charge, or of one test point where the step changes something else. */
export interface Remark {
  /** "42.3 gr Kestrel N 150": where it is read, another powder may be meant by then. */
  of: string;
  notes: readonly string[];
  /** Whether it is of a weaker charge than that which is to be loaded. */
  isWeaker: boolean;
  /** They warn of nothing, as far as a rule knows: nobody is asked about them. */
  isQuiet?: true;
}

interface Said {
  note: string;
  isQuiet: boolean;
}

type Records = Pick<
  LoadDevelopmentSnapshot,
  'revisions' | 'runs' | 'developmentBatches' | 'dispositions' | 'evidence'
> & { powders?: PowderNames; answers?: readonly string[] };

interface Setting {
  revision: DevelopmentRevision;
  step: DevelopmentStep;
  point: DevelopmentTestPoint;
  powder: string;
  /** Null where nobody has said how much powder the point gets. */
  grains: number | null;
  label: string;
}

const settingsOf = (revision: DevelopmentRevision, step: DevelopmentStep): Setting[] =>
  roundCharges(revision, step).map((round) => {
    const { point, powder, charge } = round;
    return {
      ...{ revision, step, point, powder },
      grains: charge ? grainsOf(charge) : null,
      label: charge ? boxText(round) : roundName(round),
    };
  });

/** A revision never changes. */
const allSettings = remembered((revision: DevelopmentRevision) =>
  revision.steps.flatMap((step) => settingsOf(revision, step)),
);

const written = (notes: readonly string[]): string[] =>
  notes
    .map((note) =>
      ownNote(note)
        .split(/\n| · /)
        .map((piece) => piece.trim())
        .filter(Boolean)
        .join(' · '),
    )
    .filter(Boolean);

const placeOf = (step: DevelopmentStep, point: DevelopmentTestPoint): string => `${step.id} ${point.id}`;

/**
 * In which revision each test point's note was written. It stays in the plan when the point gets another charge, and is of the one
 * that it was written of. A note that was taken out since, or written anew, isn't meant any more.
 */
function writtenInPlan(revisions: readonly DevelopmentRevision[]) {
  const written = new Map<string, { notes: string; revisionId: string }>();
  for (const { id: revisionId, steps } of [...revisions].sort(
    (a, b) => a.revisionNumber - b.revisionNumber,
  )) {
    for (const step of steps) {
      for (const point of step.testPoints) {
        const { notes } = point;
        const place = placeOf(step, point);
        if (written.get(place)?.notes !== notes) written.set(place, { notes, revisionId });
      }
    }
  }
  return written;
}

/** Why a shot was left out, where that says of itself that its round was as it should be. */
const NOT_OF_ROUNDS: readonly DispositionReason[] = [
  'called_shooter_error',
  'chronograph_error',
  'target_read_error',
  'data_entry_error',
];

/** "Confirmation", written at the rounds of one, tells nothing of them. */
const isOnlyNameOf = ({ name, kind }: DevelopmentStep, note: string): boolean =>
  [name, spaced(kind)].some((each) => bareName(each) === bareName(note));

/** Finds what was written of a setting in the plan, at the bench and at the range. Years of records are looked through once. */
function notesIn({
  revisions,
  runs,
  developmentBatches,
  dispositions,
  evidence,
  answers,
}: Records): (setting: Setting) => Said[] {
  const runsOfStep = grouped(runs, ({ revisionId, stepId }) => `${revisionId} ${stepId}`);
  const batchesOfPoint = grouped(developmentBatches, ({ runId, testPointId }) => `${runId} ${testPointId}`);
  const saidOf = grouped(dispositions, ({ targetId }) => targetId);
  // They stand where they were really fired, with all that was said of them.
  const takenBack = takenBackShots(dispositions);
  const replaced = new Set(evidence.map(({ payload }) => membersOf(payload).supersedesEvidenceId));
  const sheetRows = grouped(
    evidence.flatMap(({ id, runId, payload }) => {
      const { lane, rows } = membersOf(payload);
      if (lane !== 'manual_result_record' || replaced.has(id)) return [];
      return listOf(rows).map((row) => ({ runId, row: membersOf(row) }));
    }),
    ({ runId, row }) => `${runId} ${textOf(row.testPointId)}`,
  );
  const planNotes = writtenInPlan(revisions);
  const leftOut = (id: string, powder: string) =>
    (saidOf.get(id) ?? []).flatMap(({ note, reason }) =>
      NOT_OF_ROUNDS.includes(reason) && !isOfCharge(note, [powder]) ? [] : note,
    );
  const ofResult = ({ id, notes, shots, functionObservations }: DevelopmentPointResult, powder: string) => [
    notes,
    ...shots.flatMap((shot) => [shot.notes, ...leftOut(shot.id, powder)]),
    ...functionObservations.map((check) => check.notes),
    ...leftOut(id, powder),
  ];
  /** Whoever has said what the rounds hold, whatever is noted there, needn't read it again at each charge. */
  const isAnswered = (note: string, { revision, step, point, powder }: Setting): boolean => {
    if (!answers?.length || tellsOfPressure(note)) return false;
    const rounds = roundCharges(revision, step);
    const hints = (words: string) => mayTellOfOthers(words, [powder]);
    const covers = (former: string) => isAnsweredBy(former, note.trim(), hints);
    return isSaidOfHeld(
      rounds.filter((round) => round.point === point),
      rounds,
      answers,
      covers,
    );
  };
  return (setting) => {
    const { revision, step, point, powder, grains } = setting;
    const ofStep = runsOfStep.get(`${revision.id} ${step.id}`) ?? [];
    const batches = ofStep.flatMap(({ id }) => batchesOfPoint.get(`${id} ${point.id}`) ?? []);
    const results = ofStep.flatMap((run) =>
      runWithout(run, takenBack).results.filter(({ testPointId }) => testPointId === point.id),
    );
    const onSheets = ofStep.flatMap(({ id }) => sheetRows.get(`${id} ${point.id}`) ?? []);
    const ofBench = [
      ...ofStep.map((run) => run.notes).filter((text) => tellsWhatWasLoaded(text, [powder])),
      ...batches.map(({ notes }) => notes).filter((text) => mayTellOfOthers(text, [powder])),
    ].filter((text) => !isAnswered(text, setting));
    const ofRounds = written([
      planNotes.get(placeOf(step, point))?.revisionId === revision.id ? point.notes : '',
      ...results.flatMap((result) => ofResult(result, powder)),
      ...onSheets.flatMap(({ row }) => [textOf(row.assessment), textOf(row.notes)]),
    ]);
    return [
      ...written(ofBench).map((note) => ({ note, isQuiet: false })),
      ...ofRounds.map((note) => ({ note, isQuiet: !warnsOfRounds(note, powder, grains ?? 0) })),
    ].filter(({ note }) => !isOnlyNameOf(step, note));
  };
}

/** The same charge may have been typed in grams. */
const isNoMore = (most: number, grains: number): boolean => grains < most || isSameCharge(most, grains);

/**
 * All that the owner wrote of these test points, and of the same or a weaker charge of that powder anywhere in the plan: what a
 * rifle showed there, it won't hide with more powder. The heaviest comes first.
 */
export function remarksOn(
  revision: DevelopmentRevision,
  step: DevelopmentStep,
  pointIds: readonly string[],
  records: Records,
): Remark[] {
  const notesOn = notesIn(records);
  const chosen = allSettings(revision).filter(
    (setting) => setting.step.id === step.id && pointIds.includes(setting.point.id),
  );
  const isChosen = (setting: Setting) =>
    setting.revision.id === revision.id && setting.step.id === step.id && pointIds.includes(setting.point.id);
  /** Whether one of the chosen charges is as much of the same powder, or more. */
  const isWithin = ({ grains, powder }: Setting, isSuch: (chosen: number, grains: number) => boolean) =>
    grains !== null &&
    chosen.some(
      (each) =>
        isSuch(each.grains ?? 0, grains) && isOnePowder(named(each.powder), named(powder), records.powders),
    );
  const settings = records.revisions
    .filter(({ planId }) => planId === revision.planId)
    .flatMap(allSettings)
    .filter((setting) => isChosen(setting) || isWithin(setting, isNoMore));
  return [...grouped(settings, ({ label }) => label).values()]
    .sort(([a], [b]) => (b?.grains ?? 0) - (a?.grains ?? 0))
    .flatMap((alike) => {
      const said = alike.flatMap((setting) => notesOn(setting));
      const isWeaker = !alike.some((setting) => isChosen(setting) || isWithin(setting, isSameCharge));
      return [false, true].flatMap((isQuiet): Remark[] => {
        const notes = said.flatMap((each) => (each.isQuiet === isQuiet ? each.note : []));
        const remark = { of: alike[0]!.label, notes: [...new Set(notes)], isWeaker };
        return notes.length > 0 ? [isQuiet ? { ...remark, isQuiet } : remark] : [];
      });
    });
}

interface NotedInPlan extends NotedCharge {
  planId: string;
  powder: string;
}

/** Of all plans. What was noted of a whole run doesn't say at which of its charges. */
export function notedOfCharges(records: Records): NotedInPlan[] {
  const runs = records.runs.map((run) => ({ ...run, notes: '' }));
  // What was answered for one charge may tell of another, and is only shown there.
  const notesOn = notesIn({ ...records, runs, answers: undefined });
  return records.revisions.flatMap(allSettings).flatMap((setting) => {
    const { grains, powder, revision } = setting;
    if (!grains) return [];
    const { planId } = revision;
    return notesOn(setting).map(({ note }) => ({
      planId,
      powder,
      grains,
      note,
      isSign: tellsOfPressure(note),
    }));
  });
}

/** "At 42.3 gr Kestrel N 150 you wrote: “HEAVY BOLT LIFT”". */
export const remarkText = ({ of, notes }: Remark): string => writtenOf(of, notes);

/** In grains; 0 where the test points of a run differ in something else. */
const chargeOf = ({ testPointQuantity: quantity }: DevelopmentPointResult): number =>
  quantity?.semantic === 'powder_charge' ? grainsOf(quantity) : 0;

/**
 * What was noted of a run's rounds, for wherever their charge stands, by test point. Of a box that is all, because no rule knows what
 * may be written there; notes on the run and its test points also tell of the range, and stand there only where they tell of loading, of a
 * number that may be another charge, or of too much pressure at that point. That is read first.
 */
export function notedOfRounds(
  { notes, results }: Pick<DevelopmentRun, 'notes' | 'results'>,
  boxes: readonly DevelopmentBatch[],
  powders: readonly string[],
): ChargeWarnings {
  const charges = results.map(chargeOf);
  const mayTellCharge = (text: string, planned: readonly number[]) =>
    tellsWhatWasLoaded(text, powders) ||
    openNumbersIn(text, planned[0]).some(({ shown }) => !planned.includes(decimal(shown)));
  const ofRun = written([notes]).filter((text) => mayTellCharge(text, charges));
  return Object.fromEntries(
    results.flatMap((result) => {
      const ofBoxes = boxes.filter(({ testPointId }) => testPointId === result.testPointId);
      const ofBox = written(ofBoxes.map((box) => box.notes));
      // Paper has little room, and what may tell of another powder is read first.
      const ofPoint = written([result.notes, ...result.functionObservations.map(({ notes }) => notes)]);
      const noted = [...ofBox, ...ofPoint].filter(
        (text) => tellsOfPressure(text) || mayTellCharge(text, [chargeOf(result)]),
      );
      const all = [...new Set([...noted.filter(tellsOfPressure), ...noted, ...ofRun, ...ofBox])];
      return all.length > 0 ? [[result.testPointId, notedText(all)]] : [];
    }),
  );
}
