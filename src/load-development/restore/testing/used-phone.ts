/*
 * Plays the owner on an `OwnerPhone` by calling the app's operations, so that the records and
 * files come about as the app itself writes them. The functions return nothing: the state is in
 * the phone, and each one starts from the place that lies open. A workspace has to be opened
 * before `writePlan`, whose two steps `shoot` then uses. `shoot` ends at the first run of the
 * ladder, which `keepFiles` and `conclude` expect to find open. Operations go one after another,
 * because many of them change the place that the next one reads.
 */
import { vi } from 'vitest';
import { parseLabradarEntries } from '../../../chronograph/labradar/parse-labradar';
import { reportFile } from '../../../chronograph/testing/labradar-exports';
import { resultsTargetPhotoBindingsForRun } from '../../capture/linked-targets';
import { resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { ladder, projectile, publishedLimits, rifle } from '../../model/testing/plan-fixture';
import { reviewedSession, shareOut } from '../../run-editor/chronograph-rounds';
import { appendCycle } from '../../run-editor/draft';
import { cycleFields, type EditorField, ofRun, velocitiesField } from '../../run-editor/fields';
import { pointFields, RUN_DETAILS } from '../../run-editor/run-fields';
import { BUILT_IN_DEVELOPMENT_TEMPLATES } from '../../templates/built-in';
import { TEMPLATE_RULES } from '../../templates/rules';
import { type PlaceKind, type Places, requirePlace } from '../../workbench/place';
import { analysisRoute, runRoute, workspaceRoute } from '../../workbench/route/route';
import { requireDone } from '../../workbench/writes/require-done';
import type { OwnerPhone } from './owner-phone';

// What an owner does with LOAD DEVELOPMENT, from the first plan to the accepted load, by the app's own operations.

/** What lies open, and a way to insist on an operation. */
const at = <Kind extends PlaceKind>({ workbench }: OwnerPhone, kind: Kind): Places[Kind] =>
  requirePlace(kind, workbench.place());
/**
 * Takes the promise of an operation that has already begun, so it must be awaited before the next
 * operation is called.
 */
const done = ({ workbench }: OwnerPhone, isDone: Promise<boolean>) => requireDone(workbench, isDone);

/** The server names the state of the rifle that runs belong to. */
export async function openWorkspace(phone: OwnerPhone, rifleId = rifle.id): Promise<void> {
  // `do` is a reserved word and can't name a variable, hence `does`.
  const { do: does, getState } = phone.workbench;
  // The projectile names its rifle too, so another rifle id has to go into both.
  await done(phone, does.openWorkspace({ ...rifle, id: rifleId }, { ...projectile, rifleId }));
  // The operation can be done before the server has answered. Until each profile has its
  // `canonicalScope`, the steps that follow would work with a profile the server hasn't placed
  // yet.
  await vi.waitUntil(() => getState().snapshot.profiles.every(({ canonicalScope }) => canonicalScope));
}

/** A plan with a ladder that may be loaded, and a check of the magazine. */
export async function writePlan(phone: OwnerPhone): Promise<void> {
  const { do: does } = phone.workbench;
  // Both steps come from the same fixture, so the second is given its own place in the order.
  // `shoot` relies on this sequence: first the groups, then the magazine.
  const steps = [
    ladder(['41', '41.5', '42'], { analysisRule: TEMPLATE_RULES.groups }),
    { ...ladder(['42'], { kind: 'magazine_function' }), order: 1 },
  ];
  await done(phone, does.createPlan('Summer ladder', { steps }));
  // Read only now, because the plan and its first revision exist only once `createPlan` is done.
  const { profile, revision } = at(phone, 'plan');
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  await done(phone, does.acceptSafetyNotice(acknowledgement));
  // The recipe and the limits are spread from the open revision, so what isn't named here stays as
  // it was. The limits are made from the acknowledgement that was just accepted.
  const patch = {
    fixedRecipe: { ...revision.fixedRecipe, powderName: 'N 150', primer: 'Large 210', brass: 'Fired 3 ×' },
    safetyEnvelope: { ...revision.safetyEnvelope, ...publishedLimits(acknowledgement) },
    overrules: ['what another plan said'],
  };
  await done(phone, does.commitRevision(patch, 'Ready to load'));
}

/** Types into the run that lies open, and saves it. */
async function enter(phone: OwnerPhone, texts: readonly (readonly [EditorField, string])[]): Promise<void> {
  // A run must lie open. With an empty list nothing is typed, and the call only saves what was
  // edited before.
  const editor = phone.runEditors.getState().editor!;
  for (const [field, text] of texts) editor.edit(field.enter(text));
  await editor.save();
  // Saving can end with a problem or with fields left over. Either one throws here, with the names
  // of the fields, instead of showing up later as a missing value.
  const { problem, left } = editor.getState();
  const trouble = [problem, ...left.map(({ name }) => name)].filter(Boolean);
  if (trouble.length > 0) throw new Error(trouble.join(' '));
}

/** The ladder is loaded and shot twice, and the magazine is checked. */
export async function shoot(phone: OwnerPhone): Promise<void> {
  const { workbench, intakeDesk, runEditors } = phone;
  const { do: does } = workbench;
  const [groups, checks] = at(phone, 'plan').revision.steps;
  // Creating a run also opens it. This first `run` is kept to the end: its id leads back here,
  // while results that have changed since are read afresh through `at`.
  await done(phone, does.createRun(groups!.id));
  const { run } = at(phone, 'run');
  await done(phone, does.createBatches());
  const [batch] = at(phone, 'run').snapshot.developmentBatches;
  await done(phone, does.confirmBatch(batch!.id, 5, 'One primer sits deep'));
  await enter(phone, [
    [ofRun(RUN_DETAILS.notes), 'Wind from the left, 3 m/s'],
    [ofRun(RUN_DETAILS.measured[1]), '2026-05-01'],
    [velocitiesField(run.results[0]!.id, 1), '2700 2712.5'],
  ]);

  // The file has two rounds at 41.5, one at 42 and none at 41. Velocities thus reach the run in
  // three ways: typed, from this table and from the chronograph below.
  await phone.give('day one.csv', 'Charge,Velocity (fps)\n41.5,2720\n41.5,2731\n42,2744');
  await intakeDesk.choose();
  // Each row is approved before the desk applies the intake.
  for (const row of intakeDesk.getState().intake!.rows) intakeDesk.approve(row);
  await intakeDesk.apply();
  const importData = parseLabradarEntries([reportFile([[2751], [2749]])]);
  // The rounds are shared out over the run as it is now, with the velocities that the table has
  // just brought in.
  const { session, rounds } = shareOut(at(phone, 'run'), importData, { order: 'ascending' });
  await done(phone, does.addRounds(reviewedSession(run, session, rounds)));
  const { id: targetId } = at(phone, 'run').run.results[0]!.shots[1]!;
  const pulled = { decision: 'exclude', reason: 'called_shooter_error', note: 'Pulled it' } as const;
  await done(phone, does.recordDisposition({ targetType: 'shot_all', targetId, ...pulled }));

  // Sizes go to the results by position, so there must be one for each result. The results are
  // read at each call, because a repeated run lies open the second time and has its own.
  const measure = (...sizes: string[]) => {
    const { results } = at(phone, 'run').run;
    return enter(
      phone,
      results.map(({ id }, i) => [ofRun(pointFields(id, i + 1).groupSize), sizes[i]!]),
    );
  };
  // The middle size is the smallest both times: 8 among 18, 8 and 14, then 8.5 among 19, 8.5 and
  // 15. The repetition therefore agrees with the first run.
  await measure('18', '8', '14');
  await done(phone, does.repeatRun());
  await measure('19', '8.5', '15');
  await done(phone, does.addSample(3));

  await done(phone, does.createRun(checks!.id));
  const { id: resultId } = at(phone, 'run').run.results[0]!;
  const feed = cycleFields(resultId).find(({ label }) => label === 'FEED')!;
  // The outcome is entered first and the cycle appended after it. Two rounds give two cycles, one
  // passed and one failed, and nothing is saved yet.
  for (const outcome of ['pass', 'fail']) {
    runEditors.getState().editor!.edit(feed.enter(outcome));
    runEditors.getState().editor!.edit(appendCycle(resultId));
  }
  // Saves the two cycles, and throws if any of it is left over.
  await enter(phone, []);
  // The magazine run lies open at this point, but what follows is about the ladder.
  workbench.goTo(runRoute(run));
}

/**
 * Each photo below adds a byte of its own, so the two files differ in content.
 */
const PNG = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];

/** All that is printed of the run that lies open, and kept with it. */
export async function keepFiles(phone: OwnerPhone): Promise<void> {
  const { targetPrints, resultPhotos, attachments, recordSheets, reportOutputs } = phone;
  // `plan` is all of the place but its run: the pack gets the run back, the offline set only the
  // id of its step.
  const { run, ...plan } = at(phone, 'run');
  await targetPrints.packs.print({ ...plan, run, density: 4 });
  await targetPrints.offlineSets.print({ ...plan, stepId: run.stepId, density: 6 });
  // Read again after printing, since the binding is found among the artifacts in the snapshot. The
  // first photo is attached with it, the second without one.
  const [binding] = resultsTargetPhotoBindingsForRun(at(phone, 'run').snapshot.artifacts, run);
  // The pickers return the file that was given last, so `give` has to come before each choice.
  await phone.give('linked.png', new Uint8Array([...PNG, 1]));
  await resultPhotos.attach('camera', run, run.results[0]!, binding);
  await phone.give('unlinked.png', new Uint8Array([...PNG, 2]));
  await resultPhotos.attach('library', run, run.results[1]!);
  await phone.give('Range card.pdf', '%PDF-1.7 Range card');
  await attachments.choose(run, { title: 'Range card', shootingDate: '', notes: '', testPointIds: [] });
  // Saved twice with different notes, so the second save has something new to keep.
  for (const notes of ['Written at the bench', 'Written at home']) {
    recordSheets.edit((sheet) => ({ ...sheet, notes }));
    await recordSheets.save();
  }
  const { plan: planned, results, csv, workbook } = reportOutputs;
  for (const output of [planned, results, csv, workbook]) await output.share(at(phone, 'plan'));
}

/** From the groups to an accepted load, with the server's opinion. */
export async function conclude(phone: OwnerPhone): Promise<void> {
  const { workbench, aiAudits, acceptedLoads } = phone;
  const { do: does } = workbench;
  // Kept from before the move to the analysis, because the run is needed again for the way back.
  const { revision, run, snapshot } = at(phone, 'run');
  workbench.goTo(analysisRoute(revision, run.stepId));
  // Takes the runs of the ladder's step and leaves out the additional sample. The magazine run
  // falls away by its `stepId`.
  const alike = snapshot.runs.filter(
    ({ stepId, executionKind }) => stepId === run.stepId && executionKind !== 'additional_sample',
  );
  await done(phone, does.generateAnalysis(alike.map(({ id }) => id)));
  const { analysis, profile } = at(phone, 'analysis');
  await aiAudits.generate(at(phone, 'analysis'));
  // First a decision without a candidate, then one with: the history holds both.
  await done(phone, does.recordDecision(analysis, null, 'no_candidate_selected', 'More shots first'));
  await done(phone, does.selectCandidate(analysis.candidates[0]!.id));
  // The snapshot is read anew to contain the decision just made. The earlier one has no candidate,
  // so `find` passes over it.
  const decision = at(phone, 'analysis').snapshot.decisions.find(({ candidateId }) => candidateId)!;
  const load = resolveAcceptedLoad({ profile, revision, analysis, decision, name: 'Summer load' });
  await acceptedLoads.accept(load, profile);
  workbench.goTo(runRoute(run));
  await done(phone, does.saveAnalysisNote('The second charge, again'));
}

/** The plan is branched, revised and taken back, and others stand beside it. */
export async function planMore(phone: OwnerPhone): Promise<void> {
  const { workbench, communityTemplates } = phone;
  const { do: does } = workbench;
  // Held from before the branch and the new title, as this is the revision that is restored
  // further down.
  const { revision, profile } = at(phone, 'plan');
  await done(phone, does.branchPlan('Seating', 'The charge is found'));
  await done(phone, does.saveAsTemplate('My way', true, revision.steps));
  // Publishing comes first, for the template installed next is taken from those on offer.
  await communityTemplates.publish(at(phone, 'plan').snapshot.templates[0]!);
  await communityTemplates.install(communityTemplates.getState().offered![0]!);
  await done(phone, does.commitRevision({ title: 'Autumn ladder' }, 'Colder'));
  await done(phone, does.restoreRevision(revision));
  for (const template of BUILT_IN_DEVELOPMENT_TEMPLATES.slice(1, 3)) {
    // Creating a plan opens it, so each round has to go back to the workspace first.
    workbench.goTo(workspaceRoute(profile.id));
    await done(phone, does.createPlan(template.name, template));
  }
  // This meets the plan created last, which lies open. It is no longer a draft afterwards, so the
  // one hidden next is another plan.
  await done(phone, does.changePlanStatus('abandoned'));
  const { plans } = at(phone, 'plan').snapshot;
  await done(phone, does.hidePlan(plans.find(({ status }) => status === 'draft')!));
}
