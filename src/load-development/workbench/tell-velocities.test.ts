/*
 * Accepts a load from an analysed run, then moves shots, retypes the velocity, changes the load
 * and the barrels and excludes the group, watching three stores that answer by load: the velocity
 * that has changed, the velocity developed for it, and the group. Each step starts from the state
 * that the one before it left, so their order matters.
 */
import { expect, test } from 'vitest';
import { exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import type { Core } from '../../core/core';
import type { LoadProfile } from '../../records/record-types';
import type { FormerBarrel } from '../../records/rifle/barrel';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { createRetoldGroups, retoldGroupText } from '../../records/velocity/retold-groups';
import { createDevelopedVelocities, createRetoldVelocities } from '../../records/velocity/retold-velocities';
import { nowAfter } from '../../shared/times';
import { resolveAcceptedLoad } from '../model/accepted-load/accepted-load';
import { createDevelopmentDecision } from '../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../model/analysis/run-analysis';
import { countedRuns } from '../model/evidence/taken-back';
import { analysisWithCandidate } from '../model/testing/analysis-fixture';
import { velocities } from '../model/testing/shot-step';
import { createAcceptedLoads } from './desks/accepted-loads';
import { requirePlace } from './place';
import { tellVelocities } from './tell-velocities';
import { phoneWithRun } from './testing/phone-with-run';

test('a load says that the shots behind its velocity have changed, until it has the new one', async () => {
  const workbench = await (await phoneWithRun()).start();
  const place = () => requirePlace('run', workbench.place());
  await workbench.do.saveRun((run) => ({
    ...run,
    results: run.results.map((result, i) =>
      i === 0 ? { ...result, ...velocities(2700, 2710, 2720), groupSizeMm: 11.5 } : result,
    ),
    updatedAt: '2030-01-01T00:00:00.000Z',
  }));
  const { revision, profile, run, snapshot } = place();
  const [first, second] = run.results;
  const found = analysisWithCandidate(revision, first!.testPointId);
  // The fixture supplies the candidate, while the point analyses are computed from the shots just
  // saved, so that the accepted load rests on real numbers: 2700, 2710 and 2720 average 2710.
  const { pointAnalyses } = runDevelopmentAnalysis({ ...snapshot, revision, stepId: run.stepId });
  const analysis = { ...found, pointAnalyses, selectedRunIds: [run.id] };
  await workbench.repository().saveAnalysis(analysis);
  const choice = { analysis, candidateId: 'candidate-1', decision: 'selected_for_confirmation' } as const;
  const decision = createDevelopmentDecision(choice);
  await workbench.repository().saveDecision(decision);
  const accepted = resolveAcceptedLoad({ profile, revision, analysis, decision, name: 'Match' });

  const documents = memoryDocuments({ loads: [] });
  const retold = createRetoldVelocities();
  const developed = createDevelopedVelocities();
  const groups = createRetoldGroups();
  const stores = new Map<unknown, unknown>([
    [createRetoldVelocities, retold],
    [createDevelopedVelocities, developed],
    [createRetoldGroups, groups],
  ]);
  // Stores are looked up by the function that creates them, which lets the test read the very ones
  // that tellVelocities fills.
  const subject = (create: unknown) => stores.get(create);
  const core = { documents, subject } as unknown as Core;
  // Telling starts while there are no loads, so the accepted one has to be noticed when it enters
  // the document.
  tellVelocities(core, workbench);
  await createAcceptedLoads(core, workbench).accept(accepted, profile);
  // An entry without a velocity shows as undefined, which differs from having no entry at all.
  const told = () => [...retold.getState().byLoad.values()].map((now) => now?.fps);
  // Gives false in place of the velocity when the shots are of another barrel.
  const measured = () =>
    [...developed.getState().byLoad.values()].map(({ fps, isOfThisBarrel }) => isOfThisBarrel && fps);
  expect(measured()).toEqual([2710]);
  const remake = (change: Partial<LoadProfile>) =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => ({ ...load, ...change, updatedAt: nowAfter(load.updatedAt) })),
    }));
  // Clearing velocityOfShots cuts the tie to the shots, as if the number had been entered by hand.
  const type = (muzzleVelocityFps: number) => remake({ muzzleVelocityFps, velocityOfShots: undefined });
  // Takes the developed velocity over together with its record of shots, so later changes to those
  // shots can be told.
  const take = () => {
    const [velocityOfShots] = developed.getState().byLoad.values();
    remake({ muzzleVelocityFps: velocityOfShots!.fps, velocityOfShots });
  };
  // Shots are picked by their velocity, which works because the three values differ.
  const moveTo = async ({ testPointId }: { testPointId: string }, ...fps: number[]) => {
    const shots = countedRuns([place().run], place().snapshot.dispositions)[0]!.results.flatMap(
      (result) => result.shots,
    );
    const ids = shots.flatMap(({ id, velocityFps }) => (fps.includes(velocityFps!) ? id : []));
    await workbench.do.moveShots(ids, testPointId);
  };
  type(2710);
  await moveTo(second!, 2720);
  // That it was the same was chance.
  expect(told()).toEqual([]);
  // No analysis has said so much: a shot was moved since.
  take();
  expect(told()).toEqual([]);
  // The load holds 2705, the mean of 2700 and 2710. Moving 2710 away leaves 2700 alone, and moving
  // it back restores 2705, which ends the telling.
  await moveTo(second!, 2710);
  expect(told()).toEqual([2700]);
  await moveTo(first!, 2710);
  expect(told()).toEqual([]);
  // Measured with another chronograph.
  type(2690);
  expect(told()).toEqual([]);
  expect(measured()).toEqual([2705]);
  const made = documents.latest().loads[0]!;
  const groupText = () => {
    const group = groups.getState().byLoad.get(made.id);
    // The text has no-break spaces, which are replaced so that it can be compared with a plainly
    // typed sentence.
    return group && retoldGroupText(made, group, documents.latest().settings).replaceAll('\u00a0', ' ');
  };
  expect(groupText()).toBeUndefined();
  await workbench.do.saveRun((saved) => ({
    ...saved,
    results: saved.results.map((result, i) => (i === 0 ? { ...result, groupSizeMm: 21.5 } : result)),
    updatedAt: nowAfter(saved.updatedAt),
  }));
  expect(groupText()).toBe('“Match” was chosen by a group of 11.5 mm, which is 21.5 mm by now.');
  const { rifleId, powder, powderChargeGrains } = made;
  // A different charge or a different powder name each suffices to part the load from what was
  // measured, and restoring both brings 2705 back.
  for (const change of [{ powderChargeGrains: powderChargeGrains + 1 }, { powder: `${powder}, lot 22` }]) {
    remake(change);
    expect(measured()).toEqual([]);
    remake({ powder, powderChargeGrains });
    expect(measured()).toEqual([2705]);
  }
  // A former barrel in use until 2100 claims the run's shots, so the entry stays but is no longer
  // of this barrel.
  const until = '2100-01-01T00:00:00.000Z';
  const former = { part: 'former', published: '', barrelLengthMm: 500, until };
  const withBarrels = (formerBarrels: FormerBarrel[]) =>
    workbench.hear({ rifles: [{ ...exampleRifle, id: rifleId, barrelLengthMm: 660, formerBarrels }] });
  withBarrels([former]);
  expect(measured()).toEqual([false]);
  withBarrels([]);
  expect(measured()).toEqual([2705]);
  take();
  // Excluding the whole group leaves the load tied to shots that no longer count: it is still told
  // of, but with no new velocity. Typing the same 2705 by hand unties it, and the entry goes.
  await workbench.do.recordDisposition({
    ...{ targetType: 'point_group', targetId: first!.id, decision: 'exclude' },
    ...{ reason: 'wrong_batch', note: '' },
  });
  expect(told()).toEqual([undefined]);
  type(2705);
  expect(told()).toEqual([]);
});
