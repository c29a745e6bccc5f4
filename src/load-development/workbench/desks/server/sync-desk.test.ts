import { expect, test } from 'vitest';
import { ownerPhone } from '../../../restore/testing/owner-phone';
import { openWorkspace, writePlan } from '../../../restore/testing/used-phone';

test('a question about a plan comes with the other phone’s revision of it', async () => {
  const first = await ownerPhone();
  await openWorkspace(first);
  await writePlan(first);
  await first.synchronise();
  const { route } = first.workbench.getState();
  const second = await ownerPhone(first);
  await second.synchronise();
  second.workbench.goTo(route);

  await first.workbench.do.commitRevision({ title: 'Coarser' }, 'Fewer rounds');
  await first.synchronise();
  await second.workbench.do.commitRevision({ title: 'Finer' }, 'Smaller steps');
  await expect(second.synchronise()).rejects.toThrow('Choose the phone or server copy');
  const reasons = second.workbench.getState().snapshot.revisions.map(({ changeReason }) => changeReason);
  expect(reasons).toEqual(expect.arrayContaining(['Smaller steps', 'Fewer rounds']));
});
