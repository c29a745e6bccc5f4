/*
 * Checks the queue of proposals through its buttons and texts, with mocked callbacks in place of
 * any saving. The first test holds a decision open by a promise that it settles itself, to see the
 * buttons before, during and after. The second compares a proposal that sets values with one that
 * was only heard, which must lead to a form.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { ProposalRecord } from '../proposals/proposal-types';
import { ContextualProposalQueue } from './ContextualProposalQueue';

/**
 * Proposals differ by id and payload alone, so a difference between two cards comes from the
 * payload.
 */
const proposal = (id: string, payload: ProposalRecord['payload']): ProposalRecord => ({
  id,
  kind: 'dope',
  title: `Proposal ${id}`,
  summary: '',
  payload,
  source: 'voice',
  status: 'pending',
  createdAt: '2026-02-01T08:00:00.000Z',
});

/**
 * One boolean per button of that name, in the order of the cards. `getAllByRole` throws when there
 * is none.
 */
const disabled = (name: string) =>
  screen.getAllByRole('button', { name }).map((button) => button.ariaDisabled === 'true');

test('what can’t be shown can’t be approved, and one decision is made at a time', async () => {
  // Replaced by the promise's `resolve` once `onReview` is called; until then it does nothing.
  let answer = () => {};
  const onReview = vi.fn(() => new Promise<void>((resolve) => (answer = resolve)));
  // The second payload holds a bigint, which `JSON.stringify` refuses.
  const proposals = [proposal('1', { elevationMoa: 12.5 }), proposal('2', { elevationMoa: 12n })];
  render(
    <ContextualProposalQueue
      destination="dope"
      onEnter={vi.fn()}
      onReview={onReview}
      proposals={proposals}
    />,
  );
  screen.getByText(/approval is blocked\.$/);
  // Only approval is blocked for the unreadable payload; rejecting it must stay possible, or it
  // could never leave the queue.
  expect([disabled('APPROVE'), disabled('REJECT')]).toEqual([
    [false, true],
    [false, false],
  ]);

  fireEvent.click(screen.getAllByRole('button', { name: 'REJECT' })[1] as HTMLElement);
  expect(onReview).toHaveBeenCalledExactlyOnceWith(proposals[1], false);
  // A decision on the second card locks the first one as well.
  expect(disabled('REJECT')).toEqual([true, true]);
  await act(async () => answer());
  expect(disabled('REJECT')).toEqual([false, false]);
});

test('what was understood is told in words, and what sets nothing leads to its form', () => {
  const onEnter = vi.fn();
  const heard = (value: number) => ({ value });
  const proposals = [
    proposal('values', { distanceM: 600, elevationMoa: '12.5' }),
    proposal('words', { voiceDraft: { targetDistanceM: heard(500), windSpeedKmh: heard(8) } }),
  ];
  render(
    <ContextualProposalQueue destination="dope" onEnter={onEnter} onReview={vi.fn()} proposals={proposals} />,
  );
  screen.getByText('Distance: 600 m');
  screen.getByText('Elevation: 12.5 MOA');
  screen.getByText('Heard: target 500 metres; wind 8 kilometres per hour.');
  expect(screen.queryByText(/"voiceDraft"/)).toBeNull();
  // The heard proposal offers DONE in place of APPROVE, so one APPROVE is left for two cards.
  expect(screen.getAllByRole('button', { name: 'APPROVE' })).toHaveLength(1);
  fireEvent.click(screen.getByRole('button', { name: 'ENTER THE RESULT' }));
  expect(onEnter).toHaveBeenCalledExactlyOnceWith(proposals[1]);
});
