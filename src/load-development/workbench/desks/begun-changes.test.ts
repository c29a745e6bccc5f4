import { expect, onTestFinished, test, vi } from 'vitest';
import { createNavigation } from '../../../core/navigation';
import { createWarnedRounds } from '../../../records/charges/warned-rounds';
import { memoryDocuments } from '../../../records/testing/memory-documents';
import { enterQuantity, PUBLISHED_LIMITS } from '../../plan-editor/inputs';
import { publishedChargesIn } from '../../workflow/published-by-plans';
import { assertPlanStillPublished, limitsNotice } from '../../workflow/still-published';
import { requirePlace } from '../place';
import { planRoute, runRoute } from '../route/route';
import { phoneWithRun } from '../testing/phone-with-run';
import { followBegunChanges } from './begun-changes';
import { createPlanEditors } from './plan-editors';

test('a lower maximum counts before its plan is saved, once nobody types there any more', async () => {
  const phone = await phoneWithRun();
  const workbench = await phone.start();
  const navigation = createNavigation({ nowMs: Date.now, toast: () => {}, closeApp: () => {} });
  navigation.goTo({ tab: 'development' });
  const planEditors = createPlanEditors({
    workbench,
    dialogs: { show: () => {} },
    documents: memoryDocuments(),
    warned: createWarnedRounds().getState,
  });
  onTestFinished(workbench.subscribe(planEditors.follow));
  onTestFinished(followBegunChanges({ workbench, planEditors, navigation }));
  const most = () =>
    Math.min(...publishedChargesIn(workbench.getState().snapshot).map((each) => each.mostGrains));
  const maximum = PUBLISHED_LIMITS.find(({ quantity }) => quantity === 'publishedMaxCharge')!;

  workbench.goTo(planRoute(workbench.place().revision!));
  const editor = await vi.waitUntil(() => planEditors.getState().editor);
  for (const typed of ['4', '41', '41.2']) editor.edit(enterQuantity(maximum, typed));
  await editor.flush();
  expect(most()).toBe(42.5);

  workbench.goTo(runRoute(phone.run));
  await vi.waitUntil(() => most() === 41.2);
  const notice = limitsNotice(() => assertPlanStillPublished(requirePlace('plan', workbench.place())));
  expect(notice).toContain('with your unsaved changes” gives 41.2 gr as the most');

  await planEditors.leaveFor(planRoute(workbench.place().revision!));
  await vi.waitUntil(() => most() === 42.5);
  editor.discard();
  navigation.goTo({ tab: 'solution' });
  await editor.flush();
  expect(most()).toBe(42.5);
});
