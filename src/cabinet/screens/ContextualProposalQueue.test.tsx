import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { ProposalRecord } from '../proposal-types';
import { ContextualProposalQueue } from './ContextualProposalQueue';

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

const disabled = (name: string) =>
  screen.getAllByRole('button', { name }).map((button) => button.ariaDisabled === 'true');

test('what can’t be shown can’t be approved, and one decision is made at a time', async () => {
  let answer = () => {};
  const onReview = vi.fn(() => new Promise<void>((resolve) => (answer = resolve)));
  const proposals = [proposal('1', { distanceM: 600 }), proposal('2', { distanceM: 600n })];
  render(<ContextualProposalQueue destination="dope" onReview={onReview} proposals={proposals} />);
  screen.getByText(/approval is blocked\.$/);
  expect([disabled('APPROVE'), disabled('REJECT')]).toEqual([
    [false, true],
    [false, false],
  ]);

  fireEvent.click(screen.getAllByRole('button', { name: 'REJECT' })[1] as HTMLElement);
  expect(onReview).toHaveBeenCalledExactlyOnceWith(proposals[1], false);
  expect(disabled('REJECT')).toEqual([true, true]);
  await act(async () => answer());
  expect(disabled('REJECT')).toEqual([false, false]);
});
