import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { connectedApp } from '../../../account/testing/connected-app';
import { CoreContext } from '../../../core/core-context';
import { ladder, projectile, rifle } from '../../model/testing/plan-fixture';
import { openedBench } from '../../workbench/testing/opened-bench';
import { LoadDevelopmentTab } from '../LoadDevelopmentTab';

test('whoever tries to synchronise without reception reads what to do, until the server is heard', async () => {
  const { core, connection } = await connectedApp();
  const { workbench, planEditors } = await openedBench(core);
  connection.isLost = true;
  core.session.happened({ type: 'serverLost' });
  await workbench.do.openWorkspace(rifle, projectile);
  await workbench.do.createPlan('Find the charge', { steps: [ladder(['41', '41.5'])] });
  render(
    <CoreContext value={core}>
      <LoadDevelopmentTab />
    </CoreContext>,
  );
  await act(() => vi.waitUntil(() => planEditors.getState().editor && !workbench.getState().isResting));
  const hint = () => screen.queryByText('Reconnect this device, then retry reconciliation.');
  expect(hint()).toBeNull();
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'RETRY' })));
  expect(hint()).toBeTruthy();
  await act(async () => core.session.happened({ type: 'serverHeard' }));
  expect(hint()).toBeNull();
});
