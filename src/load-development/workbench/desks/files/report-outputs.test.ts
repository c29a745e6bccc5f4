/*
 * Checks the plan and results outputs over a real workbench and a test phone that collects what is
 * sent. `openResults` lays a shot run open, the tests change the plan, its limits or its boxes,
 * and then read the files back through the addresses in `sent`. Their text is the HTML or CSV
 * itself, so wording can be compared directly. `place()` has to be called again after each commit,
 * because an earlier place still holds the former revision and snapshot. Several tests follow
 * paper instead: which printed or shared sheets `oldSheets` tells of once the charges have
 * changed.
 */
import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../../../document/settings';
import { printingPhone } from '../../../../paper/testing/printing-phone';
import { clock } from '../../../../platform/clock';
import { delimitedCells, filledLines } from '../../../../shared/delimited-text';
import { sha256Bytes } from '../../../../shared/sha256';
import { systemTimers } from '../../../../shared/timers';
import { nowAfter } from '../../../../shared/times';
import { memorySecureStore } from '../../../../testing/test-platform';
import { pointPowder } from '../../../model/plans/plan-powders';
import { charge, createRun, ladder } from '../../../model/testing/plan-fixture';
import { velocities } from '../../../model/testing/shot-step';
import { ACCOUNT } from '../../../store/testing/account';
import { openPlannedStore } from '../../../store/testing/open-store';
import { oldSheets, oldSheetsBeside } from '../../../workflow/old-sheets';
import { requirePlace } from '../../place';
import { analysisRoute, exportsRoute, planRoute, runRoute } from '../../route/route';
import { saysYes } from '../../testing/says-yes';
import { createWorkbench } from '../../workbench';
import { createReportOutputs } from './report-outputs';

/** A run with three velocities lies open, on a phone that prints. */
async function openResults() {
  const { database, repository, ...plan } = await openPlannedStore();
  const planned = createRun(plan);
  // Each result gets the same three velocities. The ladder has 41, 41.5 and 42 gr, which makes
  // nine shots in all.
  const results = planned.results.map((result) => ({ ...result, ...velocities(2700, 2710, 2705) }));
  const run = { ...planned, results };
  await repository.saveRun(run);
  const phone = printingPhone();
  const records = { ownerUserId: ACCOUNT, database, secureStore: memorySecureStore() };
  const workbench = createWorkbench({ ...records, dialogs: saysYes });
  const sha256 = async (bytes: Uint8Array) => sha256Bytes(bytes);
  const news = { hear: async () => {} };
  const answers: string[] = [];
  // The list grows over the whole test and is handed over complete each time, so a later answer
  // doesn't push out an earlier one. From there `oldSheets` learns what was printed and what was
  // thrown away.
  const keep = (kept: readonly string[]) => {
    answers.push(...kept);
    workbench.hear({ answers: [...answers] });
  };
  const outputs = createReportOutputs({
    ...phone,
    workbench,
    // Called through the object, so a test can replace `news.hear` after the outputs were created.
    hearFirst: () => news.hear(),
    settings: createDefaultSettings,
    keep,
    sha256,
    clock,
    timers: systemTimers,
  });
  // The workbench opens after the run was saved, so its snapshot has the run by the time the route
  // asks for it.
  await workbench.open();
  workbench.goTo(runRoute(run));
  const artifacts = () => workbench.getState().snapshot.artifacts;
  return {
    ...phone,
    news,
    workbench,
    run,
    outputs,
    keep,
    artifacts,
    place: () => requirePlace('plan', workbench.place()),
  };
}

test('every file stays as it was recorded, under the name that the owner sees', async () => {
  const { outputs, artifacts, place, files, sent } = await openResults();
  // The results go out twice, so that two files with the same name are among the five.
  for (const output of [outputs.plan, outputs.results, outputs.csv, outputs.workbook, outputs.results]) {
    await output.share(place());
  }
  expect(artifacts().map(({ kind }) => kind)).toEqual([
    'plan_pdf',
    'results_pdf',
    'results_csv',
    'results_xlsx',
    'results_pdf',
  ]);
  expect(sent).toEqual(artifacts().map(({ uri }) => uri));
  expect(artifacts()[1]!.fileName).toBe(artifacts()[4]!.fileName);
  // Read after all five were made: had a later file with other content replaced an earlier one,
  // the earlier hash would no longer fit.
  for (const { uri, sha256 } of artifacts()) expect(sha256Bytes(await files.readBytes(uri))).toBe(sha256);
});

test('results name the charges that are above the published maximum by now', async () => {
  const { workbench, run, outputs, place, files, sent } = await openResults();
  const { revision } = place();
  // The revision is committed from the plan's route. The test then returns to the run, whose place
  // has the new limit.
  workbench.goTo(planRoute(revision));
  const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('41.2') };
  await workbench.do.commitRevision({ safetyEnvelope }, 'Lower');
  workbench.goTo(runRoute(run));
  await outputs.csv.share(place());
  await outputs.results.share(place());
  const [table, pages] = await Promise.all(
    sent.map(async (uri) => new TextDecoder().decode(await files.readBytes(uri))),
  );
  // With the maximum at 41.2, the charge of 41.5 is marked and that of 41 is not, in the CSV as
  // well as in the pages.
  expect(table).toContain('41.5 gr · ABOVE THE PUBLISHED 41.2 gr');
  expect(table).not.toContain('41 gr · ABOVE');
  expect(pages).toContain('41.5 gr · ABOVE THE PUBLISHED 41.2 gr');
});

test('a ladder on paper that has other charges between the same ends by now is told with each of them', async () => {
  const { workbench, outputs, place } = await openResults();
  await outputs.plan.share(place());
  const { revision } = place();
  workbench.goTo(planRoute(revision));
  const [first, second, ...others] = revision.steps[0]!.testPoints;
  // The middle charge goes from 41.5 to 41.2 while the ends stay 41 and 42. Told as a range, both
  // ladders would read the same, so the text has to list each charge.
  const finer = { ...second!, value: '41.2', quantity: charge('41.2') };
  const steps = revision.steps.map((step, i) =>
    i === 0 ? { ...step, testPoints: [first!, finer, ...others] } : step,
  );
  await workbench.do.commitRevision({ steps }, 'Finer');
  expect(oldSheets(place())[0]!.text).toMatch(
    / says 41 gr, 41\.5 gr and 42 gr, and by now it is 41 gr, 41\.2 gr and 42 gr\.$/,
  );
});

test('whoever has a plan on paper is told which charges count by now, until that is thrown away', async () => {
  const { workbench, outputs, place, keep } = await openResults();
  const sheets = () => oldSheets(place());
  // Changes the last charge of each step and leaves the others. It asks for the place anew each
  // time, so a second call builds on the revision that the first one made.
  const lower = async (entered: string) => {
    workbench.goTo(planRoute(place().revision));
    const steps = place().revision.steps.map((step) => ({
      ...step,
      testPoints: step.testPoints.map((point, i) =>
        i === step.testPoints.length - 1 ? { ...point, value: entered, quantity: charge(entered) } : point,
      ),
    }));
    await workbench.do.commitRevision({ steps }, 'Lower');
  };
  await outputs.plan.share(place());
  expect(sheets()).toEqual([]);
  const { fixedRecipe } = place().revision;
  workbench.goTo(planRoute(place().revision));
  await workbench.do.commitRevision(
    { fixedRecipe: { ...fixedRecipe, powderManufacturer: 'Kestrel' } },
    'Its maker',
  );
  // It is called otherwise there, and is the same.
  expect(sheets()).toEqual([]);
  // The ladder is now 41, 41.5 and 41.3, so its range ends at 41.5 and not at the charge that was
  // entered last.
  await lower('41.3');
  expect(sheets().map(({ text }) => text)).toEqual([
    expect.stringMatching(/says 41 gr to 42 gr .*, and by now it is 41 gr to 41\.5 gr/),
  ]);
  // Paper that no file tells of.
  await outputs.plan.print(place());
  await lower('41.2');
  // The shared sheet says 42 as its last charge and the printed one 41.3. With 41.2 in the plan,
  // both are out of date.
  expect(sheets()).toHaveLength(2);
  // Each told sheet brings the answer that marks it as thrown away. Once these are kept, nothing
  // is left to tell.
  keep(sheets().map(({ gone }) => gone));
  expect(sheets()).toEqual([]);
});

test('a sheet that leaves charges open contradicts none, and what it says is told', async () => {
  const { workbench, outputs, place } = await openResults();
  // Adds two seating steps with the same two charges, so that their text is told together as steps
  // 2 and 3. A charge that isn't given is entered as an empty text and so stays open. Returns what
  // is told of old sheets after the commit.
  const toldOnceSeatedOver = async (...charges: string[]) => {
    workbench.goTo(planRoute(place().revision));
    const [first] = place().revision.steps;
    const ofStep = { id: 'step-2', variable: 'coal_mm', hasOwnCharges: true } as const;
    const seating = ladder(['71.2', '71.4'], ofStep);
    const testPoints = seating.testPoints.map((point, i) => ({
      ...point,
      powder: { ...pointPowder(seating, point), charge: charge(charges[i] ?? '') },
    }));
    // The points of the third step need ids of their own, as they are otherwise copies of those in
    // the second.
    const again = testPoints.map((point) => ({ ...point, id: `${point.id}-again` }));
    const steps = [
      first!,
      { ...seating, testPoints },
      { ...seating, id: 'step-3', order: 2, testPoints: again },
    ];
    await workbench.do.commitRevision({ steps }, 'Charges');
    return oldSheets(place()).map(({ text }) => text);
  };
  // Both charges are open when the first sheet is printed. The second sheet, printed below, names
  // 41 for the first point and leaves the other open.
  await toldOnceSeatedOver();
  await outputs.plan.print(place());
  expect(await toldOnceSeatedOver('41')).toEqual([]);
  await outputs.plan.print(place());
  expect(await toldOnceSeatedOver('41', '41.5')).toEqual([]);
  // Now 40.8 contradicts the 41 on the second sheet. The first sheet named no charge there, so one
  // text is expected and not two.
  expect(await toldOnceSeatedOver('40.8', '41.5')).toEqual([
    expect.stringMatching(/ says for steps 2 and 3: 41 gr [^;]*, and by now it is 40\.8 gr [^;]*$/),
  ]);
  // A charge of 0 is a statement and not an open one: the sheet printed with it says “no powder”,
  // and 41 gr contradicts that.
  await toldOnceSeatedOver('0', '0');
  await outputs.plan.print(place());
  // Sheets from before may be told of too, so the test looks at the last one, which was printed
  // with zeros.
  expect((await toldOnceSeatedOver('41', '41.5')).at(-1)).toMatch(
    / says for steps 2 and 3: no powder, and by now it is 41 gr /,
  );
});

test('a sheet is old once a maximum is lowered below its charges, though the plan stays as it is', async () => {
  const { workbench, outputs, place, keep } = await openResults();
  const sheets = () => oldSheets(place()).map(({ text }) => text);
  const publish = async (most: string) => {
    workbench.goTo(planRoute(place().revision));
    const safetyEnvelope = { ...place().revision.safetyEnvelope, publishedMaxCharge: charge(most) };
    await workbench.do.commitRevision({ safetyEnvelope }, 'Lower');
  };
  // One sheet is known from a kept answer and the other from a recorded file. The expectation
  // below has a single text for both.
  await outputs.plan.print(place());
  await outputs.plan.share(place());
  // 42.1 is still above the highest charge on the sheets, which is 42.
  await publish('42.1');
  // All that stands there may still be loaded.
  expect(sheets()).toEqual([]);
  // At 41.2 the charges 41.5 and 42 are too high while 41 is not, so the text starts at 41.5. The
  // plan's own steps were not touched.
  await publish('41.2');
  const ofPlan = /^Each sheet up to .* says 41\.5 gr to 42 gr .*\(by now ABOVE THE PUBLISHED 41\.2 gr\)\.$/;
  expect(sheets()).toEqual([expect.stringMatching(ofPlan)]);
  keep(oldSheets(place()).map(({ gone }) => gone));
  expect(sheets()).toEqual([]);
});

test('another plan tells of a sheet only where that names more of its own powder than is published by now', async () => {
  const { workbench, outputs, place } = await openResults();
  await outputs.plan.print(place());
  const { fixedRecipe } = place().revision;
  // Builds a second plan by hand and puts it beside the real one in a copy of the snapshot; the
  // workbench never sees it. Only the powder's name decides whether the two plans share a powder,
  // since the maker is left empty. Returns how many sheets that plan would tell of.
  const toldInPlanWith = (powderName: string) => {
    const { plan, revision, snapshot } = place();
    const other = { ...plan, id: 'other', activeRevisionId: 'of-other' };
    const planned = {
      ...revision,
      ...{ id: 'of-other', planId: 'other', parentRevisionId: null },
      fixedRecipe: { ...fixedRecipe, powderManufacturer: '', powderName },
    };
    const all = {
      ...snapshot,
      plans: [...snapshot.plans, other],
      revisions: [...snapshot.revisions, planned],
    };
    return oldSheetsBeside({ plan: other, revision: planned, snapshot: all }).length;
  };
  // The first number is for a plan with the same powder, the second for one with another powder.
  const told = () => [fixedRecipe.powderName, 'Varget'].map(toldInPlanWith);
  const change = async (patch: Parameters<typeof workbench.do.commitRevision>[0]) => {
    workbench.goTo(planRoute(place().revision));
    await workbench.do.commitRevision(patch, 'Changed');
  };
  const [step] = place().revision.steps;
  // Without its first charge, the ladder no longer fits the sheet. Its own plan tells of that, but
  // it doesn't concern a plan that merely uses the same powder.
  await change({ steps: [{ ...step!, testPoints: step!.testPoints.slice(1) }] });
  expect(oldSheetsBeside(place())).toHaveLength(1);
  expect(told()).toEqual([0, 0]);
  const { safetyEnvelope } = place().revision;
  // Now the sheet names 41.5 and 42 gr above a published 41.2. That matters to whoever loads the
  // same powder, so the first count becomes 1 and the one for Varget stays 0.
  await change({ safetyEnvelope: { ...safetyEnvelope, publishedMaxCharge: charge('41.2') } });
  expect(told()).toEqual([1, 0]);
});

test('every document calls the powder what it is called by now', async () => {
  const { workbench, outputs, place, files, sent } = await openResults();
  // In the pair, the name by now comes first and the former one second. The stored revision still
  // says N 150, and the files have to replace it.
  workbench.hear({ powders: [['Harrier 4', 'N 150']] });
  await outputs.results.share(place());
  // Its limits were entered for the former name.
  await workbench.do.keepLimits();
  await outputs.plan.share(place());
  expect(sent).toHaveLength(2);
  // Checks the results and the plan alike, as each is made by a function of its own.
  for (const uri of sent) {
    const text = new TextDecoder().decode(await files.readBytes(uri));
    expect(text).toContain('Harrier 4');
    expect(text).not.toContain('N 150');
  }
});

test('results tell what was noted of the boxes that they were shot from', async () => {
  const { workbench, outputs, place, files, sent } = await openResults();
  await workbench.do.createBatches();
  const boxes = workbench.getState().snapshot.developmentBatches;
  const box = boxes.find(({ plannedQuantity }) => plannedQuantity?.enteredText === '41.5');
  // Only the box with 41.5 gr gets a note and a lot, so a note beside 41 or 42 would have come
  // from the wrong box.
  await workbench.do.confirmBatch(box!.id, 5, 'Tin empty, took the other one', 'B 87');
  await outputs.csv.share(place());
  await outputs.results.share(place());
  const told = await Promise.all(
    sent.map(async (uri) => new TextDecoder().decode(await files.readBytes(uri))),
  );
  for (const text of told) {
    expect(text).toContain('41.5 gr · POWDER lot B 87 · NOTED: “Tin empty, took the other one”');
    expect(text).not.toMatch(/4[12] gr · NOTED/);
  }
});

test('the form to load by tells what is planned, and what was written of its charges, but not from which tin they once were', async () => {
  const { workbench, outputs, place, files, sent } = await openResults();
  await workbench.do.createBatches();
  const boxes = workbench.getState().snapshot.developmentBatches;
  const boxOf = (charge: string) =>
    boxes.find(({ plannedQuantity }) => plannedQuantity?.enteredText === charge)!;
  await workbench.do.confirmBatch(boxOf('41.5').id, 5, '', 'B 87');
  // The remark goes to the result of the 42 gr box, found by its test point. `updatedAt` moves on
  // with it, as in any other change of a run.
  await workbench.do.saveRun((run) => ({
    ...run,
    results: run.results.map((result) =>
      result.testPointId === boxOf('42').testPointId ? { ...result, notes: 'Ejector marks' } : result,
    ),
    updatedAt: nowAfter(run.updatedAt),
  }));
  await outputs.plan.share(place());
  const text = new TextDecoder().decode(await files.readBytes(sent[0]!));
  expect(text).toContain('42 gr N 150 · WRITTEN EARLIER: “Ejector marks”');
  // One remark was written, so it may stand beside one charge only.
  expect(text.match(/WRITTEN EARLIER/g)).toHaveLength(1);
  // The lot belongs to the box that was already filled. The form is for loading again, perhaps
  // from another tin.
  expect(text).not.toContain('B 87');
});

test('no plan is handed out above a maximum that another phone has lowered since the button was drawn', async () => {
  const { workbench, news, outputs, place, sent } = await openResults();
  // This place is from before the news and still has the former maximum, like a button that was
  // drawn earlier.
  const pressedAt = place();
  const { revision } = pressedAt;
  // The lower maximum arrives while the output waits for other phones, which is after the press
  // and before the document is made.
  news.hear = async () => {
    workbench.goTo(planRoute(revision));
    const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('41.2') };
    await workbench.do.commitRevision({ safetyEnvelope }, 'Lower');
  };
  await expect(outputs.plan.save(pressedAt)).rejects.toThrow('exceeds the user-entered published maximum');
  // The refusal comes before any file is made, so nothing was handed out.
  expect(sent).toEqual([]);
});

test('a plan’s exports tell of its analyses, whichever way leads there', async () => {
  const { workbench, run, outputs, place, files, sent } = await openResults();
  const { revision } = place();
  workbench.goTo(analysisRoute(revision, run.stepId));
  await workbench.do.generateAnalysis([run.id]);
  const [analysis] = workbench.getState().snapshot.analyses;
  // The same revision is reached once without a step and once with the step of the run.
  for (const route of [exportsRoute(revision), exportsRoute(revision, run.stepId)]) {
    workbench.goTo(route);
    await outputs.csv.share(place());
    await outputs.results.share(place());
  }
  const [table, pages, sameTable, samePages] = await Promise.all(
    sent.map(async (uri) => new TextDecoder().decode(await files.readBytes(uri))),
  );
  expect(table).toContain(analysis!.id);
  expect(pages).toContain('RAW + CURATED RESULTS');
  // The four files lie in the order in which they were shared: CSV, results, CSV, results. The
  // tables have to be equal to the letter; of the pages, only the headings are compared.
  expect(sameTable).toBe(table);
  const titlesIn = (html = '') => html.match(/<h2[^>]*>[^<]*/g);
  expect(titlesIn(samePages)).toEqual(titlesIn(pages));
});

test('what was shot before the plan went on is in its exports, and what no longer counts is not', async () => {
  const { workbench, run, outputs, place, files, sent } = await openResults();
  const { revision } = place();
  await workbench.do.generateAnalysis([run.id]);
  const exported = async () => {
    // The last revision in the snapshot is the one just committed, so the export is asked for
    // where nothing was shot yet.
    workbench.goTo(exportsRoute(workbench.getState().snapshot.revisions.at(-1)!));
    await outputs.csv.share(place());
    await outputs.results.share(place());
    return Promise.all(
      sent.splice(0).map(async (uri) => new TextDecoder().decode(await files.readBytes(uri))),
    );
  };
  workbench.goTo(planRoute(revision));
  const [step] = revision.steps;
  // The first step stays as it is and another follows. What was shot over it therefore still
  // counts under the new revision.
  await workbench.do.commitRevision(
    { steps: [step!, { ...step!, id: 'later', name: 'Confirm' }] },
    'Goes on',
  );
  const [table, pages] = await exported();
  expect(place().revision.revisionNumber).toBe(revision.revisionNumber + 1);
  const [headers = [], ...rows] = filledLines(table!).map((line) => delimitedCells(line, ','));
  const numbers = rows.map((row) => row[headers.indexOf('revision_number')]);
  // Each row names the revision it was shot under, although the export was asked for at the one
  // after.
  expect(new Set(numbers)).toEqual(new Set([String(revision.revisionNumber)]));
  // Three charges with three velocities each give nine shots.
  expect(rows.filter((row) => row.includes('shot_observation'))).toHaveLength(9);
  expect(pages).toContain(` · revision ${revision.revisionNumber}`);
  expect(pages).toContain(`RAW + CURATED RESULTS · REVISION ${revision.revisionNumber}`);
  // There is nothing to draw of groups that nobody has measured.
  expect(pages).toContain('VELOCITY OVERVIEW');
  expect(pages).not.toContain('GROUP-SIZE OVERVIEW');

  workbench.goTo(planRoute(place().revision));
  // With another primer, the earlier shots no longer belong to the load that is planned. The same
  // export now has none of them.
  await workbench.do.commitRevision(
    { fixedRecipe: { ...revision.fixedRecipe, primer: 'Magnum 215' } },
    'Other',
  );
  const [without, summary] = await exported();
  expect(without).not.toContain('shot_observation');
  expect(summary).toContain('No run results entered.');
});

test('nothing is recorded of what was only printed, or couldn’t be shared', async () => {
  const { outputs, artifacts, place, phone, sent } = await openResults();
  await outputs.results.print(place());
  // What goes to the printer is listed with that word in front, so the test can tell it from a
  // shared file.
  expect(sent).toEqual([expect.stringMatching(/^printer .*results-.*\.pdf$/)]);
  phone.canShare = false;
  // The sharing fails before anything is recorded. The empty list afterwards stands for the print
  // and for this.
  await expect(outputs.csv.share(place())).rejects.toThrow('Sharing is not available on this device.');
  expect(artifacts()).toEqual([]);
});

test.each(['results', 'csv', 'workbook'] as const)(
  'what is called off of the %s is neither shared nor recorded',
  async (name) => {
    const { outputs, artifacts, place, sent } = await openResults();
    const share = outputs[name].share(place());
    // Called while the share still waits for other phones, so it ends before a document is begun.
    // The progress has to be back at null as well.
    outputs.cancel();
    expect(await share).toBeNull();
    expect([outputs.percent.getState(), sent, artifacts()]).toEqual([null, [], []]);
  },
);

test('a plan without the owner’s consent gives no form for the range', async () => {
  const { outputs, place, sent } = await openResults();
  // The changed place gets through because nothing new was heard: with the same snapshot, the
  // output goes on with the very place it was given.
  await expect(outputs.plan.print({ ...place(), acknowledgement: null })).rejects.toThrow(
    /^Accept responsibility notice/,
  );
  expect(sent).toEqual([]);
});
