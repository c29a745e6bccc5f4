import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { LOAD_DEVELOPMENT_SAFETY_NOTICE } from '../../model/plans/safety-notice';
import { openedPlan } from '../testing/opened-plan';

test('a new plan asks about a slip, names all that it lacks, and shows what is to be accepted', async () => {
  const { workbench } = await openedPlan();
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
