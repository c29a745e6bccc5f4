/*
 * Shares fifteen measured rounds out among three test points and follows the charges into two
 * places: the saved session, through the document, and the store of fired charges, which is asked
 * directly. Taking the import back then empties what was kept. The steps build on one another.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { createFiredCharges } from '../../chronograph/session/fired-charges';
import { reportFile } from '../../chronograph/testing/labradar-exports';
import type { Core } from '../../core/core';
import { memoryDocuments } from '../../records/testing/memory-documents';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { reviewedSession, shareOut } from '../run-editor/chronograph-rounds';
import { requirePlace } from './place';
import { tellChronograph } from './tell-chronograph';
import { phoneWithRun } from './testing/phone-with-run';

test('a session keeps the charges that its rounds had, once they are shared out among test points', async () => {
  const workbench = await (await phoneWithRun()).start();
  const labradarImport = parseLabradarEntries([reportFile(Array.from({ length: 15 }, (_, i) => [2701 + i]))]);
  const session = { id: 's', loadId: 'l', labradarImport } as unknown as ChronographSession;
  const documents = memoryDocuments({ chronographSessions: [session] });
  const charges = createFiredCharges();
  tellChronograph({ documents, subject: () => charges } as unknown as Core, workbench);
  const kept = () => documents.latest().chronographSessions.map(({ firedGrains }) => firedGrains);
  // No rounds are shared out yet, so no known charges match the session and nothing is written to
  // it.
  expect(kept()).toEqual([undefined]);

  const place = requirePlace('run', workbench.place());
  // Remainders 0, 1 and 2 take turns, so each of the three points gets five of the fifteen rounds.
  const choices = Object.fromEntries(
    labradarImport.shots.map(({ physicalRoundId }, i) => [
      physicalRoundId,
      place.run.results[i % 3]!.testPointId,
    ]),
  );
  const shared = shareOut(place, labradarImport, { choices });
  await workbench.do.addRounds(reviewedSession(place.run, shared.session, shared.rounds));
  expect(kept()).toEqual([[41, 41.5, 42]]);
  const { run } = requirePlace('run', workbench.place());
  expect(charges.of(session as Parameters<typeof charges.of>[0])).toEqual([41, 41.5, 42]);
  await workbench.do.takeBackImport(run.results[0]!.shots[0]!.sourceReference!);
  // An empty list, not undefined: the evidence still holds the rounds, but no shot gives them a
  // charge any more.
  expect(kept()).toEqual([[]]);
});
