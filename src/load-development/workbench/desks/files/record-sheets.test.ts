/*
 * Tests the sheets on which results are written by hand: drafts that outlive the app, saves that
 * add versions, repeated and refused saves, and the unit of velocities. `start` builds a new
 * workbench and new sheets over the same phone and forms, so a second call is the app's next life.
 * The settings object is shared as well, and a test changes the unit in it while the sheets are
 * open.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { DocumentSettings } from '../../../../document/local-data';
import type { WaysOut } from '../../../../paper/ways-out';
import { memoryForms } from '../../../../testing/memory-forms';
import { createManualResultEvidence, manualResultHistory } from '../../../capture/manual-record';
import { phoneWithRun } from '../../testing/phone-with-run';
import { createRecordSheets } from './record-sheets';

afterEach(() => void vi.useRealTimers());

async function openSheets() {
  const phone = await phoneWithRun();
  const unsaved = memoryForms();
  const chosen: Pick<DocumentSettings, 'velocityUnit'> = { velocityUnit: 'fps' };
  async function start() {
    const workbench = await phone.start();
    const paper = { keepFile: vi.fn(), outputOf: vi.fn() } as unknown as WaysOut;
    const sheets = createRecordSheets({
      workbench,
      unsaved,
      hearFirst: async () => {},
      paper,
      // Read through a function, so a unit changed in `chosen` holds from the next reading on.
      settings: () => chosen,
    });
    workbench.subscribe(sheets.follow);
    sheets.follow();
    // Lists the saved versions with the newest first.
    const history = () => manualResultHistory(workbench.getState().snapshot.evidence, phone.run);
    const write = (notes: string) => sheets.edit((record) => ({ ...record, notes }));
    return { workbench, sheets, history, write };
  }
  return { run: phone.run, chosen, start };
}

test('what is written outlives the app, and each save adds a version', async () => {
  const { start } = await openSheets();
  const first = await start();
  // Not saved on purpose: the next start has to find this text in the kept forms.
  first.write('Wind from the left');

  const { sheets, history, write } = await start();
  expect(sheets.getState().draft?.notes).toBe('Wind from the left');
  await sheets.save();
  expect(sheets.getState().draft).toBeNull();
  write('Wind from the right');
  // Writing back what the last version says leaves nothing to save, so the draft goes away.
  // Without this an empty change could add a version.
  write('Wind from the left');
  expect(sheets.getState().draft).toBeNull();
  write('No wind');
  await sheets.save();
  const [newest, oldest] = history();
  expect(newest?.record).toMatchObject({ notes: 'No wind', supersedesEvidenceId: oldest?.evidence.id });
  expect(history()).toHaveLength(2);
});

test('a save that failed is repeated as the same record, and never over a newer one', async () => {
  const { run, start } = await openSheets();
  const { workbench, sheets, history, write } = await start();
  write('No wind');
  vi.spyOn(workbench.repository(), 'write').mockRejectedValueOnce(new Error('The disk is full.'));
  await expect(sheets.save()).rejects.toThrow('The disk is full.');
  // The failed save leaves its record in `attempt`. The next save sends that one, so the history
  // holds one entry with this id and not two.
  const { attempt } = sheets.getState();
  await sheets.save();
  expect(history().map(({ evidence }) => evidence.id)).toEqual([attempt?.id]);

  write('Some wind');
  // The far date makes this version newer than the one the draft began from. The save must then
  // stop, and the written text has to stay in the draft.
  const other = createManualResultEvidence(run, sheets.savedRecord(run), '2999-01-01');
  await workbench.do.recordEvidence(other);
  await expect(sheets.save()).rejects.toThrow('A newer recorded copy has arrived. Your text is retained.');
  expect(sheets.getState().draft?.notes).toBe('Some wind');
});

test('a correction shows, though another phone’s clock was ahead', async () => {
  const { run, start } = await openSheets();
  const { sheets, write } = await start();
  write('Group 12 mm');
  await sheets.save();
  // The clock goes back ten minutes, so the correction bears an earlier time than the version it
  // corrects. It must show all the same.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 600_000 });
  write('Group 21 mm');
  await sheets.save();
  expect(sheets.savedRecord(run).notes).toBe('Group 21 mm');
});

test('velocities are written in the chosen unit, and stay in that which they were written in', async () => {
  const { run, chosen, start } = await openSheets();
  const { sheets } = await start();
  const units = () => sheets.savedRecord(run).rows.map(({ velocityUnit }) => velocityUnit);
  const writeAt = (place: number, velocities: string) =>
    sheets.edit((record) => ({
      ...record,
      rows: record.rows.map((row, i) => (i === place ? { ...row, velocities } : row)),
    }));
  // Gives the first row velocities while the unit is fps, which ties that row to fps.
  writeAt(0, '2700 2712');
  await sheets.save();
  chosen.velocityUnit = 'mps';
  // The rows without velocities follow the setting; the written one stays in fps, for 2700 read as
  // m/s would be another result.
  expect(units()).toEqual(['fps', 'm/s', 'm/s']);
  // Written with a decimal comma while the unit is m/s. After the change back to fps this row
  // stays in m/s, and just the empty third row follows.
  writeAt(1, '818,5 820');
  await sheets.save();
  chosen.velocityUnit = 'fps';
  expect(units()).toEqual(['fps', 'm/s', 'fps']);
});
