/*
 * Brings a test to the load development tab with a one-step plan just created, online or offline,
 * and returns the handles for driving it.
 */
import { act } from '@testing-library/react';
import { vi } from 'vitest';
import { connectedApp } from '../../../account/testing/connected-app';
import { renderIn } from '../../../testing/render-in';
import { ladder, projectile, rifle } from '../../model/testing/plan-fixture';
import { openedBench } from '../../workbench/testing/opened-bench';
import { LoadDevelopmentTab } from '../LoadDevelopmentTab';

/** The tab with a new plan, which waits for its first touch. */
export async function openedPlan({ isOffline = false, step = ladder(['41', '41.5']) } = {}) {
  const { core, connection, answer, shown } = await connectedApp();
  const { workbench, planEditors } = await openedBench(core);
  // The loss comes before the plan is created, so an offline test has its plan made without a
  // server.
  if (isOffline) {
    connection.isLost = true;
    core.session.happened({ type: 'serverLost' });
  }
  // The workspace has to be open first, as createPlan isn't told which one it belongs to.
  await workbench.do.openWorkspace(rifle, projectile);
  await workbench.do.createPlan('Find the charge', { steps: [step] });
  renderIn(core, <LoadDevelopmentTab />);
  // Rendering alone isn't enough: the tab counts as opened once an editor exists and the workbench
  // no longer rests.
  await act(() => vi.waitUntil(() => planEditors.getState().editor && !workbench.getState().isResting));
  return { core, connection, workbench, answer, shown };
}
