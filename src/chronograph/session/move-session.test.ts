/*
 * Tests moving the rounds of a saved session from one load to another, driven through the import
 * tab as a user would: import, apply, move, confirm. They follow the muzzle velocities of both
 * loads along the way, and what the messages and badges say of them. The first load starts with
 * 2700 fps and the other with 2650, so each figure shows whose it is. Later steps build on the
 * document that earlier ones left, so their order matters.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LoadProfile } from '../../records/record-types';
import { velocityGap } from '../../records/velocity/measured-velocity';
import { openVelocity } from '../../records/velocity/open-velocity';
import { muzzleVelocityProvenance } from '../../records/velocity/provenance';
import { importTab } from '../testing/import-tab';
import type { EvidenceSession } from './evidence-session';

const OTHER = { ...exampleLoad, id: 'load-2', name: 'Other load', muzzleVelocityFps: 2650 };

/** Of the sample’s ten rounds. */
const MEAN = expect.closeTo(2711.778, 3);

type Tab = Awaited<ReturnType<typeof appliedToFirst>>;

/** Ten rounds of 2711.8 fps, applied to the first of two loads. */
async function appliedToFirst() {
  const tab = importTab({ loads: [exampleLoad, OTHER] });
  await tab.choose('labradar-series.zip');
  await tab.importChronograph('labradar');
  tab.chooseLoad('load-1');
  tab.confirmApply('apply_mean_velocity');
  tab.press('APPLY');
  const velocities = () => tab.documents.latest().loads.map(({ muzzleVelocityFps }) => muzzleVelocityFps);
  // Checked here so that each test starts from a value that was really applied: the first load no
  // longer has its 2700, and the other is untouched.
  expect(velocities()).toEqual([MEAN, 2650]);
  return { ...tab, velocities };
}

test('rounds that were saved to the wrong load go to the right one, and both have their own velocity', async () => {
  const { moveRounds, press, sessions, shown, velocities } = await appliedToFirst();
  const [wrong] = sessions();
  moveRounds(wrong!.id, 'load-2');
  // The question tells what the move will do to the load that is left, before anything is changed.
  expect(shown.at(-1)?.message).toContain('“Match load” gets back its 2700 fps.');
  press('MOVE THEM');
  // The move itself only restores the first load. The other one keeps its 2650 until the separate
  // question that follows is confirmed.
  expect(velocities()).toEqual([2700, 2650]);
  expect(shown.at(-1)?.message).toContain('Apply 2711.8 fps only to Other load?');
  press('APPLY');
  expect(velocities()).toEqual([2700, MEAN]);

  // The same figure typed into the first load again isn't backed by any shots there, since its
  // record is in Trash and the active one belongs to the other load.
  const typedLater = { id: 'load-1', muzzleVelocityFps: 2711.8 };
  expect(velocityGap(typedLater, { chronographSessions: sessions(), confirmedChanges: [] }, undefined)).toBe(
    'never measured',
  );

  // The new record comes first in the list, and the former one keeps its id and its load.
  const [moved, former] = sessions();
  expect(former).toMatchObject({ id: wrong!.id, loadId: 'load-1' });
  expect([moved, former].map((session) => lifecycleOf(session!).state)).toEqual(['active', 'trashed']);
  expect(moved).toMatchObject({
    loadId: 'load-2',
    acceptedVelocitiesFps: wrong!.acceptedVelocitiesFps,
    evidenceScope: { loadId: 'load-2' },
    evidenceScopeIntegrityError: null,
  });
});

test('a velocity that was changed since stays, and one that was typed from these rounds is named', async () => {
  const { moveRounds, press, documents, sessions, shown, velocities } = await appliedToFirst();
  const type = (loadId: string, muzzleVelocityFps: number) =>
    documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => (load.id === loadId ? { ...load, muzzleVelocityFps } : load)),
    }));
  // Replaces the applied mean, so the load no longer has a value from this session to give back.
  type('load-1', 2690);
  moveRounds(sessions()[0]!.id, 'load-2');
  expect(shown.at(-1)?.message).not.toContain('2690');
  press('MOVE THEM');
  // Declines to apply the velocity to the other load. The rounds are moved all the same, and both
  // loads keep what they had.
  press('CANCEL');
  expect(velocities()).toEqual([2690, 2650]);

  // The mean is now typed by hand, without an apply event. There is no earlier value to return to,
  // so the next move can only point out that the figure stays.
  type('load-2', 2711.8);
  moveRounds(sessions()[0]!.id, 'load-1');
  expect(shown.at(-1)?.message).toContain('“Other load” keeps their 2711.8 fps: correct that, too.');
});

// Both rows must end alike. In the first, the load notes the session that its velocity was taken
// from; in the second, only the equal figure ties them together.
test.each([
  ['entered from them', true],
  ['typed', false],
])('a velocity that was %s is called another load’s once its rounds are', (_, isTaken) => {
  const tab = importTab({ loads: [exampleLoad, OTHER] });
  const enter = (loadId: string, entered: Partial<LoadProfile>) =>
    tab.documents.update((document) => ({
      ...document,
      loads: document.loads.map((load) => (load.id === loadId ? { ...load, ...entered } : load)),
    }));
  const told = () => {
    const document = tab.documents.latest();
    const [load] = document.loads as [LoadProfile];
    const { badge } = muzzleVelocityProvenance(load, document, undefined, undefined);
    return [badge, openVelocity(load, document)?.text];
  };
  // The mean of 2600, 2590 and 2610 is 2600, which is the figure entered into the load below.
  tab.enterWritten({ velocities: '2600 2590 2610', firedOn: '2026-05-01' });
  tab.reviewWritten();
  tab.chooseLoad('load-1');
  tab.saveChronographImport();
  const [{ id }] = tab.sessions() as [EvidenceSession];
  const taken = isTaken ? { velocityOfShots: { fps: 2600, sessionId: id } } : {};
  enter('load-1', { muzzleVelocityFps: 2600, ...taken });
  expect(told()).toEqual([expect.stringMatching(/^MEASURED · MANUAL CHRONOGRAPH/), undefined]);

  tab.moveRounds(id, 'load-2');
  tab.press('MOVE THEM');
  // What the first load must say once the rounds have left it while its 2600 stays.
  const doubted = [
    'MEASURED WITH ANOTHER LOAD',
    'This load’s 2600\u00a0fps was measured with another load: none of its own shots say so.',
  ];
  expect(told()).toEqual(doubted);
  // Written velocities aren't applied by a calibration, so the notice compares the mean with the
  // load's 2650 and offers to enter it in the load's form.
  expect(tab.shown.at(-1)?.message).toMatch(/a mean of 2600 fps, and Other load has 2650 fps/);
  tab.press('ENTER 2600 fps');
  expect(tab.formRequests.getState().request).toMatchObject({ kind: 'load', id: 'load-2' });

  // Moving the rounds on to a third load mustn't clear the doubt: they still aren't the first
  // load's. Only their return to it does, as the last step shows.
  const { loads: all } = tab.documents.latest();
  tab.documents.update((document) => ({
    ...document,
    loads: [...all, { ...OTHER, id: 'load-3', name: 'Third load' }],
  }));
  tab.moveRounds(tab.sessions()[0]!.id, 'load-3');
  tab.press('MOVE THEM');
  expect(told()).toEqual(doubted);
  tab.moveRounds(tab.sessions()[0]!.id, 'load-1');
  tab.press('MOVE THEM');
  expect(told()).toEqual([expect.stringMatching(/^MEASURED · MANUAL CHRONOGRAPH/), undefined]);
});

// Two ways for the second series to lose its hold on the load: its rounds move away, or its
// applied value is reverted.
test.each([
  ['moved to its load, too', (tab: Tab, id: string) => tab.moveRounds(id, 'load-2'), 'MOVE THEM'],
  [
    'taken back',
    (tab: Tab, id: string) =>
      tab.confirmRevert(id, tab.sessions().find((one) => one.id === id)!.calibrationEvents[0]!),
    'REVERT',
  ],
] as const)(
  'of two series that were applied to the wrong load, it keeps neither once the second is %s',
  async (_, end, label) => {
    const tab = await appliedToFirst();
    const [first] = tab.sessions();
    await tab.choose('shotview-session.csv');
    await tab.importChronograph('garmin');
    tab.chooseLoad('load-1');
    tab.confirmApply('apply_mean_velocity');
    tab.press('APPLY');
    // The newest session is the first in the list, so the same destructuring now yields the second
    // series.
    const [second] = tab.sessions();
    const [fps] = tab.velocities();
    expect(fps).not.toBe(2711.8);
    tab.moveRounds(first!.id, 'load-2');
    // The second series has replaced the first one's value, so taking the first away changes
    // nothing in the load and no value is given back.
    expect(tab.shown.at(-1)?.message).not.toContain('gets back');
    tab.press('MOVE THEM');
    expect(tab.velocities()).toEqual([fps, 2650]);

    end(tab, second!.id);
    expect(tab.shown.at(-1)?.message).toContain('2700 fps');
    tab.press(label);
    // The value before the second series was the first one's mean, but those rounds have left this
    // load. The way back therefore skips that mean and ends at the load's own 2700.
    expect(tab.velocities()[0]).toBe(2700);
  },
);
