/*
 * Random edits to development runs, each a function that takes a hand and acts on the app with it.
 * All but bringArchive go through inRun, which picks a run, opens it and passes its place on.
 * Changes to plain fields then reach saveRun as an updater that computes the new run from the one
 * it is given, while the other edits call actions of the hand or the app directly. Runs, points
 * and values are drawn from the hand's world, and the hand's name goes into notes, references and
 * names, so a stored record can be traced to its edit.
 */
import { sha256Bytes } from '../../../shared/sha256';
import { nowIso } from '../../../shared/times';
import { resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import { createDevelopmentEvidenceEnvelope } from '../../model/evidence/envelope';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentShot,
  GroupMeasurements,
  SummaryCapture,
} from '../../model/records/run-types';
import { batchesOfRun } from '../../model/runs/reload-batches';
import { NOTHING_MEASURED, updateDevelopmentPointResult, updateDevelopmentRun } from '../../model/runs/runs';
import { importedImpact, importedVelocity, typedShot } from '../../model/testing/shot-fixture';
import { cycles } from '../../model/testing/shot-step';
import { createDevelopmentId } from '../../model/values/ids';
import { isAnalysisStale, type Places, requirePlace } from '../../workbench/place';
import { analysisRoute, runRoute } from '../../workbench/route/route';
import { boxesBefore } from '../../workflow/boxes-before';
import type { Edit, Hand } from './hand';

/** Opens a run and does something there. */
const inRun =
  (work: (hand: Hand, place: Places['run']) => Promise<void>): Edit =>
  async (hand) => {
    const { app, world, records } = hand;
    const run = world.pick(records.runs);
    if (!run) return;
    app.workbench.goTo(runRoute(run));
    // The place is read after goTo, so it describes the run just opened and not the page shown
    // before.
    await work(hand, requirePlace('run', app.workbench.place()));
  };

const save = ({ does }: Hand, change: Partial<DevelopmentRun>) =>
  does.saveRun((run) => updateDevelopmentRun(run, change));

/**
 * The point is picked from the run that the updater receives, so the change builds on the results
 * this save starts from. The run must have at least one result.
 */
const atPoint = (
  { world, does }: Hand,
  change: (result: DevelopmentPointResult) => Partial<DevelopmentPointResult>,
) =>
  does.saveRun((run) => {
    const result = world.pick(run.results)!;
    return updateDevelopmentPointResult(run, result.testPointId, change(result));
  });

/**
 * The new shot is numbered one past the stored shots, and the fired count never shrinks. With 3
 * shots stored and 5 counted as fired, a shot numbered 4 leaves the count at 5; with 3 counted, it
 * becomes 4.
 */
const shooting = (shotOf: (number: number, hand: Hand) => DevelopmentShot) =>
  inRun((hand) =>
    atPoint(hand, ({ shots, actualShotsFired }) => {
      const shot = shotOf(shots.length + 1, hand);
      return { shots: [...shots, shot], actualShotsFired: Math.max(actualShotsFired, shot.shotNumber) };
    }),
  );

/**
 * Each call makes a capture with its own id and time. The measurements are spread last, so they
 * win over any field of the same name above them.
 */
const captureOf = (source: SummaryCapture['source'], measured: GroupMeasurements): SummaryCapture => ({
  id: createDevelopmentId('result_capture'),
  source,
  sourceReference: null,
  capturedAt: nowIso(),
  notes: '',
  ...measured,
});

export const shoot = shooting((number, { world }) => typedShot(number, 2700 + world.between(0, 99)));
/** The import also notes what it has summed up, and leaves alone what it hasn't measured. */
export const readChronograph = inRun((hand) =>
  atPoint(hand, ({ shots, actualShotsFired, captures }) => {
    const shot = importedVelocity(shots.length + 1, 2600 + hand.world.random() * 200, `file ${hand.name}`);
    return {
      shots: [...shots, shot],
      actualShotsFired: Math.max(actualShotsFired, shot.shotNumber),
      captures: [...captures, captureOf('chronograph_file', NOTHING_MEASURED)],
    };
  }),
);
/**
 * The reference stands after the spread so that it replaces whatever the fixture puts there.
 */
export const readTarget = shooting((number, { world, name }) => ({
  ...importedImpact(number, world.random() * 1e-9, 3),
  impactSourceReference: `photo ${name}`,
}));

/** Whoever types one of them saves all that stands there. */
export const measureGroup = inRun((hand) =>
  atPoint(hand, (result) => {
    const { captures, groupSizeMm, notes } = result;
    // Just one of the two values is new; the other is carried over from the result as it stands. A
    // drawn size of 12345 becomes 12.345.
    const change = hand.world.chance(0.5)
      ? { notes, groupSizeMm: hand.world.between(1000, 30_000) / 1000 }
      : { groupSizeMm, notes: hand.name };
    const capture = { ...captureOf('manual', { ...NOTHING_MEASURED, ...change }), notes: change.notes };
    return { ...change, captures: [...captures, capture] };
  }),
);

export const weigh = inRun((hand) =>
  atPoint(hand, () =>
    hand.world.chance(0.5) ? { heldGrains: hand.world.between(410, 430) / 10 } : { heldPowder: 'Harrier' },
  ),
);

export const checkFunction = inRun((hand) =>
  atPoint(hand, ({ functionObservations }) => {
    // The fixture's first observation serves as a template. It gets a fresh id after the spread,
    // otherwise repeated checks would share one.
    const [check] = cycles(1, 0).functionObservations;
    const id = createDevelopmentId('cycle');
    return { functionObservations: [...functionObservations, { ...check!, id }] };
  }),
);

export const note = inRun((hand) => save(hand, { notes: hand.name }));

/** The owner says when in their own words, as earlier releases let them. */
export const date = inRun((hand) => {
  const { world, name } = hand;
  const shotAt = world.pick(['Saturday', '17/8/26 pm', '2026-04-30', '2026-04-30 14:05'])!;
  return save(hand, { shotAt, notes: name });
});

/**
 * The status is drawn without regard to the present one, so a run may be asked to go from complete
 * back to loaded. The note changes even when the same status is drawn again.
 */
export const progress = inRun((hand) =>
  save(hand, {
    status: hand.world.pick(['loaded', 'at_range', 'partial', 'complete', 'stopped'] as const)!,
    notes: hand.name,
  }),
);

const MOST_SAVES = 60;

/** A long day without a break: every value is saved as it is entered. */
export const fillIn = inRun(async (hand) => {
  // Each save is awaited before the next and overwrites the same field. The numbers count down, so
  // a fillIn that gets to its end leaves "no. 1".
  for (let left = hand.world.between(10, MOST_SAVES); left > 0; left -= 1) {
    await save(hand, { notes: `${hand.name} no. ${left}` });
  }
});

export const repeat = inRun(({ does }) => does.repeatRun());
/** As many as before would be an exact repeat. */
export const shootMore = inRun(({ does }, { run }) => does.addSample(1 + run.intendedTotalShots));

export const loadBatches = inRun(async ({ world, does, name }, { run, snapshot }) => {
  const batch = world.pick(snapshot.developmentBatches.filter(({ runId }) => runId === run.id));
  const { actualRoundsLoaded: loaded } = batch ?? {};
  // Both null and 0 fail the test of loaded, so this branch needs a count that is already stored
  // and passes it on unchanged. Other batches get a fresh count, and a run without batches has
  // them created first.
  if (batch && loaded && world.chance(0.2))
    await does.confirmBatch(batch.id, loaded, name, undefined, 'none left');
  else if (batch) await does.confirmBatch(batch.id, world.between(0, 9), name, '');
  else await does.createBatches();
});

/** What was loaded before the plan was changed, as the page offers it. */
export const takeOver = inRun(async ({ does }, { run, revision, step, snapshot }) => {
  const before = step ? boxesBefore({ revision, step, snapshot }) : [];
  const taken = batchesOfRun(snapshot.developmentBatches, run).flatMap((batch) => {
    const former = before.find(({ pointId }) => pointId === batch.testPointId);
    // Only null means not yet loaded: a batch confirmed with 0 rounds is left alone too, as is one
    // whose point has no earlier box.
    if (!former || batch.actualRoundsLoaded !== null) return [];
    return { batchId: batch.id, rounds: former.left, notes: '', formerId: former.box.id };
  });
  if (taken.length > 0) await does.confirmBatches(taken);
});

export const judge = inRun(async ({ world, does, name }, { run }) => {
  const shots = run.results.flatMap((result) => result.shots);
  // The run itself is in the list, so there is something to pick even before the first shot. With
  // 3 points of 5 shots each, the list has 1 + 3 + 15 = 19 targets.
  const [targetType, targetId] = world.pick([
    ['run' as const, run.id],
    ...run.results.map(({ id }) => ['point_group' as const, id] as const),
    ...shots.map(({ id }) => ['shot_all' as const, id] as const),
  ])!;
  const decision = world.pick(['exclude', 'exclude', 'include'] as const)!;
  await does.recordDisposition({ targetType, targetId, decision, reason: 'other', note: name });
});

export const photograph = inRun(async ({ app, does, name }, { run }) => {
  const uri = `${app.files.documents}${name}.jpg`;
  const bytes = new TextEncoder().encode(name);
  // The file is written before the evidence is recorded, so the record never names a file that has
  // yet to be stored. The fingerprint is taken from the same bytes.
  await app.files.writeBytes(uri, bytes);
  const payload = { durableOriginalUri: uri, sourceUri: 'file:///camera.jpg', mimeType: 'image/jpeg' };
  await does.recordEvidence(
    createDevelopmentEvidenceEnvelope({
      run,
      kind: 'target_photo',
      payload,
      sourceFingerprint: sha256Bytes(bytes),
    }),
  );
});

/** From the runs of a step towards a load, as far as they show one. */
export const conclude = inRun(async ({ app, does, world, name }, { run, revision, snapshot }) => {
  const { workbench } = app;
  workbench.goTo(analysisRoute(revision, run.stepId));
  const runs = snapshot.runs.filter(
    ({ revisionId, stepId }) => revisionId === revision.id && stepId === run.stepId,
  );
  await does.generateAnalysis(runs.map(({ id }) => id));
  // The place is read again only after the analysis was generated, because the one passed in
  // belongs to the run page and has no analysis.
  const place = requirePlace('analysis', workbench.place());
  const { analysis, profile } = place;
  const [candidate] = analysis.candidates;
  // Without a candidate, or with an analysis that is already stale, the decision is recorded as
  // none selected and no load is saved.
  if (!candidate || isAnalysisStale(place)) {
    await does.recordDecision(analysis, null, 'no_candidate_selected', name);
    return;
  }
  await does.selectCandidate(candidate.id);
  // The snapshot passed in is older than the selection, so the decision has to be looked up in the
  // current state.
  const { decisions } = workbench.getState().snapshot;
  const decision = decisions.find(({ analysisRunId }) => analysisRunId === analysis.id)!;
  if (world.chance(0.7) && candidate.centreTestPointId) {
    await does.saveAcceptedLoad(
      resolveAcceptedLoad({ profile, revision, analysis, decision, name: `Load ${name}` }),
    );
  }
});

/** An archive has all records and files of its workspace, or there is none. */
export const shareArchive = inRun(({ app }, place) =>
  ignoring(/can’t be read|still on their way/, app.archives.share(place)),
);

/** An archive is only ever added to what a phone has. */
export const bringArchive: Edit = async ({ app, drawer }) => {
  if (drawer.length === 0) return;
  // A review refused for a conflict gives undefined, and then nothing is restored.
  const reviewed = await ignoring(/Portable archive conflict/, app.archives.review(null));
  if (reviewed) await app.archives.restore(reviewed);
};

async function ignoring<Result>(refusal: RegExp, work: Promise<Result>): Promise<Result | undefined> {
  try {
    // The await matters: returning the bare promise would let its rejection get past the catch.
    // Errors that don't match the pattern are thrown on.
    return await work;
  } catch (error) {
    if (refusal.test(String(error))) return undefined;
    throw error;
  }
}
