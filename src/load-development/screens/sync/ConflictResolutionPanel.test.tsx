/*
 * Checks the panel together with the review it opens, by pressing the buttons an owner would press
 * and reading the texts on the screen. The cases share one conflict whose copies differ in a
 * single field, and each replaces onResolve with a function whose outcome it controls. They cover
 * a choice that fails and is made again, differences that need no choice, a second conflict
 * arriving during a review, and a choice that has to wait.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { createReadyPlan, createRun } from '../../model/testing/plan-fixture';
import { typedShot } from '../../model/testing/shot-fixture';
import { describeLoadDevelopmentConflictDifferences } from '../../store/sync/conflict-differences';
import type { LoadDevelopmentConflictResolutionRequest } from '../../store/sync/conflict-resolution';
import { ConflictResolutionPanel } from './ConflictResolutionPanel';

const localPayload = { label: 'Run 1', notes: 'Gusty' };
const remotePayload = { label: 'Run 1', notes: 'Calm' };
/**
 * Label is the same on both sides and notes are not, hence the 1 FIELD on the button. The one
 * pending command gives the singular sentence about a pending phone change.
 */
const conflict = {
  conflictId: 'c'.repeat(64),
  accountId: 'owner',
  entityType: 'test_run',
  entityId: 'run-1',
  localFingerprint: 'a'.repeat(64),
  remoteFingerprint: 'b'.repeat(64),
  localPayload,
  remotePayload,
  differences: describeLoadDevelopmentConflictDifferences(localPayload, remotePayload),
  pendingCommandIds: ['one'],
};

const records = { revisions: [], evidence: [], dispositions: [] };

const button = (name: string) => screen.getByRole('button', { name });
/**
 * The asynchronous act also lets the promises started by the click settle before the next line
 * looks at the screen.
 */
const press = (name: string) => act(async () => void fireEvent.click(button(name)));

test('one choice is sent at a time, and one that could not be saved can be made again', async () => {
  const sent: LoadDevelopmentConflictResolutionRequest[] = [];
  // Does nothing until onResolve is called; each call then puts in a function that settles the
  // promise of that call, with a failure or without.
  let end = (_failure?: Error) => {};
  const onResolve = (request: LoadDevelopmentConflictResolutionRequest) => {
    sent.push(request);
    return new Promise<void>((resolve, reject) => {
      end = (failure) => (failure ? reject(failure) : resolve());
    });
  };
  render(<ConflictResolutionPanel conflict={conflict} onResolve={onResolve} records={records} />);
  await press('REVIEW DIFFERENCES · 1 FIELD');
  screen.getByText('PHONE · Gusty');
  screen.getByText('SERVER · Calm');
  screen.getByText(/SERVER is what your other phone has sent/);
  screen.getByText('1 pending phone change will be replaced only for this record.');

  // The second choice is pressed while the first is still unsettled. It must not be sent, which
  // the list of requests further down proves.
  fireEvent.click(button('KEEP PHONE COPY'));
  await press('USE SERVER COPY');
  await screen.findByText('Saving your choice…');
  // Closing is blocked during a save. Had the review gone away here, the alert with the failure
  // could not be found afterwards.
  await press('Close conflict review without choosing a copy');
  await act(async () => end(new Error('The local record changed.')));
  expect(screen.getByRole('alert').textContent).toBe('The local record changed.');

  await press('USE SERVER COPY');
  const { localFingerprint, remoteFingerprint, conflictId, accountId, entityType, entityId } = conflict;
  const named = { conflictId, accountId, entityType, entityId };
  const shown = { expectedLocalFingerprint: localFingerprint, expectedRemoteFingerprint: remoteFingerprint };
  // Two requests for three presses: the first that failed, and the one made after it. Both name
  // the fingerprints of the versions that were on the screen.
  expect(sent).toEqual([
    { ...named, ...shown, choice: 'keep_local' },
    { ...named, ...shown, choice: 'accept_remote' },
  ]);
  // Once the save has ended well, closing works again and takes the differences off the screen.
  await act(async () => end());
  await press('Close conflict review without choosing a copy');
  expect(screen.queryByText('PHONE · Gusty')).toBeNull();
});

test('what is kept of both copies stands in no way of the one thing to choose', async () => {
  const run = createRun(createReadyPlan());
  const { testPointId } = run.results[0]!;
  // Two versions of the same run that differ in group size and in the speed of a shot. Only the
  // group size, 28 against 27 mm, is left to choose, so the button counts one field.
  const version = (groupSizeMm: number, fps: number) =>
    updateDevelopmentPointResult(run, testPointId, { groupSizeMm, shots: [typedShot(1, fps)] });
  const [here, there] = [version(28, 2700), version(27, 2750)] as unknown as Record<string, unknown>[];
  const differences = describeLoadDevelopmentConflictDifferences(here!, there!);
  const ofRun = { ...conflict, localPayload: here!, remotePayload: there!, differences };
  render(<ConflictResolutionPanel conflict={ofRun} onResolve={async () => {}} records={records} />);
  await press('REVIEW DIFFERENCES · 1 FIELD');
  screen.getByText('PHONE · 28 mm');
  screen.getByText(/The shots and measurements of both are kept, whichever you choose/);
});

test('another question neither takes the place of an open review nor is told why the last answer failed', async () => {
  const onResolve = () => Promise.reject(new Error('The local record changed.'));
  const view = render(
    <ConflictResolutionPanel conflict={conflict} onResolve={onResolve} records={records} />,
  );
  // Rendering into the same view keeps the panel's state, so what is tested is a changed conflict
  // and not a new panel.
  const ask = (next: typeof conflict) =>
    view.rerender(<ConflictResolutionPanel conflict={next} onResolve={onResolve} records={records} />);
  await press('REVIEW DIFFERENCES · 1 FIELD');
  await press('KEEP PHONE COPY');
  screen.getByRole('alert');
  // The same one, met again by a look at the server.
  ask({ ...conflict });
  screen.getByText('PHONE · Gusty');

  // Another conflictId no longer matches the reviewed one: the open review goes, and the failure
  // it showed goes with it. The new question has to be opened by its own press.
  ask({ ...conflict, conflictId: 'd'.repeat(64), entityId: 'run-2' });
  expect(screen.queryByRole('button', { name: 'KEEP PHONE COPY' })).toBeNull();
  await press('REVIEW DIFFERENCES · 1 FIELD');
  button('KEEP PHONE COPY');
  expect(screen.queryByRole('alert')).toBeNull();
});

test('a choice that has to wait says so', async () => {
  render(<ConflictResolutionPanel busy conflict={conflict} onResolve={async () => {}} records={records} />);
  await press('REVIEW DIFFERENCES · 1 FIELD');
  screen.getByText(/^You can choose in a moment/);
});
