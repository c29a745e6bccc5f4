import { membersOf } from '../../../shared/stored-values';
import { MANUAL_DEVELOPMENT_ANALYSIS_RULE } from '../../model/plans/analysis-rule';
import {
  DEVELOPMENT_STRATEGIES,
  type DevelopmentAnalysisRule,
  type DevelopmentStepKind,
  FIRING_ORDERS,
  type FiringOrder,
  STEP_KINDS,
} from '../../model/records/plan-types';
import type { DevelopmentVariable } from '../../model/values/quantity';

// Where the server has words of its own for what a step is. What the phone has no word for becomes "custom".

const METHODS: Partial<Record<DevelopmentStepKind, string>> = {
  charge_groups: 'conventional_groups',
  audette_ladder: 'audette',
  magazine_function: 'function',
};

export const methodOf = (kind: DevelopmentStepKind): string => METHODS[kind] ?? kind;

export const stepKindOf = (method: unknown): DevelopmentStepKind =>
  STEP_KINDS.find((kind) => method === kind || method === METHODS[kind]) ?? 'custom';

export const serverOrderOf = (order: FiringOrder): string =>
  order === 'randomized' ? 'randomised_balanced' : order;

export const firingOrderOf = (sent: unknown): FiringOrder =>
  FIRING_ORDERS.find((order) => sent === serverOrderOf(order)) ?? 'custom';

/** A rule whose strategy the phone doesn't know is judged by the owner alone, whatever limits it has. */
export function analysisRuleOf(sent: unknown): DevelopmentAnalysisRule {
  const rule = membersOf(sent);
  const strategy = DEVELOPMENT_STRATEGIES.find((known) => known === rule.strategy);
  return { ...MANUAL_DEVELOPMENT_ANALYSIS_RULE, ...(strategy && { ...rule, strategy }) };
}

/** In this order: "powder charge" is a charge before it is a powder. */
const FACTORS: readonly [words: RegExp, variable: DevelopmentVariable][] = [
  [/powder.*charge|charge.*weight/, 'powder_charge_grains'],
  [/\bcbto\b/, 'cbto_mm'],
  [/\bcoal\b|cartridge.*length/, 'coal_mm'],
  [/\bjump\b/, 'jump_thousandths_in'],
  [/primer/, 'primer'],
  [/powder/, 'powder'],
  [/brass|case/, 'brass'],
  [/temperature|\btemp\b/, 'temperature_c'],
];

/** What a factor measures, by its key and its name. */
export function variableOf(key: string, name: string): DevelopmentVariable {
  // What a phone calls custom stays so, also when its owner named it "Primer seating".
  if (key === 'custom') return 'custom';
  const words = `${key} ${name}`.toLowerCase();
  return FACTORS.find(([pattern]) => pattern.test(words))?.[1] ?? 'custom';
}
