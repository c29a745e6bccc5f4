import { mayBeSamePowder } from '../../../records/powder-names';
import { grouped } from '../../../shared/grouped';
import { remembered } from '../../../shared/remembered';
import { listOf, membersOf, textOf } from '../../../shared/stored-values';
import { roundCharges, roundName } from '../plans/round-charge';
import type { DevelopmentRevision, DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import type { DevelopmentPointResult } from '../records/run-types';
import type { LoadDevelopmentSnapshot } from '../records/snapshot';
import { grainsOf } from '../values/quantity';
import { MATERIALIZED_NOTES } from './hydration';

/** What was written of the rounds with one charge, or of one test point where the step changes something else. */
export interface Remark {
  /** "42.3 gr". */
  of: string;
  notes: readonly string[];
  /** Whether it is of a weaker charge than that which is to be loaded. */
  isWeaker: boolean;
}

type Records = Pick<
  LoadDevelopmentSnapshot,
  'revisions' | 'runs' | 'developmentBatches' | 'dispositions' | 'evidence'
>;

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
      label: roundName(round),
    };
  });

/** A revision never changes. */
const allSettings = remembered((revision: DevelopmentRevision) =>
  revision.steps.flatMap((step) => settingsOf(revision, step)),
);

/** What the app itself notes of a chronograph's file. */
const BY_THE_APP = /^(Garmin source SHA-256|LabRadar legacy Report source|G7 NOT AVAILABLE|[0-9a-f]{64}$)/;

const written = (notes: readonly string[]): string[] =>
  notes
    .filter((note) => note !== MATERIALIZED_NOTES)
    .map((note) =>
      note
        .split(/\n| · /)
        .map((piece) => piece.trim())
        .filter((piece) => piece !== '' && !BY_THE_APP.test(piece))
        .join(' · '),
    )
    .filter(Boolean);

/** Finds what was written of a setting in the plan, at the bench and at the range. Years of records are looked through once. */
function notesIn({
  revisions,
  runs,
  developmentBatches,
  dispositions,
  evidence,
}: Records): (setting: Setting) => string[] {
  const runsOfStep = grouped(runs, ({ revisionId, stepId }) => `${revisionId} ${stepId}`);
  const batchesOfPoint = grouped(developmentBatches, ({ runId, testPointId }) => `${runId} ${testPointId}`);
  const saidOf = grouped(dispositions, ({ targetId }) => targetId);
  const replaced = new Set(evidence.map(({ payload }) => membersOf(payload).supersedesEvidenceId));
  const sheetRows = grouped(
    evidence.flatMap(({ id, runId, payload }) => {
      const { lane, rows } = membersOf(payload);
      if (lane !== 'manual_result_record' || replaced.has(id)) return [];
      return listOf(rows).map((row) => ({ runId, row: membersOf(row) }));
    }),
    ({ runId, row }) => `${runId} ${textOf(row.testPointId)}`,
  );
  // A note that was taken out of the plan since, or written anew, isn't meant any more.
  const planNotes = new Map(
    [...revisions]
      .sort((a, b) => a.revisionNumber - b.revisionNumber)
      .flatMap(({ steps }) =>
        steps.flatMap(({ testPoints }) => testPoints.map(({ id, notes }) => [id, notes])),
      ),
  );
  const leftOut = (id: string) => (saidOf.get(id) ?? []).map(({ note }) => note);
  const ofResult = ({ id, notes, shots, functionObservations }: DevelopmentPointResult) => [
    notes,
    ...shots.flatMap((shot) => [shot.notes, ...leftOut(shot.id)]),
    ...functionObservations.map((check) => check.notes),
    ...leftOut(id),
  ];
  return ({ revision, step, point }) => {
    const ofStep = runsOfStep.get(`${revision.id} ${step.id}`) ?? [];
    const batches = ofStep.flatMap(({ id }) => batchesOfPoint.get(`${id} ${point.id}`) ?? []);
    const results = ofStep.flatMap((run) =>
      run.results.filter(({ testPointId }) => testPointId === point.id),
    );
    const onSheets = ofStep.flatMap(({ id }) => sheetRows.get(`${id} ${point.id}`) ?? []);
    return written([
      planNotes.get(point.id) ?? point.notes,
      ...batches.map(({ notes }) => notes),
      ...results.flatMap(ofResult),
      ...onSheets.flatMap(({ row }) => [textOf(row.assessment), textOf(row.notes)]),
    ]);
  };
}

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
  const chosenGrains = new Set(chosen.flatMap(({ grains }) => grains ?? []));
  const heaviest = Math.max(...chosen.map(({ grains }) => grains ?? 0));
  const isChosen = (setting: Setting) =>
    setting.revision.id === revision.id && setting.step.id === step.id && pointIds.includes(setting.point.id);
  const isAsWeak = ({ grains, powder }: Setting) =>
    grains !== null &&
    grains <= heaviest &&
    chosen.some((setting) => mayBeSamePowder(setting.powder, powder));
  const settings = records.revisions
    .filter(({ planId }) => planId === revision.planId)
    .flatMap(allSettings)
    .filter((setting) => isChosen(setting) || isAsWeak(setting));
  return [...grouped(settings, ({ label }) => label).values()]
    .map((alike) => ({
      of: alike[0]!.label,
      isWeaker: !alike.some((setting) => isChosen(setting) || chosenGrains.has(setting.grains ?? Number.NaN)),
      grains: alike[0]!.grains ?? 0,
      notes: [...new Set(alike.flatMap((setting) => notesOn(setting)))],
    }))
    .filter(({ notes }) => notes.length > 0)
    .sort((a, b) => b.grains - a.grains)
    .map(({ of, notes, isWeaker }) => ({ of, notes, isWeaker }));
}

/** "At 42.3 gr you wrote: “HEAVY BOLT LIFT”". */
export const remarkText = ({ of, notes }: Remark): string =>
  `At ${of} you wrote: ${notes.map((note) => `“${note}”`).join(' · ')}`;
