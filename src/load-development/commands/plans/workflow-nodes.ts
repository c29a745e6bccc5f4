/*
 * Sends a plan step as a node of the server's workflow, and replays such a node onto a step's
 * name, instructions and order. The same step can be sent in two forms, without and with the id of
 * its test definition, and isLinked says which. Replay takes either form, then puts the revision's
 * steps back in order.
 */
import { numberOrNull } from '../../../shared/stored-values';
import { NAME_LENGTH, NOTES_LENGTH } from '../../model/values/field-rules';
import { optionalText, record, text, uuid, uuidOrNull } from '../field-checks';
import type { ServerCommand } from '../server-command';
import { type PlannedStep, revisionOf, serverIds, stepOf } from './planned-step';

export interface WorkflowNode extends PlannedStep {
  /** A node is told of before its test can be, and once more with it. */
  isLinked: boolean;
}

export const upsertWorkflowNode: ServerCommand<WorkflowNode> = {
  type: 'upsert_workflow_node',
  // Both forms share one node id, so the suffix is what keeps their keys apart.
  key: (source, place) => `${serverIds(source, place).node()}|${source.isLinked ? 'linked' : 'initial'}`,
  occurredAt: ({ revision }) => revision.createdAt,
  payload(source, place) {
    const { revision, step, isLinked } = source;
    const ids = serverIds(source, place);
    // The rank is text, padded so that it sorts like the number: 10 becomes "000010" and comes
    // after "000002", where a bare "10" would come before "2".
    const node = {
      id: ids.node(),
      revisionId: revision.id,
      kind: step.kind === 'confirmation' ? 'confirmation' : 'test',
      rank: String(step.order).padStart(6, '0'),
      title: step.name,
      instructions: step.instructions,
      status: 'planned',
      testDefinitionVersionId: isLinked ? ids.definition() : null,
    };
    return { planId: revision.planId, node };
  },
  mayDiffer: [],

  replay({ planId, node: sent }, cabinet) {
    const node = record(sent, 'Canonical workflow node');
    const revision = revisionOf(cabinet, { planId, revisionId: node.revisionId }, 'workflow node');
    const id = uuid(node.id, 'Canonical workflow node ID');
    const testId = uuidOrNull(node.testDefinitionVersionId, 'Canonical workflow definition ID');
    const name = text(node.title, 'Canonical workflow node title', NAME_LENGTH);
    const instructions = optionalText(node.instructions, 'Canonical workflow instructions', NOTES_LENGTH);
    const step = stepOf(cabinet, revision, id);
    // A node without a definition leaves an id that the step already has.
    if (testId) {
      step.testDefinitionVersionId = cabinet.localIds.meet('definition', revision.id, testId, step.id);
    }
    // A missing rank keeps the step's present order, while null or an empty string is read as 0.
    const rank = node.rank === undefined ? null : numberOrNull(node.rank || 0);
    step.name = name;
    step.instructions = instructions;
    step.order = rank ?? step.order;
    revision.steps.sort((a, b) => a.order - b.order);
  },
};
