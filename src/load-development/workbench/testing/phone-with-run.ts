import type { Dialogs } from '../../../platform/dialogs';
import { memorySecureStore } from '../../../testing/test-platform';
import { createRun } from '../../model/testing/plan-fixture';
import { ACCOUNT } from '../../store/testing/account';
import { openPlannedStore } from '../../store/testing/open-store';
import { runRoute } from '../route/route';
import { createWorkbench } from '../workbench';

/** An owner's phone with one run: each `start` is the app's next life, with that run open. */
export async function phoneWithRun() {
  const { database, repository, ...plan } = await openPlannedStore();
  const run = createRun(plan);
  await repository.saveRun(run);
  const secureStore = memorySecureStore();
  return {
    run,
    async start(dialogs?: Pick<Dialogs, 'show'>) {
      const workbench = createWorkbench({ ownerUserId: ACCOUNT, database, secureStore, dialogs });
      await workbench.open();
      workbench.goTo(runRoute(run));
      return workbench;
    },
  };
}
