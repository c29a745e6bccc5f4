import { isSameContent } from '../../shared/same-content';
import { nowIso } from '../../shared/times';
import type { FunctionObservation, FunctionOutcome } from '../model/records/run-types';
import { createDevelopmentId } from '../model/values/ids';

/** What the action of a rifle does with a round, in this order. */
const OPERATIONS = ['feed', 'chamber', 'boltClosure', 'extraction', 'ejection'] as const;

type Operation = (typeof OPERATIONS)[number];

/** A cycle that is being written down; its texts are as they were typed. */
export type CycleDraft = Readonly<Record<Operation, FunctionOutcome>> & {
  readonly mode: FunctionObservation['mode'];
  readonly magazineId: string;
  readonly failureCode: string;
  readonly notes: string;
};

export const BLANK_CYCLE: CycleDraft = {
  mode: 'magazine',
  magazineId: '',
  feed: 'not_observed',
  chamber: 'not_observed',
  boltClosure: 'not_observed',
  extraction: 'not_observed',
  ejection: 'not_observed',
  failureCode: '',
  notes: '',
};

/** A round that all went well with, in the magazine of the last one unless another is written down already. */
export function passedCycle(begun: CycleDraft, last: FunctionObservation | undefined): CycleDraft {
  const { mode, magazineId } = last && !isCycleBegun(begun) ? last : begun;
  const passed = Object.fromEntries(OPERATIONS.map((operation) => [operation, 'pass' as const]));
  return { ...begun, ...passed, mode, magazineId: magazineId ?? '' };
}

const valuesOf = (cycle: CycleDraft) => ({
  ...cycle,
  magazineId: cycle.magazineId.trim() || null,
  failureCode: cycle.failureCode.trim() || null,
});

/** Whether something would be missed if the draft were gone. */
export const isCycleBegun = (cycle: CycleDraft): boolean =>
  !isSameContent(valuesOf(cycle), valuesOf(BLANK_CYCLE));

export const isCycleObserved = (cycle: CycleDraft): boolean =>
  OPERATIONS.some((operation) => cycle[operation] !== 'not_observed');

/** To be made only of a cycle in which something was observed. */
export function functionObservation(cycle: CycleDraft): FunctionObservation {
  const outcomes = OPERATIONS.map((operation) => cycle[operation]);
  return {
    ...valuesOf(cycle),
    id: createDevelopmentId('function_observation'),
    capturedAt: nowIso(),
    passed: !outcomes.includes('fail') && outcomes.includes('pass'),
  };
}
