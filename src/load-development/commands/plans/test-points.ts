/*
 * Sends a step's points to the server and restores them from the commands in its history. Each
 * point goes out with one factor value, under the id that the step's definition gave its factor.
 * On the way back a point is checked against its replayed definition, which also supplies the
 * variable, the default shot count and the counts per point. Creating and replacing share one
 * replay, because both carry the full list and the step's points are set from it, not added to.
 */
import { membersOf, type Stored } from '../../../shared/stored-values';
import { normalizedStep } from '../../model/plans/steps';
import type { DevelopmentTestPoint } from '../../model/records/plan-types';
import { NAME_LENGTH } from '../../model/values/field-rules';
import { createCanonicalDevelopmentQuantity, developmentQuantityLabel } from '../../model/values/quantity';
import { optionalText, positiveInteger, record, text, uuid } from '../field-checks';
import { factorValue, localQuantity } from '../quantities';
import { findDefinition, findPlan, type ReplayedCabinet, type ReplayedDefinition } from '../replayed-cabinet';
import type { ReadCommand, Replay, ServerCommand } from '../server-command';
import { type PlannedStep, serverIds } from './planned-step';

const FACTOR = 'Canonical test-point factor';

/** What the app itself writes on new points. */
const PLACEHOLDER = /^Point \d+$/;

type Planned = Pick<DevelopmentTestPoint, 'value' | 'quantity' | 'unit'>;

/**
 * An empty string becomes null, which is how a point without a value is kept.
 */
const worded = (value: string): Planned => ({ value: value || null, quantity: null, unit: null });

function fromText(value: string, { step, isMeasured }: ReplayedDefinition): Planned {
  if (!isMeasured) return worded(value);
  // Measured in a unit that the server has no word for. Which one it was, nobody knows any more.
  const { variable } = step;
  // Sending turns "2,90" in g into the bare text "2,90", as g is not among the server's units.
  // Here it gets its quantity back with an empty unit, and the text stays as the value.
  return {
    ...worded(value),
    quantity: createCanonicalDevelopmentQuantity({ enteredText: value, unit: '', variable }),
  };
}

/**
 * A quantity keeps the text as it was entered, so "41,50" doesn't turn into "41.5". A category is
 * known by its label, not its value, and a boolean must be a real one: the string "true" is
 * refused.
 */
function plannedValue(factor: Stored, definition: ReplayedDefinition): Planned {
  const { kind, value, label } = factor;
  if (kind === 'quantity') {
    const quantity = localQuantity(factor, definition.step.variable, FACTOR);
    return { value: quantity.enteredText, quantity, unit: quantity.unit };
  }
  if (kind === 'text') return fromText(optionalText(value, `${FACTOR} text`), definition);
  if (kind === 'category') return worded(text(label, `${FACTOR} category`));
  if (kind === 'boolean' && typeof value === 'boolean') return worded(String(value));
  throw new Error(`${FACTOR} has an unsupported canonical factor value.`);
}

function restoredPoint(
  sent: unknown,
  place: number,
  definition: ReplayedDefinition,
  { localIds }: ReplayedCabinet,
): DevelopmentTestPoint {
  const { step, revision, protocol, defaultSampleCount } = definition;
  const point = record(sent, `Canonical test point ${place}`);
  const id = uuid(point.id, 'Canonical test-point ID');
  const testId = uuid(point.testDefinitionVersionId, 'Canonical point definition ID');
  // The step holds the id that localIds gave for its definition, so the sent id has to go through
  // the same mapping before the two can be compared.
  if (localIds.of(testId) !== step.testDefinitionVersionId) {
    throw new Error('Canonical test point crossed its definition version.');
  }
  const values = record(point.factorValues, 'Canonical test-point factors');
  const factorIds = Object.keys(values);
  // Keys of an object don't pass through uuid() as other ids do, hence the lower case here. If no
  // key is the step's own factor, the first one sent is used.
  const own = factorIds.find((each) => localIds.of(each.toLowerCase()) === step.factorDefinitionId);
  const factorId = own ?? factorIds[0];
  if (factorId === undefined) throw new Error('Canonical test point has no factor values.');
  const factor = record(values[factorId], FACTOR);
  const purpose = optionalText(point.purposeLabel, 'Canonical test-point purpose', NAME_LENGTH).trim();
  // A phone sends the label of a point that has no value yet.
  const isUnset = factor.value === purpose && PLACEHOLDER.test(purpose);
  // A point labelled "Point 2" without a value is sent with "Point 2" both as its text and as its
  // purpose. Taken literally it would come back with the value "Point 2"; this restores it as
  // null.
  const planned = isUnset ? worded('') : plannedValue(factor, definition);
  const label = purpose || developmentQuantityLabel(planned.quantity, planned.value) || `Point ${place}`;
  const order = positiveInteger(point.order, 'Canonical test-point order', true);
  // Looked up by the server's id, before localIds is asked for the phone's, since definitionOf
  // wrote the counts under that id.
  const count = membersOf(protocol.intendedCountsByPoint)[id] ?? defaultSampleCount;
  // Several factors at once have no place of their own on the phone, and stay as they were sent.
  const all = factorIds.length > 1 ? JSON.stringify(values) : '';
  // With two or more factors the whole set is kept as JSON, in the value and again in the notes,
  // and quantity and unit are null. With one factor the notes are empty.
  return {
    ...(all ? worded(all) : planned),
    id: localIds.meet('point', revision.id, id, step.id),
    order,
    label: label.slice(0, NAME_LENGTH),
    shotsPlanned: positiveInteger(count, 'Canonical intended point count'),
    notes: all && `Canonical factor values: ${all}`,
  };
}

const replay: Replay = ({ planId, testDefinitionVersionId, points }, cabinet) => {
  findPlan(cabinet, planId);
  const definition = findDefinition(cabinet, testDefinitionVersionId);
  // There may be none: a step's last point can be removed.
  if (!Array.isArray(points)) throw new Error('Canonical test points are missing.');
  const testPoints = points.map((point, i) => restoredPoint(point, i + 1, definition, cabinet));
  const { step } = definition;
  // The normalized copy is written back onto the same step object, because the revision and the
  // cabinet's definition both refer to it. An empty list leaves the step without points.
  Object.assign(step, normalizedStep({ ...step, testPoints }));
};

export const createTestPoints: ServerCommand<PlannedStep> = {
  type: 'create_test_points',
  // The same string as the key of the step's definition command: all points of a step travel in
  // one command, so no point id is part of it.
  key: (source, place) => serverIds(source, place).definition(),
  occurredAt: ({ revision }) => revision.createdAt,
  payload(source, place) {
    const { revision, step } = source;
    const ids = serverIds(source, place);
    const testDefinitionVersionId = ids.definition();
    // ids.factor() must be the id that the definition gave its factor, or replay wouldn't
    // recognize the value as the step's own.
    const points = step.testPoints.map((point) => ({
      id: ids.point(point.id),
      testDefinitionVersionId,
      order: point.order,
      factorValues: { [ids.factor()]: factorValue(point) },
      role: 'test',
      purposeLabel: point.label || null,
    }));
    return { planId: revision.planId, testDefinitionVersionId, points };
  },
  mayDiffer: [],
  replay,
};

/**
 * Only read from history, never built here, so it has a replay but no payload or key.
 */
const replaceTestPoints: ReadCommand = { type: 'replace_test_points', replay };

export const POINT_COMMANDS = [createTestPoints, replaceTestPoints];
