/*
 * Runs the intake desk on a phone whose files, forms, picker, dialogs and scanner live in memory.
 * A test picks a file, reviews its rows, applies them, and looks at the velocities in the run, the
 * evidence and the files that are left. Calling `start` again builds a new workbench and desk over
 * the same phone, files and forms, which shows what outlives the app. Changing `file` before a
 * choice changes what the next pick delivers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { DialogRequest } from '../../../../platform/dialogs';
import { sha256Bytes } from '../../../../shared/sha256';
import { memoryFiles } from '../../../../testing/memory-files';
import { memoryForms } from '../../../../testing/memory-forms';
import { intakeFields } from '../../../intake/fields';
import { runDevelopmentAnalysis } from '../../../model/analysis/run-analysis';
import { requirePlace } from '../../place';
import { phoneWithRun } from '../../testing/phone-with-run';
import type { Workbench } from '../../workbench';
import { createIntakeDesk } from './intake-desk';

/**
 * Four shots at three charges. The first test gets two rows from it: 2700 and 2710 together at 41,
 * and 2720 at 41.5. The shot at 43 brings no row.
 */
const CSV = 'Charge,Velocity (fps)\n41,2700\n41,2710\n41.5,2720\n43,2730';

// Some tests set the clock back; without this their false date would reach the tests after them.
afterEach(() => void vi.useRealTimers());

/** An owner's phone with a run that was shot: each `start` is the app's next life on it. */
async function createPhone() {
  const phone = await phoneWithRun();
  const files = memoryFiles();
  const unsaved = memoryForms();
  // Dialogs are just collected. A question stays open until the test presses one of its buttons,
  // so a `choose` that asks can't be awaited straight away.
  const shown: DialogRequest[] = [];
  let picked = 0;
  const file = { text: CSV, codes: [] as string[] };
  const documentPicker = {
    async pick() {
      // Each pick writes a file of its own, the first at the cache path followed by 1, so a second
      // choice of the same text has the same hash but another address.
      picked += 1;
      const uri = `${files.cache}${picked}`;
      await files.writeText(uri, file.text);
      // Name and type stay those of a CSV whatever `file.text` holds.
      return [{ uri, name: 'day one.csv', mediaType: 'text/csv', size: null }];
    },
  };
  async function start() {
    const workbench = await phone.start();
    const desk = createIntakeDesk({
      workbench,
      unsaved,
      documentPicker,
      dialogs: { show: (request) => void shown.push(request) },
      codeScanner: { readCodes: async () => file.codes },
      files,
      sha256: async (bytes) => sha256Bytes(bytes),
      redrawPhoto: () => Promise.reject(new Error('This is no photo.')),
    });
    workbench.subscribe(desk.follow);
    // Called once by hand as well, to load what is kept for the run that is open from the start.
    desk.follow();
    return { workbench, desk, rows: () => desk.getState().intake?.rows ?? [] };
  }
  // One list for each test point, in the order of the run's results; an empty list is a point
  // without shots.
  const velocities = (from: Workbench) =>
    from.place().run!.results.map(({ shots }) => shots.map(({ velocityFps }) => velocityFps));
  return { start, files, shown, velocities, file };
}

test('a file is applied once, however often it is pressed or picked, and found again after the app’s end', async () => {
  const phone = await createPhone();
  const { workbench, desk, rows } = await phone.start();
  expect(await desk.choose()).toBe('Open controlled intake completed.');
  expect(rows()).toHaveLength(2);
  desk.approve(rows()[0]!);
  expect(await desk.apply()).toBe(
    'Applied 1 reviewed row. Raw source and rejected/unreviewed rows were preserved.',
  );
  // The second press finds no row waiting and answers with nothing, so the shots stay at two.
  expect(await desk.apply()).toBe('');
  expect(phone.velocities(workbench)).toEqual([[2700, 2710], [], []]);

  const next = await phone.start();
  // Applying cleared the kept form, so the new life starts without an open record. The choice
  // below finds the review again by the file's hash, in the saved evidence.
  expect(next.desk.getState().intake).toBeNull();
  await next.desk.choose();
  expect(next.rows()[0]?.review).toBe('approved');
  expect(await next.desk.apply()).toBe('');
  next.desk.approve(next.rows()[1]!);
  await next.desk.apply();
  expect(phone.velocities(next.workbench)).toEqual([[2700, 2710], [2720], []]);
  const { evidence } = next.workbench.getState().snapshot;
  const kept = evidence.filter(({ kind }) => kind === 'controlled_form').map(({ payload }) => payload);
  expect(kept).toHaveLength(2);
  // Two applies left two records but one file: the kept name comes from hash and file name, so
  // both share it. The picked copies are gone.
  expect([...phone.files.contents.keys()]).toEqual([kept[0]?.durableOriginalUri]);
});

test('a file that names another powder than the plan says so at its rows', async () => {
  const phone = await createPhone();
  // 'N150 new tin' passes for the plan's N 150 despite the missing space and the added words;
  // 'Tuva 200' is another powder and gets the warning.
  phone.file.text = 'Charge,Velocity (fps),Powder\n41,2700,N150 new tin\n41.5,2720,Tuva 200';
  const { desk, rows } = await phone.start();
  await desk.choose();
  expect(rows().map(({ proposed }) => proposed.notes)).toEqual(['N150 new tin', 'Tuva 200']);
  expect(rows().map(({ warnings }) => warnings.filter((text) => text.includes('rounds have')))).toEqual([
    [],
    ['In the file, these rounds have Tuva 200, and this test point has N 150.'],
  ]);
});

test('what a chronograph may have misread counts in the run until its owner says otherwise', async () => {
  const phone = await createPhone();
  // 2805 lies 88 above the next highest value, 2717, far more than the others lie apart.
  phone.file.text = ['Charge,Velocity (fps)', ...[2705, 2703, 2805, 2717].map((fps) => `41,${fps}`)].join(
    '\n',
  );
  const { workbench, desk, rows } = await phone.start();
  await desk.choose();
  desk.approve(rows()[0]!);
  await desk.apply();
  const place = requirePlace('run', workbench.place());
  expect(phone.velocities(workbench)[0]).toEqual([2705, 2703, 2805, 2717]);
  const [point] = runDevelopmentAnalysis({
    ...place.snapshot,
    ...place,
    stepId: place.run.stepId,
  }).pointAnalyses;
  // All four shots count and the odd one is the maximum, so nothing was left out on the run's own
  // account; the empty dispositions below say the same.
  expect(point?.curatedVelocity).toMatchObject({ n: 4, maximum: 2805 });
  expect(place.snapshot.dispositions).toEqual([]);

  const misread = place.run.results[0]!.shots[2]!;
  const choice = { targetType: 'shot_velocity', targetId: misread.id, reason: 'other', note: '' } as const;
  await workbench.do.recordDisposition({ ...choice, decision: 'exclude' });
  // Taking the import back lets its rows enter again. The desk still has the applied record open,
  // so `apply` works without another pick or approval.
  await workbench.do.takeBackImport(desk.getState().intake!.id);
  await desk.apply();
  const { run, snapshot } = requirePlace('run', workbench.place());
  // Counted from the end to reach the shots that entered last: of 2705, 2703, 2805 and 2717 the
  // second from the end is 2805. Its exclusion must have moved to the new id.
  const { id } = run.results[0]!.shots.at(-2)!;
  const said = snapshot.dispositions.filter(({ targetId }) => targetId === id);
  expect(said.at(-1)?.decision).toBe('exclude');
});

test('a file shows its last review, though another phone’s clock was ahead', async () => {
  const phone = await createPhone();
  for (const row of [0, 1]) {
    const { desk, rows } = await phone.start();
    await desk.choose();
    desk.approve(rows()[row]!);
    await desk.apply();
    // Each pass sets the clock back ten minutes, so the second review bears an earlier time than
    // the first. Only `Date` is faked; real timers go on running.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 600_000 });
  }
  const { desk, rows } = await phone.start();
  await desk.choose();
  // Going by the time alone would find the first review, with one row approved. Both being
  // approved shows that the later one was found.
  expect(rows().map(({ review }) => review)).toEqual(['approved', 'approved']);
});

test('a review that was begun outlives the app, with a text that can’t be read yet', async () => {
  const phone = await createPhone();
  const { desk, rows } = await phone.start();
  await desk.choose();
  // Built anew at each call, because an edit replaces the rows and an old field would describe a
  // row of the past.
  const sizeOf = () => intakeFields(rows()[0]!, 1)[0]!;
  desk.enter(sizeOf(), '12.');
  expect(rows()[0]).toMatchObject({ review: 'corrected', proposed: { groupSizeMm: 12 } });
  // '12.' was still read as 12, but this text gives no number: the value turns null while the text
  // is kept beside it in `typed`.
  desk.enter(sizeOf(), '12.x');

  const next = await phone.start();
  expect(next.rows()[0]).toMatchObject({ review: 'corrected', proposed: { groupSizeMm: null } });
  expect([...next.desk.getState().typed.values()]).toMatchObject([{ text: '12.x' }]);

  // Another file doesn't push it aside unasked.
  phone.file.text = 'Charge,Velocity (fps)\n42,2800';
  // Not awaited yet: the choice hangs on the question, which has to be shown and answered first.
  const choosing = next.desk.choose();
  await vi.waitUntil(() => phone.shown.length > 0);
  // The first button keeps the open record, so the two rows of the first file are still there.
  phone.shown[0]!.buttons![0]!.onPress?.();
  await choosing;
  expect(next.rows()).toHaveLength(2);
});

test('what was not saved leaves no file behind, and what may be saved keeps its own', async () => {
  const phone = await createPhone();
  const { workbench, desk, rows } = await phone.start();
  await desk.choose();
  desk.approve(rows()[0]!);
  const write = vi
    .spyOn(workbench.repository(), 'write')
    .mockRejectedValueOnce(new Error('The disk is full.'));
  await expect(desk.apply()).rejects.toThrow('The disk is full.');
  // The lasting copy was removed after the failed write, while the picked copy stays, so `apply`
  // can be pressed again without a new choice.
  expect([...phone.files.contents.keys()]).toEqual([`${phone.files.cache}1`]);
  write.mockRestore();

  const { loadSnapshot } = workbench.repository();
  // This time a load fails instead of the write: the first goes through, the second is rejected.
  // The rows still count as applied, and the kept source must not be deleted.
  vi.spyOn(workbench.repository(), 'loadSnapshot')
    .mockImplementationOnce(loadSnapshot)
    .mockRejectedValueOnce(new Error('It took too long.'));
  expect(await desk.apply()).toContain('Applied 1 reviewed row');
  expect([...phone.files.contents.keys()]).toEqual([desk.getState().intake?.durableOriginalUri]);
});

test('the photo of another target isn’t taken in unasked', async () => {
  const phone = await createPhone();
  const { desk } = await phone.start();
  // GIF files begin with these characters, so the content is taken for a photo although the name
  // ends in .csv.
  phone.file.text = 'GIF8';
  phone.file.codes = ['LD1|0|0'];
  const choosing = desk.choose();
  await vi.waitUntil(() => phone.shown.length > 0);
  expect(phone.shown[0]!.title).toBe('This photo shows another target');
  phone.shown[0]!.buttons![0]!.onPress?.();
  expect(await choosing).toBe('');
  // Declining leaves no trace: no record is open and the picked copy has been dropped.
  expect([desk.getState().intake, phone.files.contents.size]).toEqual([null, 0]);
});

test('a velocity that was left out stays so when its file is taken back and comes again', async () => {
  const phone = await createPhone();
  const { workbench, desk, rows } = await phone.start();
  // Picks, approves and applies the first row, then gives the last shot of the first test point,
  // which with this CSV is the one at 2710.
  const apply = async () => {
    await desk.choose();
    desk.approve(rows()[0]!);
    await desk.apply();
    return workbench.place().run!.results[0]!.shots.at(-1)!;
  };
  const first = await apply();
  const choice = { targetType: 'shot_velocity', targetId: first.id, decision: 'exclude' } as const;
  await workbench.do.recordDisposition({ ...choice, reason: 'chronograph_error', note: 'Sun' });
  // The shot's `sourceReference` names the import it came from, which is what has to be taken
  // back.
  await workbench.do.takeBackImport(first.sourceReference!);
  const again = await apply();
  expect(again.id).not.toBe(first.id);
  const said = workbench.getState().snapshot.dispositions.filter(({ targetId }) => targetId === again.id);
  // The shot that came again has a new id, so the exclusion has to be written for that id, with
  // its reason's note.
  expect(said).toMatchObject([{ ...choice, targetId: again.id, note: 'Sun' }]);
});

test('what a file says of the powder in a box is asked about, though its shots are rejected or typed in by hand', async () => {
  const phone = await createPhone();
  // Semicolons part the columns and commas are decimal: 2,85 means 2.85 g. The second row names no
  // charge, so rejecting it raises no question.
  phone.file.text = 'Punkt;Ladung g;V0 m/s;Notiz\nPunkt 1;2,85;851;windig\nPunkt 2;;853;';
  const { workbench, desk, rows } = await phone.start();
  await desk.choose();
  await desk.reject(rows()[1]!);
  // The rejection first puts the row's powder into the run. That is refused until the owner stands
  // by it, and the row stays unreviewed.
  await expect(desk.reject(rows()[0]!)).rejects.toThrow('another charge');
  expect(rows().map(({ review }) => review)).toEqual(['unreviewed', 'rejected']);
  workbench.standBy(rows()[0]!.proposed.notes);
  await desk.reject(rows()[0]!);
  expect(rows()[0]?.review).toBe('rejected');
  expect(workbench.place().run?.results[0]?.notes).toContain('2,85 g');

  phone.file.text = 'Ladung g;V0 m/s\n2,85;866';
  await desk.choose();
  const row = desk.addRow(workbench.place().run!.results[1]!.testPointId);
  // 866 m/s are about 2841 fps (866 × 3.2808), so the row added by hand repeats the shot of the
  // file. The question about the charge comes all the same.
  desk.enter(intakeFields(row, 1)[2]!, '2841');
  desk.approve(rows()[0]!);
  await expect(desk.apply()).rejects.toThrow('another charge');
});

test('without its source no row enters the run', async () => {
  const phone = await createPhone();
  const { desk, rows } = await phone.start();
  await desk.choose();
  desk.approve(rows()[0]!);
  // Takes the picked copy away between review and apply, as when the cache is emptied.
  phone.files.contents.clear();
  await expect(desk.apply()).rejects.toThrow('Choose the source again.');
  await desk.choose();
  // No second approval is needed: the same hash leads back to the open review, which just gets the
  // address of the new copy.
  expect(await desk.apply()).toContain('Applied 1 reviewed row');
});
