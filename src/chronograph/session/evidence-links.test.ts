/*
 * Plays linking and unlinking through the import tab, from two fired shots and an imported session
 * to the messages that the user sees. The helper below fires, imports and saves, and its functions
 * read the newest document again at each call. Merging two copies of a log and refusing a damaged
 * one are tested on the session objects directly, since no dialog takes part in them.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import { createShooter } from '../../calibration/testing/outing';
import type { LocalData } from '../../document/local-data';
import { evidenceOf, photoOf, workspaceWith } from '../../targets/photos/testing/photographed-sheet';
import { importTab } from '../testing/import-tab';
import { activeChronographEvidenceLinks } from './evidence-links';
import { laterShotsNote, linkAction, linkCandidatesOf, unlinkAction } from './link-actions';
import { deriveChronographEvidenceLinkState, mergeChronographSessionEvents } from './session-merge';

/** A Range Day with shots at 400 and 300 m, and a session of the same rifle and load. */
async function outing(changes: Partial<LocalData> = {}) {
  // The far shot is fired first, so a list in the order of firing would fail the test that wants
  // the nearest first.
  const shooter = createShooter();
  shooter.startDay();
  const [far, near] = [shooter.fire(400), shooter.fire(300)];
  // Only the near shot gets a result and a photo. The far one thereby stands for a shot with no
  // observation and an empty photo list.
  shooter.enterResult(near);
  const photo = photoOf(near);
  const tab = importTab({
    calibration: shooter.ledger,
    targetPhotoWorkspace: workspaceWith({
      originals: [photo],
      evidenceRecords: [evidenceOf(photo, { id: 'photo-1' })],
    }),
    ...changes,
  });
  await tab.choose('shotview-session.csv');
  await tab.importChronograph('garmin');
  tab.saveChronographImport();
  // A function, not a value: each link or unlink stores a changed session, and one read earlier
  // would still show the old log.
  const session = () => tab.sessions()[0]!;
  const candidates = () => linkCandidatesOf(session(), tab.documents.latest());
  const links = () => activeChronographEvidenceLinks(session());
  return {
    ...tab,
    far,
    near,
    session,
    candidates,
    links,
    // Without an argument this takes the first candidate, the near shot at 300 m.
    link(shot = candidates()[0]!) {
      tab.ask(linkAction(session().id, shot));
      tab.press('LINK SELECTED SHOT');
    },
    unlink(link = links()[0]!) {
      tab.ask(unlinkAction(session().id, link));
      tab.press('UNLINK');
    },
  };
}

test('offers the shots of the very same rifle, load and profile, the nearest first', async () => {
  const tab = await outing();
  expect(tab.candidates()).toMatchObject([
    { shotEventId: tab.near.id, distanceM: 300, targetPhotoRecordIds: ['photo-1'] },
    { shotEventId: tab.far.id, distanceM: 400, dopeObservationId: null, targetPhotoRecordIds: [] },
  ]);
  // The shots and the saved scope still agree after this. The listing in evidence-links is given
  // no rifles, so it is linkCandidatesOf that has to mind the trash.
  tab.documents.update((document) => ({
    ...document,
    rifles: document.rifles.map((rifle) => ({ ...rifle, trashedAt: '2026-05-02T08:00:00.000Z' })),
  }));
  expect(tab.candidates()).toEqual([]);
});

test('a session of an earlier profile version offers no later shots, and says how to link them', async () => {
  // The session is saved for a load at 2650 fps, while the shots were fired with the example load
  // as it stands. The profile versions differ, and no shot fits the scope.
  const tab = await outing({ loads: [{ ...exampleLoad, muzzleVelocityFps: 2650 }] });
  const note = () => laterShotsNote(tab.session(), tab.documents.latest());
  expect(tab.candidates()).toEqual([]);
  // While the load still has the other velocity, saving the session again would bring the shots no
  // nearer, so there is no advice yet.
  expect(note()).toBeNull();

  // What the shots were fired with is in force again.
  tab.documents.update((document) => ({ ...document, loads: [exampleLoad] }));
  expect(note()).toMatch(/To link 2 Range Day shots, import the same file again/);
  // Typed velocities have no file to import again, hence the other wording.
  const written = { ...tab.session(), source: 'manual' as const };
  expect(laterShotsNote(written, tab.documents.latest())).toMatch(/enter the same velocities again/);
  await tab.importChronograph('garmin');
  tab.saveChronographImport();
  // The same file asks for a confirmation the second time. The session found afterwards has the
  // scope of the load as it is now, which both shots share.
  tab.press('SAVE AGAIN');
  expect(tab.candidates()).toHaveLength(2);
  expect(note()).toBeNull();
});

test('a link keeps what was known of the shot, and its end stays in the log', async () => {
  const tab = await outing();
  const [shot] = tab.candidates();
  tab.link();
  expect(tab.lastTitle()).toBe('Evidence linked');
  expect(tab.links()).toMatchObject([
    {
      sequence: 1,
      shotEventId: tab.near.id,
      shotSnapshotFingerprint: tab.near.snapshotFingerprint,
      dopeObservationId: shot!.dopeObservationId,
      targetPhotoRecordId: 'photo-1',
    },
  ]);
  // The candidate from before the first link is handed in again. The refusal reaches the user as a
  // message and isn't thrown at the test.
  tab.link(shot);
  expect(tab.shown.at(-1)).toEqual({
    title: 'Evidence not linked',
    message: 'This selected Range Day shot is already linked to the chronograph session.',
  });
  // Kept from before the end, because links() is empty afterwards and would give the second unlink
  // nothing to name.
  const [link] = tab.links();
  tab.unlink();
  expect(tab.links()).toEqual([]);
  tab.unlink(link);
  expect(tab.shown.at(-1)?.message).toBe(`Active evidence link ${link!.linkId} was not found.`);
  tab.link();
  // The ended link doesn't bar the shot from being linked again. Nothing is taken out of the log:
  // the third event gets number 3, though one link is active.
  expect(tab.session().evidenceLinkEvents.map(({ type, sequence }) => [type, sequence])).toEqual([
    ['linked', 1],
    ['unlinked', 2],
    ['linked', 3],
  ]);
});

test('joins the links of two phones, unless both linked the same shot', async () => {
  const tab = await outing();
  const saved = tab.session();
  tab.link();
  const linked = tab.session();
  tab.unlink();
  const unlinked = tab.session();
  // The shorter log is the beginning of the longer one, so the merge gives the longer one
  // unchanged and the link stays ended.
  expect(mergeChronographSessionEvents(unlinked, linked)).toEqual(unlinked);
  expect(mergeChronographSessionEvents(linked, saved).evidenceLinkEvents).toHaveLength(1);

  // The same shot linked under other IDs, as a second phone would do it. The fingerprint is
  // cleared because it belongs to the content with the old IDs.
  const again = { ...linked.evidenceLinkEvents[0]!, id: 'b', linkId: 'b', recordFingerprint: undefined };
  const onBoth = { ...linked, evidenceLinkEvents: [again] };
  expect(() => mergeChronographSessionEvents(linked, onBoth)).toThrow(/ambiguous concurrent/);
});

// Each row spoils one thing in a sound event. The last one passes the check of the event alone,
// since "gone" is a non-empty ID, and fails for want of a link that it could end.
test.each([
  ['of another session', { sessionId: 'other' }, /scope does not match/],
  ['without a distance', { distanceM: 0 }, /invalid distance/],
  ['of no time', { at: 'noon' }, /ISO date/],
  ['that ends no link', { type: 'unlinked' as const, revertsEventId: 'gone' }, /does not exactly reference/],
])('refuses a log with an event %s', async (_, change, message) => {
  const tab = await outing();
  tab.link();
  const session = tab.session();
  // With the old fingerprint left in, the changed content wouldn't match it, and the refusal might
  // not be the one that the row is about.
  const event = { ...session.evidenceLinkEvents[0]!, ...change, recordFingerprint: undefined };
  expect(() => deriveChronographEvidenceLinkState({ ...session, evidenceLinkEvents: [event] })).toThrow(
    message,
  );
});
