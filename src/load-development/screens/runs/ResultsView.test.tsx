import { act, render, screen, within } from '@testing-library/react';
import { test } from 'vitest';
import { connectedApp } from '../../../account/testing/connected-app';
import { CoreContext } from '../../../core/core-context';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { createRun, projectile, rifle } from '../../model/testing/plan-fixture';
import { createReadyBundle } from '../../store/testing/ready-plan';
import { runRoute } from '../../workbench/route/route';
import { openedBench } from '../../workbench/testing/opened-bench';
import { LoadDevelopmentTab } from '../LoadDevelopmentTab';

test('the point that is typed into says of which run it is', async () => {
  const { core, connection } = await connectedApp();
  const { workbench, stages } = await openedBench(core);
  connection.isLost = true;
  await workbench.do.openWorkspace(rifle, projectile);
  const [profile] = workbench.getState().snapshot.profiles;
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: profile! });
  const bundle = createReadyBundle(profile!, acknowledgement);
  const first = createRun({ ...bundle, acknowledgement });
  const second = createRun({ ...bundle, acknowledgement }, { existingRuns: [first] });
  const repository = workbench.repository();
  await repository.saveSafetyAcknowledgement(acknowledgement);
  await repository.savePlanBundle(bundle);
  for (const run of [first, second]) await repository.saveRun(run);
  await workbench.refresh();
  render(
    <CoreContext value={core}>
      <LoadDevelopmentTab />
    </CoreContext>,
  );
  for (const run of [first, second]) {
    act(() => {
      workbench.goTo(runRoute(run));
      stages.showSection('results');
    });
    within(screen.getByRole('button', { name: /^Hide POINT 1 / })).getByText(run.label);
  }
});
