/*
 * Follows the reconnect hint through its whole life: absent before a press, shown after one made
 * offline, gone when the session hears the server.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { openedPlan } from '../testing/opened-plan';

test('whoever tries to synchronise without reception reads what to do, until the server is heard', async () => {
  const { core } = await openedPlan({ isOffline: true });
  const hint = () => screen.queryByText('Reconnect this device, then retry reconciliation.');
  expect(hint()).toBeNull();
  const retry = await screen.findByRole('button', { name: 'RETRY' });
  await act(async () => void fireEvent.click(retry));
  expect(hint()).toBeTruthy();
  // No second press is needed: the change in the session alone removes the hint.
  await act(async () => core.session.happened({ type: 'serverHeard' }));
  expect(hint()).toBeNull();
});
