import { ownNote } from '../../../records/app-notes';
import { withLot } from '../../../records/charges/names/words-of-name';
import { type NotedCharge, notedText, writtenOf } from '../../../records/charges/noted-rounds';
import { isSameCharge } from '../../../records/charges/numbers/charge-words';
import { grouped } from '../../../shared/grouped';
import { remembered } from '../../../shared/remembered';
import { isSameContent } from '../../../shared/same-content';
import { listOf, membersOf, textOf } from '../../../shared/stored-values';
import { bareName } from '../../../shared/words';
import { named } from '../plans/plan-powders';
import { isOnePowder, type PowderNames } from '../plans/powder';
import {
  boxText,
  type ChargeWarnings,
  type HeldInstead,
  roundCharges,
  roundName,
} from '../plans/round-charge';
import type { DispositionReason } from '../records/evidence-types';
import {
  type DevelopmentRevision,
  type DevelopmentStep,
  type DevelopmentTestPoint,
  STEP_KINDS,
} from '../records/plan-types';
import type { DevelopmentBatch, DevelopmentPointResult } from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { heldInstead, isAnyHeldOtherwise, roundsAsHeld } from '../runs/held-charge';
import { grainsOf } from '../values/quantity';
import { runWithout, takenBackShots } from './taken-back';

/** What was written of the rounds with one charge, or of one test point where the step changes something else. */
export interface Remark {
  /** "42.3 gr Kestrel N 150": where it is read, another powder may be meant by then. */
  of: string;
  notes: readonly string[];
  /** Whether it is of a weaker charge than that which is to be loaded. */
  isWeaker: boolean;
}

type Records = Pick<
  LoadDevelopmentSnapshot,
  'revisions' | 'runs' | 'developmentBatches' | 'dispositions' | 'evidence'
> & { powders?: PowderNames };

interface Setting {
  revision: DevelopmentRevision;
  step: DevelopmentStep;
  point: DevelopmentTestPoint;
  powder: string;
  /** Null where nobody has said how much powder the point gets. */
  grains: number | null;
  label: string;
  /** Its rounds were planned with something else, and found to hold this. */
  instead?: HeldInstead;
  /** Whether these are rounds of it. */
  isOf(result: DevelopmentPointResult): boolean;
}

const settingsOf = (
  revision: DevelopmentRevision,
  step: DevelopmentStep,
  results: readonly DevelopmentPointResult[] = [],
): Setting[] => {
  const planned = roundCharges(revision, step);
  return roundsAsHeld(planned, results).map((round, i) => {
    const { point, powder, charge, instead } = round;
    return {
      ...{ revision, step, point, powder, instead },
      grains: charge ? grainsOf(charge) : null,
      label: charge || instead ? boxText(round) : roundName(round),
      isOf: (result) =>
        result.testPointId === point.id && isSameContent(heldInstead(result, planned[i]), instead ?? null),
    };
  });
};

/** A revision never changes. */
const allSettings = remembered((revision: DevelopmentRevision) =>
  revision.steps.flatMap((step) => settingsOf(revision, step)),
);

/** What was shot with something else than planned is told of that. */
function weighedSettings({ runs, revisions }: Pick<Records, 'runs' | 'revisions'>): Setting[] {
  const settings = runs.flatMap((run) => {
    if (!isAnyHeldOtherwise(run.results)) return [];
    const revision = revisions.find(({ id }) => id === run.revisionId);
    const step = revision?.steps.find(({ id }) => id === run.stepId);
    return revision && step ? settingsOf(revision, step, run.results).filter(({ instead }) => instead) : [];
  });
  // Of several runs with the same rounds, each setting tells what was written in all.
  return [
    ...new Map(settings.map((each) => [`${each.revision.id} ${each.point.id} ${each.label}`, each])).values(),
  ];
}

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

const WORDS_OF_TESTS: ReadonlySet<string> = new Set(STEP_KINDS.flatMap((kind) => kind.split('_')));

/** "Confirmation" or "ladder", written at the rounds of one, or as the title of a chronograph's session, tells nothing of them. */
export const isOnlyNameOf = ({ name }: Pick<DevelopmentStep, 'name'>, note: string): boolean =>
  bareName(name) === bareName(note) ||
  note
    .toLowerCase()
    .split(/[\s-]+/)
    .every((word) => WORDS_OF_TESTS.has(word));

interface Notes {
  /** Of its rounds, as they were planned and shot. */
  ofRounds(setting: Setting): string[];
  /** Of the boxes in which they lie: what went on at the bench tells little of others with the same charge. */
  ofBoxes(setting: Setting): string[];
}

/** Finds what was written of a setting in the plan, at the bench and at the range. Years of records are looked through once. */
function notesIn({ revisions, runs, developmentBatches, dispositions, evidence }: Records): Notes {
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
  const leftOut = (id: string) =>
    (saidOf.get(id) ?? []).flatMap(({ note, reason }) => (NOT_OF_ROUNDS.includes(reason) ? [] : note));
  const ofResult = ({ id, notes, shots, functionObservations }: DevelopmentPointResult) => [
    notes,
    ...shots.flatMap((shot) => [shot.notes, ...leftOut(shot.id)]),
    ...functionObservations.map((check) => check.notes),
    ...leftOut(id),
  ];
  const runsOf = ({ revision, step }: Setting) => runsOfStep.get(`${revision.id} ${step.id}`) ?? [];
  return {
    ofRounds(setting) {
      const { revision, step, point } = setting;
      const shot = runsOf(setting).flatMap((run) =>
        runWithout(run, takenBack)
          .results.filter(setting.isOf)
          .map((result) => ({ run, result })),
      );
      const onSheets = shot.flatMap(({ run }) => sheetRows.get(`${run.id} ${point.id}`) ?? []);
      const isWrittenHere =
        !setting.instead && planNotes.get(placeOf(step, point))?.revisionId === revision.id;
      return written([
        isWrittenHere ? point.notes : '',
        ...shot.flatMap(({ result }) => ofResult(result)),
        ...onSheets.flatMap(({ row }) => [textOf(row.assessment), textOf(row.notes)]),
      ]).filter((note) => !isOnlyNameOf(step, note));
    },
    ofBoxes: (setting) =>
      written(
        runsOf(setting)
          .filter(({ results }) => results.some(setting.isOf))
          .flatMap(({ id }) => batchesOfPoint.get(`${id} ${setting.point.id}`) ?? [])
          .map(({ notes }) => notes),
      ),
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
  const { ofRounds, ofBoxes } = notesIn(records);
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
  const ofPlan = records.revisions.filter(({ planId }) => planId === revision.planId);
  const settings = [
    ...ofPlan.flatMap(allSettings),
    ...weighedSettings({ ...records, revisions: ofPlan }),
  ].filter((setting) => isChosen(setting) || isWithin(setting, isNoMore));
  return [...grouped(settings, ({ label }) => label).values()]
    .sort(([a], [b]) => (b?.grains ?? 0) - (a?.grains ?? 0))
    .flatMap((alike) => {
      const notes = alike.flatMap((setting) => [
        ...(isChosen(setting) ? ofBoxes(setting) : []),
        ...ofRounds(setting),
      ]);
      const isWeaker = !alike.some((setting) => isChosen(setting) || isWithin(setting, isSameCharge));
      return notes.length > 0 ? { of: alike[0]!.label, notes: [...new Set(notes)], isWeaker } : [];
    });
}

/** What was written of each test point and of its charge, by test point: whoever loads them again reads that. */
export const remarksByPoint = (
  revision: DevelopmentRevision,
  records: Records,
): Readonly<Record<string, readonly string[]>> =>
  Object.fromEntries(
    revision.steps.flatMap((step) =>
      step.testPoints.flatMap(({ id }) => {
        const own = remarksOn(revision, step, [id], records).filter(({ isWeaker }) => !isWeaker);
        return own.length > 0 ? [[id, [...new Set(own.flatMap(({ notes }) => notes))]]] : [];
      }),
    ),
  );

interface NotedInPlan extends NotedCharge {
  planId: string;
  powder: string;
}

/** Of all plans. */
export function notedOfCharges(records: Records): NotedInPlan[] {
  const { ofRounds } = notesIn(records);
  return [...records.revisions.flatMap(allSettings), ...weighedSettings(records)].flatMap((setting) => {
    const { grains, powder, revision } = setting;
    return grains ? ofRounds(setting).map((note) => ({ planId: revision.planId, powder, grains, note })) : [];
  });
}

/** "At 42.3 gr Kestrel N 150 you wrote: “HEAVY BOLT LIFT”". */
export const remarkText = ({ of, notes }: Remark): string => writtenOf(of, notes);

/**
 * What was said of the boxes of a run, for wherever their charge stands, by test point: from which lot they were filled in place of the planned
 * one, and what was noted there. How its rounds shot stands with their results.
 */
export const notedOfBoxes = (boxes: readonly DevelopmentBatch[]): ChargeWarnings =>
  Object.fromEntries(
    [...grouped(boxes, ({ testPointId }) => testPointId)].flatMap(([testPointId, ofPoint]) => {
      const lots = ofPoint.flatMap(({ powderLot }) => (powderLot ? withLot('POWDER', powderLot) : []));
      const notes = written(ofPoint.map((box) => box.notes));
      const said = [...new Set(lots), ...(notes.length > 0 ? [notedText([...new Set(notes)])] : [])];
      return said.length > 0 ? [[testPointId, said.join(' · ')]] : [];
    }),
  );
