/*
 * Carries a step's test definition both ways: out as the payload of a command, and back in by
 * replaying such a command onto a step in the cabinet. Outgoing ids come from serverIds. Incoming
 * ids are met through the cabinet's localIds, and the step stores what that returns. Replay reads
 * every sent field before it asks for the step, then leaves an entry in cabinet.definitions that
 * ties protocol, sample count and measured flag to that same step. Replayed test points are read
 * against such an entry, so the definition has to come first.
 */
import { textOf } from '../../../shared/stored-values';
import { spaced } from '../../../shared/words';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { NAME_LENGTH, NOTES_LENGTH } from '../../model/values/field-rules';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { optionalText, positiveInteger, record, text, uuid } from '../field-checks';
import type { RevisionPart } from '../revision-identities';
import type { CommandPlace, ServerCommand } from '../server-command';
import { firstTime } from '../times';
import { type PlannedStep, revisionOf, serverIds, stepOf } from './planned-step';
import { recipeFromProtocol } from './recipes';
import { analysisRuleOf, firingOrderOf, methodOf, serverOrderOf, stepKindOf, variableOf } from './vocabulary';

const MALFORMED = 'Canonical test definition factors or evidence requirements are malformed.';

function definitionOf(source: PlannedStep, place: CommandPlace) {
  const { revision, step } = source;
  const ids = serverIds(source, place);
  // Shot counts are keyed by the server's point id, not the phone's, because replayed points look
  // up their count here by the id they were sent with.
  const protocol = {
    optional: step.optional,
    fixedRecipe: revision.fixedRecipe,
    intendedCountsByPoint: Object.fromEntries(
      step.testPoints.map(({ id, shotsPlanned }) => [ids.point(id), shotsPlanned]),
    ),
  };
  // One point with a quantity is enough to call the whole factor a quantity, even when other
  // points hold plain text. On the way back this becomes isMeasured, which decides how text values
  // of the points are read.
  const factor = {
    id: ids.factor(),
    key: step.variable,
    label: step.customVariable || spaced(step.variable),
    role: 'changed',
    valueKind: step.testPoints.some(({ quantity }) => quantity) ? 'quantity' : 'text',
    componentRole: null,
  };
  // Whatever stands in this object enters contentHash, ids and protocol included, so adding or
  // renaming a member changes the hash of definitions that are otherwise the same. The default
  // sample count is that of the first point and at least 1: a step without points sends 1.
  const content = {
    id: ids.definition(),
    revisionId: revision.id,
    workflowNodeId: ids.node(),
    version: 1,
    method: methodOf(step.kind),
    question: `Evaluate ${step.name} using the user's configured rule.`,
    factors: [factor],
    protocol,
    evidenceRequirements: [
      ...(step.targetExpected ? ['impact_summary'] : []),
      ...(step.chronographExpected ? ['velocity_shots'] : []),
      ...(step.kind === 'magazine_function' ? ['function'] : []),
      'notes',
    ],
    analysisRule: step.analysisRule,
    defaultSampleCount: Math.max(1, step.testPoints[0]?.shotsPlanned ?? 1),
    firingOrder: serverOrderOf(step.firingOrder),
    targetSettings: {},
  };
  // Both fingerprints and the creation time stay outside the hashed content; a hash can't cover
  // itself.
  return {
    ...content,
    protocolFingerprint: developmentFingerprint(protocol),
    contentHash: developmentFingerprint(content),
    createdAt: firstTime(revision.createdAt),
  };
}

/** What the test changes. The phone has no variable for more than one factor at a time. */
function changedFactor(sent: unknown) {
  // An empty list passes. It gives no factor id, isMeasured false, and the variable "custom" named
  // "Canonical factor".
  if (!Array.isArray(sent)) throw new Error(MALFORMED);
  const factors = sent.map((factor, i) => record(factor, `Canonical factor ${i + 1}`));
  const changed = factors.filter(({ role }) => role === 'changed');
  // Without a factor marked as changed, the first one still lends its id, label and value kind,
  // though the variable is then "custom".
  const factor = changed[0] ?? factors[0];
  const label = textOf(factor?.label).trim().slice(0, NAME_LENGTH);
  // Only a single changed factor is matched to a known variable: the key "powder_charge_grains"
  // gives that same variable back. With two changed factors the step becomes "custom" with the
  // name "Canonical factor matrix", while factorId and isMeasured still come from the first of
  // them.
  const variable = changed.length === 1 ? variableOf(textOf(factor?.key), label) : 'custom';
  const custom = changed.length > 1 ? 'Canonical factor matrix' : label || 'Canonical factor';
  return {
    factorId: factor && uuid(factor.id, 'Canonical factor-definition ID'),
    isMeasured: factor?.valueKind === 'quantity',
    named: { variable, customVariable: variable === 'custom' ? custom : null },
  };
}

function expectations(sent: unknown) {
  if (!Array.isArray(sent)) throw new Error(MALFORMED);
  // Either the single measurements or their summary will do. "function" and "notes" set no flag
  // here; the kind of step is read from the method instead.
  return {
    chronographExpected: sent.includes('velocity_shots') || sent.includes('velocity_summary'),
    targetExpected: sent.includes('impact_summary') || sent.includes('impact_coordinates'),
  };
}

export const createTestDefinitionVersion: ServerCommand<PlannedStep> = {
  type: 'create_test_definition_version',
  key: (source, place) => serverIds(source, place).definition(),
  occurredAt: ({ revision }) => revision.createdAt,
  payload: (source, place) => ({
    planId: source.revision.planId,
    definition: definitionOf(source, place),
  }),
  mayDiffer: [],

  replay({ planId, definition: sent }, cabinet) {
    const definition = record(sent, 'Canonical test definition');
    const revision = revisionOf(cabinet, { planId, revisionId: definition.revisionId }, 'test definition');
    const id = uuid(definition.id, 'Canonical test-definition ID');
    const nodeId = uuid(definition.workflowNodeId, 'Canonical workflow-node ID');
    const { factorId, isMeasured, named } = changedFactor(definition.factors);
    const protocol = record(definition.protocol, 'Canonical test protocol');
    const instructions = optionalText(protocol.instructions, 'Canonical test instructions', NOTES_LENGTH);
    const fixedRecipe = recipeFromProtocol(protocol);
    const members: Partial<DevelopmentStep> = {
      ...named,
      ...expectations(definition.evidenceRequirements),
      kind: stepKindOf(definition.method),
      firingOrder: firingOrderOf(definition.firingOrder),
      optional: protocol.optional === true,
      analysisRule: analysisRuleOf(definition.analysisRule),
    };
    // What the points need later and the step itself has no member for. The protocol's fingerprint
    // stands in only when contentHash is null or absent.
    const test = {
      protocol,
      isMeasured,
      defaultSampleCount: positiveInteger(definition.defaultSampleCount, 'Canonical default sample count'),
      fingerprint: text(
        definition.contentHash ?? definition.protocolFingerprint,
        'Canonical test-definition fingerprint',
        128,
      ),
    };

    // A malformed field has thrown by now, before this step is changed. Assigning onto the object
    // that stepOf returns keeps it the one that others hold.
    const step = Object.assign(stepOf(cabinet, revision, nodeId), members);
    const meet = (part: RevisionPart, sentId: string) =>
      cabinet.localIds.meet(part, revision.id, sentId, step.id);
    step.testDefinitionVersionId = meet('definition', id);
    // Absent only when no factors were sent; the step then keeps the factor id it had.
    if (factorId) step.factorDefinitionId = meet('factor', factorId);
    // Empty instructions don't wipe those that the step already got from its workflow node.
    if (instructions) step.instructions = instructions;
    // The recipe belongs to the revision, not to the step, so each definition replayed for a
    // revision sets it anew and the last one stays.
    revision.fixedRecipe = fixedRecipe;
    // Filed under the id as sent, not the one that localIds gave. The entry holds the revision and
    // step themselves, so changes made through it show in the plan.
    cabinet.definitions.set(id, { ...test, revision, step });
  },
};
