/*
 * Plays the sync between two phones on one shared run and checks what this phone then holds, what
 * it still has to tell the server and what it asks the owner. `change` is an edit made here,
 * `show` brings a version by way of the server, and `conflictOf` takes a `show` that has to end in
 * a question, which `choose` answers. The order of calls is what is tested: the same version is
 * taken over, joined or asked about depending on what was changed, sent or answered before it.
 * Each test opens a run of its own, so nothing carries over between them.
 */
import { expect, test } from 'vitest';
import { nowIso } from '../../../shared/times';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import { NOTHING_MEASURED, updateDevelopmentPointResult } from '../../model/runs/runs';
import { typedShot } from '../../model/testing/shot-fixture';
import { createDevelopmentId } from '../../model/values/ids';
import { conflictOf, openSharedRun } from '../testing/shared-run';

test('what two phones changed in different fields is joined, and the same field is asked about', async () => {
  const { repository, show, change, run, waiting } = await openSharedRun();
  await change({ wind: 'Left', distanceM: 100 });
  await show({ notes: 'Gusts' });
  const joined = { wind: 'Left', distanceM: 100, notes: 'Gusts' };
  expect(await run()).toMatchObject(joined);
  // The joined version replaces what was waiting: `toMatchObject` with a list of one also fails if
  // the command from before the join is still queued.
  expect((await waiting()).map(({ payloadJson }) => JSON.parse(payloadJson))).toMatchObject([joined]);
  // Wind is now Left here and Right there, and neither is what both began with. It is neither a
  // note nor a count, so `joinChanges` gives null and the owner is asked.
  const { conflict } = await conflictOf(show({ notes: 'Gusts', wind: 'Right' }));
  expect(conflict.localPayload).toMatchObject(joined);
  // The other phone comes to say the same, and there is nothing left to ask.
  await show({ notes: 'Gusts', wind: 'Left', label: 'Windy' });
  expect(await run()).toMatchObject({ ...joined, label: 'Windy' });
  expect(await repository.listSyncConflicts()).toEqual([]);
});

test('the notes of two phones stand beneath each other, without what one of them has taken out', async () => {
  const { show, change, run, waiting, planned } = await openSharedRun();
  // Nothing was changed here yet, so this is simply taken over and becomes the origin that the
  // notes below are compared with.
  await show({ notes: 'Gusts\nCold' });
  await change({ notes: 'Cold\nCase head split at 42 gr' });
  const theirs = { testPointId: planned.results[0]!.testPointId, notes: 'Flat primers' };
  const results = planned.results.map((result, i) => (i === 0 ? { ...result, ...theirs } : result));
  await show({ notes: 'Gusts\nCold\nScope knocked', results });
  // Gusts was in the origin and is gone here, so it stays out although the other phone still has
  // it. Cold is common to both, then comes the other phone's new line, then this one's.
  const notes = 'Cold\nScope knocked\nCase head split at 42 gr';
  // The empty objects match whatever the two other points hold; only their number counts.
  expect(await run()).toMatchObject({ notes, results: [theirs, {}, {}] });
  expect((await waiting()).map(({ payloadJson }) => JSON.parse(payloadJson).notes)).toEqual([notes]);
});

test.each(['accept_remote', 'keep_local'] as const)(
  'whichever wind is chosen (%s), the notes of both phones stay',
  async (choice) => {
    const { show, change, choose, run } = await openSharedRun();
    await show({ notes: 'Cold' });
    await change({ notes: 'Cold\nFlat primers', wind: 'Left' });
    const theirs = { notes: 'Cold\nScope knocked', wind: 'Right' };
    await choose((await conflictOf(show(theirs))).conflict, choice);
    const { notes, wind } = await run();
    expect(wind).toBe(choice === 'keep_local' ? 'Left' : 'Right');
    // Sorted, because the order of the added lines may depend on which version was chosen.
    expect(notes.split('\n').sort()).toEqual(['Cold', 'Flat primers', 'Scope knocked']);
    // The other phone goes on from its own version, and has nothing to say against that.
    await show({ ...theirs, label: 'Windy' });
    // Their version lacks Flat primers, but it never had that line, so this is no removal.
    expect((await run()).notes).toBe(notes);
  },
);

/** The run with one more measurement of a point. */
function measured(run: DevelopmentRun, point: number, groupSizeMm: number | null): DevelopmentRun {
  const { testPointId, captures } = run.results[point]!;
  // A capture is added even where the size is null, so taking back a measurement makes the list of
  // captures longer and only the point's own size empty again.
  const capture = {
    id: createDevelopmentId('manual_result_capture'),
    source: 'manual' as const,
    sourceReference: null,
    capturedAt: nowIso(),
    ...NOTHING_MEASURED,
    groupSizeMm,
    notes: '',
  };
  return updateDevelopmentPointResult(run, testPointId, { groupSizeMm, captures: [...captures, capture] });
}

const sizesIn = ({ results }: DevelopmentRun) => results.map(({ groupSizeMm }) => groupSizeMm);

test('two measurements of one point are a question, and those of two points are none', async () => {
  const { planned, show, change, choose, run } = await openSharedRun();
  await change(measured(planned, 0, 25));
  const elsewhere = measured(planned, 1, 13);
  await show(elsewhere);
  // The sizes belong to different points and so to different fields: 25 comes from here, 13 from
  // there, and the third point stays unmeasured.
  expect(sizesIn(await run())).toEqual([25, 13, null]);
  // Built on `elsewhere` and not on the run held here, so this version knows nothing of the 25 and
  // sets 14 against it.
  const theirs = measured(elsewhere, 0, 14);
  await choose((await conflictOf(show(theirs))).conflict, 'accept_remote');
  // The other phone corrects its own, and there is nothing left here to set against that.
  await show(measured(theirs, 0, 14.2));
  expect(sizesIn(await run())).toEqual([14.2, 13, null]);
});

test('whoever takes back a measurement gets the other phone’s', async () => {
  const { planned, show, change, run } = await openSharedRun();
  await change(measured(planned, 0, 25));
  // Goes on from the held run, not from `planned`, so that the first capture stays beneath the one
  // that takes it back.
  await change(measured(await run(), 0, null));
  await show(measured(planned, 0, 13));
  // The size here is null again as in `planned`, which counts as unchanged, so 13 comes in without
  // a question.
  expect(sizesIn(await run())).toEqual([13, null, null]);
});

test('of two versions that wait, the earlier one doesn’t go behind one of the server that says the same', async () => {
  const { planned, show, change, waiting } = await openSharedRun();
  const [{ testPointId }] = planned.results as [DevelopmentPointResult];
  await change(updateDevelopmentPointResult(planned, testPointId, { shots: [typedShot(1, 2700)] }));
  await change({ status: 'complete' });
  await show({ status: 'complete' });
  const versions = (await waiting()).map(({ payloadJson }) => JSON.parse(payloadJson));
  // One command has to carry both the shot and the status. The earlier of the two had the shot
  // with the old status, and sent after the server's version it would read as setting the status
  // back.
  expect(versions).toMatchObject([{ status: 'complete', results: [{ shots: [{}] }, {}, {}] }]);
});

test('whoever takes back a change gets all that was shown meanwhile', async () => {
  const { repository, show, change, run } = await openSharedRun();
  const versions = [{ wind: 'Left' }, { wind: 'Right' }, { wind: 'Right', label: 'Windy' }];
  const shown = versions.map((members) => {
    // The id is made outside the returned function, so that both rounds below show the same
    // commands again and not new ones.
    const commandId = createDevelopmentId('outbox');
    return () => show(members, commandId);
  });
  await change({ wind: 'Up', notes: 'Gusts' });
  // Up stands against Left and Right alike, so each of the three ends in a question and none is
  // taken over.
  for (const each of shown) await conflictOf(each());
  await change({ wind: '' });
  for (const each of shown) await each();
  expect(await run()).toMatchObject({ wind: 'Right', label: 'Windy', notes: 'Gusts' });
  expect(await repository.listSyncConflicts()).toEqual([]);
});

test('another phone may take back its own change, unless it was changed here since', async () => {
  const { show, change, run } = await openSharedRun();
  await change({ notes: 'Gusts' });
  for (const status of ['complete', 'planned', 'complete'] as const) {
    await show({ status });
    // Complete came from the other phone, so its going back to planned meets no change of this
    // one. The notes, which it never had, stay throughout.
    expect(await run()).toMatchObject({ status, notes: 'Gusts' });
  }
  await change({ status: 'stopped' });
  // Both now differ from complete, which they last shared: stopped was set here and planned there,
  // so this time going back is a question.
  await conflictOf(show({ status: 'planned' }));
});

test('what the owner gave up is no longer this phone’s word', async () => {
  const { show, change, choose, run } = await openSharedRun();
  await change({ label: 'Here' });
  await choose((await conflictOf(show({ label: 'There' }))).conflict, 'accept_remote');
  await change({ notes: 'Gusts' });
  // The same label was once written here, but was given up with the answer. If it still counted as
  // something this phone had gone on from, There would stay and the other phone's word would be
  // lost.
  await show({ label: 'Here' });
  expect(await run()).toMatchObject({ label: 'Here', notes: 'Gusts' });
  await change({ label: 'Again' });
  await conflictOf(show({ label: 'There' }));
});

test.each(['accept_remote', 'keep_local'] as const)(
  'an answer (%s) counts only for the version that was asked about, not for one met since',
  async (choice) => {
    const { show, change, choose, run } = await openSharedRun();
    await change({ status: 'stopped' });
    const { conflict } = await conflictOf(show({ status: 'complete' }));
    const commandId = createDevelopmentId('outbox');
    const showNewer = () => show({ status: 'complete', notes: 'Gusts' }, commandId);
    // A conflict's id is made from the fingerprints of both versions, so the added notes make this
    // a second question beside the first.
    await conflictOf(showNewer());
    await choose(conflict, choice);
    await showNewer();
    const status = choice === 'keep_local' ? 'stopped' : 'complete';
    // The answer decides the status alone; the notes weren't in the version that was asked about
    // and have to arrive with either choice.
    expect(await run()).toMatchObject({ status, notes: 'Gusts' });
  },
);

test('withdrawn versions count as another phone’s when one that was set up with the same data sends them', async () => {
  const { repository, planned, show, change, choose, run, waiting } = await openSharedRun();
  const [{ testPointId }] = planned.results as [DevelopmentPointResult];
  const shot = { shots: [typedShot(1, 2700)], actualShotsFired: 1 };
  for (const choice of ['accept_remote', 'keep_local'] as const) {
    await change({ label: `First, ${choice}` });
    await change({ label: `Last, ${choice}` });
    // Has to be read before the choice, which takes these commands out of the queue.
    const withdrawn = await waiting();
    await choose((await conflictOf(show({ label: `Not ${choice}` }))).conflict, choice);
    await repository.noteShownCommands((await waiting()).map(({ id }) => id));
    await change(updateDevelopmentPointResult(await run(), testPointId, shot));
    // Sent twice over, so that First also comes after Last once. Whatever arrives last has to win,
    // even if it was shown before, while the shot added here stays.
    for (const { id, payloadJson } of [...withdrawn, ...withdrawn]) await show(JSON.parse(payloadJson), id);
    expect(await run()).toMatchObject({ label: `Last, ${choice}`, results: [shot, {}, {}] });
  }
});

test('of several versions that the server took at once, the last one is what others go on from', async () => {
  const { repository, change, show, waiting, run } = await openSharedRun();
  for (const wind of ['1', '2', '3', '4', '5', '6']) await change({ wind });
  // After this the wind 6 is known to the server and no longer a change of this phone. If 5 were
  // taken for the origin, 6 would look like one and the next version would end in a question.
  await repository.noteShownCommands((await waiting()).map(({ id }) => id));
  await change({ notes: 'Gusts' });
  await show({ wind: '' });
  expect(await run()).toMatchObject({ wind: '', notes: 'Gusts' });
});

test('what a server has lost is news when a phone with the same data sends it', async () => {
  const { repository, planned, show, change, run, waiting } = await openSharedRun();
  const send = async () => {
    const ids = (await waiting()).map(({ id }) => id);
    await repository.noteShownCommands(ids);
    // The first id is the command that has waited longest; something has to be waiting when this
    // is called for its id.
    return ids[0]!;
  };
  await change({ label: 'Windy' });
  const lost = await send();
  await change({ label: planned.label });
  await send();
  await repository.queueUnheardRecords(new Set([`test_run:${planned.id}`]));
  await send();
  // This phone itself sent that label under this very id and took it back afterwards. It still has
  // to be taken as another phone's word.
  await show({ label: 'Windy' }, lost);
  expect(await run()).toMatchObject({ label: 'Windy' });
});

test('what the owner hasn’t answered yet is asked again when a server that was set back is told it anew', async () => {
  const { repository, planned, show, change } = await openSharedRun();
  await change({ label: 'Here' });
  await conflictOf(show({ label: 'There' }));
  await repository.queueUnheardRecords(new Set());
  // Makes a new id at each call, so that nothing is recognised by its command, only by what it
  // says.
  const tell = (members: Partial<DevelopmentRun>) => show(members, createDevelopmentId('outbox'), true);
  // A third phone hasn't heard of either.
  await tell(
    updateDevelopmentPointResult(planned, planned.results[0]!.testPointId, { shots: [typedShot(1, 2700)] }),
  );
  // The phone has met exactly this version before, but a version that was contested doesn't pass
  // for old news in `isOldNews`.
  await conflictOf(tell({ label: 'There' }));
});

test('what the owner hasn’t answered stays a question, though a server that was set back has heard this phone first', async () => {
  const { repository, show, change, run, waiting } = await openSharedRun();
  await change({ label: 'Here' });
  // By this date theirs is older than what the phone began with, and `meetVersion` may drop such a
  // version as an earlier one unless a choice about it is still open.
  const theirs = { label: 'There', updatedAt: '2020-01-01T00:00:00.000Z' };
  await conflictOf(show(theirs, createDevelopmentId('outbox'), true));
  // The label Here is now heard by the server and waits no longer, which mustn't be mistaken for
  // the owner's answer.
  await repository.noteShownCommands((await waiting()).map(({ id }) => id));
  // A third phone has gone on from theirs.
  await conflictOf(show({ ...theirs, status: 'stopped' }, createDevelopmentId('outbox')));
  expect(await run()).toMatchObject({ label: 'Here' });
});

test('whoever takes back what he was asked about gets the other phone’s, whatever its clock says', async () => {
  const { planned, show, change, run } = await openSharedRun();
  const theirs = { label: 'There', updatedAt: '2020-01-01T00:00:00.000Z' };
  await change({ label: 'Here' });
  await conflictOf(show(theirs, createDevelopmentId('outbox'), true));
  await change({ label: planned.label });
  // The command is new but the contents are the same, and the open question is found by the
  // fingerprint. That keeps the old date from making this version count as an earlier one.
  await show(theirs, createDevelopmentId('outbox'), true);
  expect(await run()).toMatchObject({ label: 'There' });
});

test('a question stays open when the server is told anew of what this phone went on from', async () => {
  const { show, change, run } = await openSharedRun();
  await change({ label: 'Here' });
  // Read before the status changes, so that it equals the version queued first.
  const earlier = await run();
  await change({ status: 'stopped' });
  const commandId = createDevelopmentId('outbox');
  await conflictOf(show({ label: 'There' }, commandId));
  // Its payload is found in the outbox, so `meetVersion` leaves by `keep` and not by `hold`: only
  // `hold` settles open conflicts, and the question about There would vanish with it.
  await show(earlier, createDevelopmentId('outbox'), true);
  await conflictOf(show({ label: 'There' }, commandId));
});

test('a version that this phone has gone on from takes back nothing when a set-back server is told it anew', async () => {
  const { repository, planned, show, run } = await openSharedRun();
  const earlier = { ...planned, label: 'First' };
  await show(earlier);
  await show({ label: 'Last' });
  await repository.queueUnheardRecords(new Set([`test_run:${planned.id}`]));
  const metadata = { canonicalCommandId: createDevelopmentId('outbox'), isReadAnew: true };
  // `isReadAnew` lets `isOldNews` look for the version among those shown before. It finds First
  // there, so Last stays, where a plain `show` would pass for a change back.
  await repository.applyRemoteProjection('test_run', earlier, metadata);
  expect((await run()).label).toBe('Last');
});
