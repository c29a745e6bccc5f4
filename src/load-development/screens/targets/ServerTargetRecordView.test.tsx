/*
 * Checks that the view of a server-only target warns when a later revision lowered the published
 * maximum below the charge on the target. The fixtures supply a plan, a run and a pack, and the
 * snapshot adds the stricter revision.
 */
import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { createDevelopmentTargetPack } from '../../documents/targets/pack';
import { charge, createReadyPlan, createRun } from '../../model/testing/plan-fixture';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../store/tables/snapshots';
import { planRoute } from '../../workbench/route/route';
import { ServerTargetRecordView } from './ServerTargetRecordView';

test('a target that only the server knows is told with the maximum that was lowered since', () => {
  const ready = createReadyPlan();
  const { profile, plan, revision } = ready;
  const run = createRun(ready);
  const pack = createDevelopmentTargetPack({ ...ready, run, density: 4 });
  // The target was made for 41 gr, so a maximum of 40.9 puts it just above the limit.
  const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('40.9') };
  // The plan points to this revision as its current one, while the run and the route stay with the
  // original.
  const lowered = { ...revision, id: 'lowered', revisionNumber: revision.revisionNumber + 1, safetyEnvelope };
  const result = {
    source: 'server' as const,
    snapshot: {
      ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT,
      profiles: [profile],
      plans: [{ ...plan, currentRevisionId: lowered.id }],
      revisions: [revision, lowered],
      runs: [run],
    },
    resolution: {
      status: 'resolved' as const,
      binding: { assignment: pack.assignments[0]!, printInstance: pack.printInstances[0]! },
      route: planRoute(revision),
    },
  };
  render(<ServerTargetRecordView onClose={vi.fn()} result={result} />);
  // All lines share one text element, so the one found by its first line also contains the target
  // line.
  expect(screen.getByText(/^Original revision/).textContent).toContain(
    'Target: 41 gr · ABOVE THE PUBLISHED 40.9 gr',
  );
});
