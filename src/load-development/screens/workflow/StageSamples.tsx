/*
 * Puts parts of the workflow on one page, filled with records from a fixture: the help of each
 * stage, the seven-stage progress, a target known to the server and an error. `samples` derives
 * both the projection and the server's record from one run, so the two agree. The progress card's
 * button does no work; it shows the kind of its target in a toast.
 */
import { useState } from 'react';
import { toast } from '../../../platform/toast';
import { FormPage } from '../../../ui/form/FormPage';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdErrorDisclosure } from '../../../ui/strong/LdErrorDisclosure';
import { createDevelopmentTargetPack } from '../../documents/targets/pack';
import { scopeOfRun } from '../../model/records/run-scope';
import { createReadyPlan, createRun } from '../../model/testing/plan-fixture';
import { EMPTY_LOAD_DEVELOPMENT_SNAPSHOT } from '../../store/tables/snapshots';
import type { ServerTargetRecord } from '../../workbench/desks/targets/linked-target-lookup';
import { planRoute } from '../../workbench/route/route';
import { projectLoadDevelopmentWorkflow } from '../../workflow/seven-stage-projection';
import { MOBILE_WORKFLOW_STAGE_IDS } from '../../workflow/stages';
import { ServerTargetRecordView } from '../targets/ServerTargetRecordView';
import { LdWorkflowStepHelp } from './LdWorkflowStepHelp';
import { LoadDevelopmentWorkflowProgress } from './LoadDevelopmentWorkflowProgress';

/** A plan whose first run is loaded, and whose targets were printed. */
function samples() {
  const ready = createReadyPlan();
  // The changes follow the spread so that they win over the fixture's own status. `as const` keeps
  // `loaded` a literal, where a plain string would be too wide for a status type.
  const run = { ...createRun(ready), status: 'loaded', notes: 'Second box of brass.' } as const;
  const { profile, plan, revision } = ready;
  const pack = createDevelopmentTargetPack({ ...ready, run, density: 4 });
  // The `!` rests on the pack having at least one assignment and one print instance; an empty list
  // would pass the compiler and leave undefined in the binding.
  const binding = { assignment: pack.assignments[0]!, printInstance: pack.printInstances[0]! };
  // Has the run but not its profile, plan and revision: the projection gets those through `ready`,
  // and the server's record adds them for itself.
  const snapshot = { ...EMPTY_LOAD_DEVELOPMENT_SNAPSHOT, runs: [run] };
  const record: ServerTargetRecord = {
    source: 'server',
    snapshot: { ...snapshot, profiles: [profile], plans: [plan], revisions: [revision] },
    resolution: { status: 'resolved', binding, route: planRoute(revision) },
  };
  // Has only the run's scope and the three fields given here, hence the cast through `unknown`
  // below. A reader of any other artifact field would find nothing.
  const printed = { ...scopeOfRun(run), kind: 'target_pdf', uri: 'file:///targets.pdf', metadata: {} };
  // `artifacts` must come after the spread of the snapshot, whose own list would otherwise replace
  // the printed one.
  const projection = projectLoadDevelopmentWorkflow({
    ...ready,
    ...snapshot,
    batches: [],
    artifacts: [printed as unknown as (typeof snapshot.artifacts)[number]],
  });
  return { record, projection };
}

/** What the workbench says of its stages, of a target that only the server knows, and of a failure at its start. */
export function StageSamples() {
  // The function is passed without being called, so React runs it for the first state only, and
  // the same records stay while the target is opened and closed.
  const [{ record, projection }] = useState(samples);
  const [isRecordOpen, setRecordOpen] = useState(false);
  return (
    <FormPage>
      {MOBILE_WORKFLOW_STAGE_IDS.map((stage) => (
        <LdWorkflowStepHelp key={stage} stage={stage} />
      ))}
      <LoadDevelopmentWorkflowProgress
        onAction={() => toast.show(projection.actionTarget.kind)}
        projection={projection}
      />
      <LdButton label="Target on the server" onPress={() => setRecordOpen(true)} />
      {isRecordOpen && <ServerTargetRecordView onClose={() => setRecordOpen(false)} result={record} />}
      <LdErrorDisclosure
        detail="database disk image is malformed"
        title="Could not open the local workspace"
      />
    </FormPage>
  );
}
