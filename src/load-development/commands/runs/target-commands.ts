/*
 * Checks what is sent about printed targets and keeps it in the maps of `cabinet.server`, each
 * record under its id, without altering plans or runs. An assignment is compared with its
 * definition, point and run; prints and scans are checked only for their plan and the form of
 * their ids. Records are kept as sent, apart from the checked id, and one sent again under the
 * same id replaces the earlier one.
 */
import type { Stored } from '../../../shared/stored-values';
import { record, uuid } from '../field-checks';
import { revisionOf } from '../plans/planned-step';
import { findDefinition, findPlan, findRun } from '../replayed-cabinet';
import type { ReadCommand } from '../server-command';

// Printed targets that the server keeps as records of their own. They wait for the plans and runs that they are for.

function nonEmptyList(value: unknown, refusal: string): readonly unknown[] {
  if (Array.isArray(value) && value.length > 0) return value;
  throw new Error(refusal);
}

const createTargetAssignment: ReadCommand = {
  type: 'create_target_assignment',
  replay(payload, cabinet) {
    const { planId, revisionId, testDefinitionVersionId, runId } = payload;
    const revision = revisionOf(cabinet, { planId, revisionId }, 'target assignment');
    const { revision: ownRevision, step } = findDefinition(cabinet, testDefinitionVersionId);
    const pointId = cabinet.localIds.of(uuid(payload.testPointId, 'Canonical target-assignment point ID'));
    // The definition is found by its own id and could belong to another revision, so both lookups
    // must lead to the same revision object. The point must also be one of that definition's step.
    if (ownRevision !== revision || !step.testPoints.some(({ id }) => id === pointId)) {
      throw new Error('Canonical target assignment crossed its frozen test definition.');
    }
    // Null means an assignment without a run. A `runId` that is left out is not null and goes to
    // `findRun`.
    const run = runId === null ? null : findRun(cabinet, runId);
    if (run && (run.revisionId !== revision.id || run.stepId !== step.id)) {
      throw new Error('Canonical target assignment crossed its run.');
    }
    const id = uuid(payload.id, 'Canonical target-assignment ID');
    // The checked id is spread last, so the record and its key agree on it.
    cabinet.server.targetAssignments.set(id, { ...payload, id });
  },
};

const createTargetPack: ReadCommand = {
  type: 'create_target_pack',
  replay(payload, cabinet) {
    const { planId, revisionId, testDefinitionVersionId, targetAssignmentIds } = payload;
    revisionOf(cabinet, { planId, revisionId }, 'target pack');
    findDefinition(cabinet, testDefinitionVersionId);
    // An empty list is refused before anything is stored; the ids in it stay in the payload as
    // they were sent.
    nonEmptyList(targetAssignmentIds, 'Canonical target pack has no assignments.');
    const id = uuid(payload.id, 'Canonical target-pack ID');
    cabinet.server.targetPacks.set(id, { ...payload, id });
  },
};

const printInstanceId = ({ id }: Stored) => uuid(id, 'Canonical target print-instance ID');

const recordTargetPrintInstance: ReadCommand = {
  type: 'record_target_print_instance',
  replay(payload, cabinet) {
    findPlan(cabinet, payload.planId);
    const id = printInstanceId(payload);
    // The result isn't used: the call is here to throw on a malformed id.
    uuid(payload.targetAssignmentId, 'Canonical printed target assignment ID');
    cabinet.server.printInstances.set(id, { ...payload, id });
  },
};

const reconcileTargetPrintInstances: ReadCommand = {
  type: 'reconcile_target_print_instances',
  replay({ planId, instances }, cabinet) {
    findPlan(cabinet, planId);
    const sent = nonEmptyList(instances, 'Canonical target-print reconciliation has no instances.');
    // Every instance is checked before the first is stored, so one bad entry among three leaves
    // the map unchanged.
    const checked = sent.map((each) => {
      const instance = record(each, 'Canonical reconciled target print instance');
      return { ...instance, id: printInstanceId(instance) };
    });
    // An instance replaces the earlier record whole, without merging, and a new one is added.
    // Instances that the list doesn't name stay as they are.
    for (const instance of checked) cabinet.server.printInstances.set(instance.id, instance);
  },
};

const recordTargetScan: ReadCommand = {
  type: 'record_target_scan',
  replay(payload, cabinet) {
    findPlan(cabinet, payload.planId);
    const id = uuid(payload.id, 'Canonical target-scan ID');
    // As with prints, only the form of this id is checked, so a scan can be read before its print.
    uuid(payload.targetPrintInstanceId, 'Canonical scanned target print-instance ID');
    cabinet.server.targetScans.set(id, { ...payload, id });
  },
};

export const TARGET_COMMANDS: readonly ReadCommand[] = [
  createTargetAssignment,
  createTargetPack,
  recordTargetPrintInstance,
  reconcileTargetPrintInstances,
  recordTargetScan,
];
