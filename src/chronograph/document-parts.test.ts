/*
 * Checks how two copies of one chronograph session are joined, and how damaged recipe notes on a
 * session are repaired. The joining tests import a report, apply its mean velocity twice from the
 * same saved session, and join the results as if they came from two phones. The last test feeds
 * raw sessions through the repair and reads back the charge the rounds were fired with.
 */
import { expect, test } from 'vitest';
import { withLifecycleOf } from '../document/items/lifecycle';
import type { ChangedBy } from '../document/join/sides';
import { recipeWhenFired, type SavedRounds } from '../records/rounds/former-recipes';
import type { ChronographSession } from '../records/velocity/chronograph-session';
import { chronographSessions } from './document-parts';
import { normalizeChronographSessions } from './repair-sessions';
import { importTab } from './testing/import-tab';

/**
 * Treats any difference as a change made on both sides, so the join has to settle the conflict
 * itself instead of taking the one side that changed.
 */
const both: ChangedBy = (localMark, remoteMark) => (localMark === remoteMark ? null : 'both');
const joined = (local: ChronographSession, remote: ChronographSession) =>
  chronographSessions.join({ local: [local], remote: [remote], changedBy: both })[0];

/** A saved session, and what becomes of it when its mean V0 is applied: on this phone, and on another one. */
async function appliedTwice() {
  const tab = importTab();
  await tab.choose('labradar-report.csv');
  await tab.importChronograph('labradar');
  tab.saveChronographImport();
  const saved = tab.sessions()[0]!;
  const apply = () => {
    tab.confirmApplySavedChronographCalibration(saved.id, 'mean_v0');
    tab.press('APPLY');
    return tab.sessions()[0]!;
  };
  const here = apply();
  // Puts the session back as it was before the first apply, so the second makes its own event from
  // the same start. The rest of the document keeps what the first apply left.
  tab.documents.update((document) => ({ ...document, chronographSessions: [saved] }));
  return { saved, here, there: apply() };
}

test('a session trashed on one phone and applied on another is trashed, with the apply in its log', async () => {
  const { saved, here } = await appliedTwice();
  const { updatedAt: trashedAt } = saved;
  const trashed = withLifecycleOf(saved, { trashedAt });
  // Joined both ways round: trashing must win whether it is the local or the remote copy.
  for (const session of [joined(here, trashed), joined(trashed, here)]) {
    expect(session).toMatchObject({
      lifecycle: { state: 'trashed' },
      calibrationEvents: [{ type: 'applied' }],
    });
  }
});

test('a value applied on two phones is applied once: the server’s event stands, the other is kept', async () => {
  const { here, there } = await appliedTwice();
  const session = joined(here, there)!;
  expect(session.calibrationEvents).toEqual(there.calibrationEvents);
  expect(session.contradictedEvents).toEqual(here.calibrationEvents);
  // Joining the result with the same remote copy again changes nothing, so the set-aside event is
  // not added twice.
  expect(joined(session, there)).toEqual(session);
});

const RECIPE = { bullet: 'Match', bulletWeightGrains: 140, powder: 'N 150', powderChargeGrains: 41 };

// With nothing kept, the charge comes from the load itself: 41. In the other rows the session's
// own 40 must survive although `formerRecipes` is unusable, once an object instead of a list and
// once a list holding null.
test.each([
  [{}, 41],
  [{ ...RECIPE, powderChargeGrains: 40, formerRecipes: {} }, 40],
  [{ ...RECIPE, powderChargeGrains: 40, formerRecipes: [null] }, 40],
])('where %j is kept of the load of measured rounds, their charge was %d gr', (loadSaid, grains) => {
  const times = { createdAt: '2026-05-02T10:00:00.000Z', capturedAt: '2026-05-01T10:00:00.000Z' };
  const [session] = normalizeChronographSessions([{ id: 'session', loadId: 'load', ...times, loadSaid }]);
  expect(recipeWhenFired(RECIPE, session as SavedRounds)).toMatchObject({ powderChargeGrains: grains });
});
