/*
 * Tests the printing of targets from the open plan to the recorded artifact, on a phone that notes
 * in `sent` what leaves it. openTargets stores a plan with one run and opens the workbench at the
 * offline targets of the run's step. The tests then print or share, and compare the snapshot, the
 * files and the words on the sheets. Several of them correct the plan in between, to see which
 * sheets count as old afterwards.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createPaper } from '../../../../paper/paper';
import { printingPhone } from '../../../../paper/testing/printing-phone';
import { sha256Bytes } from '../../../../shared/sha256';
import { memorySecureStore } from '../../../../testing/test-platform';
import { withHeld } from '../../../model/runs/held-charge';
import { charge, createRun, ladder } from '../../../model/testing/plan-fixture';
import { ACCOUNT } from '../../../store/testing/account';
import { openPlannedStore } from '../../../store/testing/open-store';
import { oldSheets } from '../../../workflow/old-sheets';
import { offlineTargetsRoute, targetsRoute } from '../../route/route';
import { createWorkbench } from '../../workbench';
import { createStages } from '../stages';
import { createTargetPrints, lastPackOf } from './target-prints';

const LOGO = 'data:image/png;base64,AAAA';
const sha256 = async (bytes: Uint8Array) => sha256Bytes(bytes);

/** A plan that lies open, with a run, on a phone that prints. */
async function openTargets() {
  const { database, repository, ...plan } = await openPlannedStore();
  const run = createRun(plan);
  await repository.saveRun(run);
  const phone = printingPhone();
  const workbench = createWorkbench({ ownerUserId: ACCOUNT, database, secureStore: memorySecureStore() });
  // The paper is real except for its logo, which is a fixed data URI, so no logo file has to be
  // read.
  const paper = {
    ...createPaper({ ...phone, logoFile: async () => null }),
    loadTallowVanePrintLogoDataUri: async () => LOGO,
  };
  const prints = createTargetPrints({
    workbench,
    paper,
    hearFirst: async () => {},
    files: phone.files,
    sha256,
  });
  // No editor has anything pending, so the stages can be changed without waiting for unsaved
  // words.
  const nothingTyped = { isPending: () => false };
  const stages = createStages({
    workbench,
    planEditors: { ...nothingTyped, leaveFor: async () => {} },
    runEditors: { ...nothingTyped, getState: () => ({ editor: null }) },
    alert: () => {},
  });
  await workbench.open();
  workbench.goTo(offlineTargetsRoute(plan.revision, run.stepId));
  return { ...plan, ...phone, run, workbench, prints, stages };
}

test('each printed set stays as it was recorded, under the name that the owner sees', async () => {
  const { workbench, prints, stages, files, sent, run, ...plan } = await openTargets();
  const stepId = run.stepId;
  // Read anew at each call, because the status has to change once the sets are recorded.
  const statusOfTargets = () => stages.stateAt(workbench.place()).stages[2]!.status;
  expect(statusOfTargets()).toBe('READY');

  await prints.offlineSets.print({ ...plan, stepId, density: 4 });
  await prints.offlineSets.share({ ...plan, stepId, density: 4, visualSettings: { colorMode: 'blue' } });
  const { artifacts } = workbench.getState().snapshot;
  expect(artifacts.map(({ fileName }) => fileName)).toEqual(
    Array(2).fill('tallowvane-offline-plan-targets-rev-1-step-1-4up.pdf'),
  );
  // Printing is noted as `printer` and the uri, sharing as the uri alone, so this also shows that
  // each set went out from its own recorded file.
  expect(sent).toEqual([`printer ${artifacts[0]!.uri}`, artifacts[1]!.uri]);
  // The digest is taken again from the kept bytes: the second set, which has the same file name,
  // must not have overwritten the first.
  for (const { uri, sha256: recorded } of artifacts) {
    expect(sha256Bytes(await files.readBytes(uri))).toBe(recorded);
  }
  expect(artifacts[0]!.sha256).not.toBe(artifacts[1]!.sha256);
  expect(statusOfTargets()).toBe('COMPLETE');
});

test('the next pack of a run is a reprint if it looks the same, and one that can’t be recorded is never printed', async () => {
  const { prints, workbench, sent, run, ...plan } = await openTargets();
  await prints.packs.print({ ...plan, run, density: 6 });
  // The first may be from a phone whose clock is ahead.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 600_000 });
  // Gives the real clock back even when an expectation below fails, so that later tests don't run
  // in the past.
  onTestFinished(() => void vi.useRealTimers());
  await prints.packs.print({ ...plan, run, density: 6 });
  await prints.packs.print({ ...plan, run, density: 6 });
  // Another mark is other paper.
  await prints.packs.print({ ...plan, run, density: 6, visualSettings: { aimingMarkSizeMm: 40.5 } });
  const batches = workbench.getState().snapshot.artifacts.map(({ metadata }) => metadata);
  // The second pack is dated ten minutes before the first, and yet the third is a reprint of the
  // second. The order therefore can't rest on the phone's clock alone. The fourth has another mark
  // size and is a reprint of none.
  expect(batches.map(({ reprintOfBatchId }) => reprintOfBatchId)).toEqual([
    '',
    batches[0]!.printBatchId,
    batches[1]!.printBatchId,
    '',
  ]);

  // No revision with this id is in the snapshot, so the set can't be placed or recorded.
  const unsaved = { ...plan.revision, id: 'unsaved' };
  const set = { ...plan, revision: unsaved, stepId: run.stepId, density: 6 } as const;
  await expect(prints.offlineSets.print(set)).rejects.toThrow();
  // These are the four packs from above; the rejected set adds nothing.
  expect(sent).toHaveLength(4);
});

test('whoever shoots the same ladder twice can tell the papers apart', async () => {
  const { prints, workbench, files, sent, run, ...plan } = await openTargets();
  // Both runs come from the same plan and so bear the same label; the day on which this one began
  // is what tells it apart.
  const again = { ...createRun(plan), createdAt: '2026-05-12T12:00:00.000Z' };
  await workbench.repository().saveRun(again);
  await workbench.refresh();
  await prints.packs.share({ ...plan, run: again, density: 6 });
  // The file of the test phone can be decoded as text, so the words on the sheet are searched for
  // directly.
  const page = new TextDecoder().decode(await files.readBytes(sent[0]!));
  expect(page).toContain(`${run.label} · begun 12 May`);
});

// The last value of each row is how many targets must say DO NOT FIRE.
test.each([
  ['a charge above the maximum', { heldGrains: 50 }, 1],
  ['another powder, of which nobody knows one', { heldPowder: 'Harrier' }, 1],
  ['less than planned', { heldGrains: 40 }, 0],
])('a target is none for a box that turned out to hold %s', async (_, held, refused) => {
  const { prints, files, sent, run, ...plan } = await openTargets();
  // Only the box of the first test point is changed, so one refusal is the most that a row
  // expects.
  const weighed = withHeld(run, [run.results[0]!.testPointId], held);
  await prints.packs.share({ ...plan, run: weighed, density: 6 });
  const page = new TextDecoder().decode(await files.readBytes(sent[0]!));
  // Splitting gives one piece more than there are matches: one refusal makes two pieces, none
  // makes one.
  expect(page.split('DO NOT FIRE')).toHaveLength(refused + 1);
});

test('the stage offers the run’s own targets and those that need none', async () => {
  const { stages, workbench, run, revision } = await openTargets();
  const place = workbench.place() as Parameters<typeof stages.choicesFor>[1];
  const choices = stages.choicesFor('TARGETS', place);
  const ways = {
    existing_run: targetsRoute(run),
    offline_targets: offlineTargetsRoute(revision, run.stepId),
  };
  // The workbench starts at the offline targets, so each round leaves for PLAN first. Otherwise
  // that route could be right without any choice having been made.
  for (const [kind, route] of Object.entries(ways)) {
    stages.open('PLAN');
    stages.open('TARGETS');
    await stages.choose(choices.find((choice) => choice.kind === kind)!);
    expect(workbench.getState().route).toEqual(route);
  }
});

test('a target says when its charge is above the maximum that was corrected since, and the ones before it are old', async () => {
  const { prints, workbench, run, ...plan } = await openTargets();
  const old = () => {
    const { snapshot } = workbench.getState();
    return oldSheets({ plan: snapshot.plans[0]!, snapshot }).map(({ text }) => text);
  };
  await prints.packs.print({ ...plan, run, density: 4 });
  // Before the maximum is corrected, the sheet agrees with the plan and isn't old.
  expect(old()).toEqual([]);
  const { safetyEnvelope } = plan.revision;
  const corrected = { ...safetyEnvelope, publishedMaxCharge: charge('41.5') };
  await workbench.do.commitRevision({ safetyEnvelope: corrected }, 'The maximum was a slip');
  const one = expect.stringMatching(
    /^The target sheet .* says 42 gr .*\(by now ABOVE THE PUBLISHED 41\.5 gr\)/,
  );
  expect(old()).toEqual([one]);
  // The entry still has the revision from before the correction, so the new maximum has to come
  // from the workbench's snapshot.
  await prints.packs.print({ ...plan, run, density: 4 });
  // The second pack already bears the warning, so the first stays the only old sheet.
  expect(old()).toEqual([one]);
  const pack = lastPackOf(workbench.getState().snapshot.artifacts, run);
  // Of the three charges only the last, 42 gr, is above 41.5 gr.
  expect(pack!.assignments.map(({ warning }) => warning)).toEqual([
    undefined,
    undefined,
    'ABOVE THE PUBLISHED 41.5 gr',
  ]);
});

test('the old targets of each step are named, and thrown away by themselves', async () => {
  const { prints, workbench, plan, profile } = await openTargets();
  const place = () => {
    const { snapshot } = workbench.getState();
    return { plan: snapshot.plans.find(({ id }) => id === plan.id)!, snapshot };
  };
  // Looked up through the plan at each call, because every commit makes another revision the
  // active one.
  const current = () => place().snapshot.revisions.find(({ id }) => id === place().plan.activeRevisionId)!;
  const second = ladder(['41.8'], { id: 'step-2', testDefinitionVersionId: 'test-2', name: 'Again' });
  await workbench.do.commitRevision({ steps: [...current().steps, second] }, 'Another step');
  const revision = current();
  for (const { id: stepId } of revision.steps) {
    await prints.offlineSets.print({ ...place(), profile, revision, stepId, density: 4 });
  }
  // 41.5 gr is below the 42 gr of the first step and the 41.8 gr of the second, so one correction
  // makes the sheets of both steps old.
  const publishedMaxCharge = charge('41.5');
  await workbench.do.commitRevision(
    { safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge } },
    'The maximum was a slip',
  );
  const [first, other] = oldSheets(place());
  expect([first?.text, other?.text]).toEqual([
    expect.stringMatching(/says 42 gr/),
    expect.stringMatching(/says 41\.8 gr/),
  ]);
  // Only the second sheet is answered as gone; the first must still be named afterwards.
  workbench.hear({ answers: [other!.gone] });
  expect(oldSheets(place())).toEqual([first]);
});
