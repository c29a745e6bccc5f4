import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { connectedApp } from '../../../account/testing/connected-app';
import { CoreContext } from '../../../core/core-context';
import { LOAD_DEVELOPMENT_SAFETY_NOTICE } from '../../model/plans/safety-notice';
import { ladder, projectile, rifle } from '../../model/testing/plan-fixture';
import { openedBench } from '../../workbench/testing/opened-bench';
import { LoadDevelopmentTab } from '../LoadDevelopmentTab';

test('a new plan asks about a slip, names all that it lacks, and shows what is to be accepted', async () => {
  const { core } = await connectedApp();
  const { workbench, planEditors } = await openedBench(core);
  await workbench.do.openWorkspace(rifle, projectile);
  await workbench.do.createPlan('Find the charge', { steps: [ladder(['41', '41.5'])] });
  render(
    <CoreContext value={core}>
      <LoadDevelopmentTab />
    </CoreContext>,
  );
  await act(() => vi.waitUntil(() => planEditors.getState().editor && !workbench.getState().isResting));
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));

  await press('Show FIXED RECIPE FOR THIS REVISION');
  fireEvent.change(screen.getByLabelText('COAL (mm)'), { target: { value: '7.1' } });
  await press('SAVE PLAN & CONTINUE');
  await press('Change COAL (mm) to 71');
  await press('SAVE PLAN & CONTINUE');
  await screen.findByText('PLAN SAVED · IMMUTABLE RECEIPT');
  expect(workbench.place().revision).toMatchObject({ revisionNumber: 2, fixedRecipe: { coalMm: 71 } });

  for (const lacking of [
    /^Add the current published/,
    /^Accept responsibility notice/,
    /^Every executable/,
  ]) {
    expect(screen.getAllByText(lacking)).not.toEqual([]);
  }
  screen.getByText(LOAD_DEVELOPMENT_SAFETY_NOTICE);
  screen.getByRole('button', { name: 'ACCEPT CURRENT USER RESPONSIBILITY NOTICE' });
});
