import {
  CONFIRMING_KINDS,
  type DevelopmentStep,
  type DevelopmentStepKind,
  type DevelopmentStrategy,
} from '../records/plan-types';
import { groupCriterionCandidate, reliableFunction, smallestGroup } from './criteria';
import { NEEDS, type Need } from './needs';
import type { Strategy } from './strategy';
import type { CANDIDATE_TEXTS } from './texts';
import { velocitySlope } from './velocity-slope';
import { centroidWindow, seatingWindow, velocityWindow, verticalWindow } from './windows';

export interface CandidateModule {
  find: Strategy;
  kind: keyof typeof CANDIDATE_TEXTS;
  /** The steps that it understands. */
  steps: readonly DevelopmentStepKind[];
  needs: readonly Need[];
  /** What the one that it names is, beside the others: chance makes one of them so always. */
  best?: 'flattest' | 'smallest';
  /** Several settings are held against each other, whichever of them meet the limits. */
  isComparison?: boolean;
  /** Of the score; 4 unless it is a share or a slope. */
  decimals?: number;
}

const MODULES: Record<Exclude<DevelopmentStrategy, 'manual_only'>, CandidateModule> = {
  velocity_adjacent_window: {
    find: velocityWindow,
    kind: 'velocity_window',
    steps: ['velocity_ladder'],
    needs: NEEDS.scatteredVelocities,
    best: 'flattest',
  },
  seating_adjacent_window: {
    find: seatingWindow,
    kind: 'seating_window',
    steps: ['seating_depth'],
    needs: NEEDS.groups,
    best: 'smallest',
  },
  group_precision_threshold: {
    find: smallestGroup,
    kind: 'group_precision',
    steps: ['charge_groups'],
    needs: NEEDS.groups,
    best: 'smallest',
  },
  ocw_centroid_window: {
    find: centroidWindow,
    kind: 'ocw_window',
    steps: ['ocw'],
    needs: NEEDS.centres,
    best: 'flattest',
  },
  audette_vertical_window: {
    find: verticalWindow,
    kind: 'audette_window',
    steps: ['audette_ladder'],
    needs: NEEDS.heights,
    best: 'flattest',
  },
  function_pass_threshold: {
    find: reliableFunction,
    kind: 'function_pass',
    steps: ['magazine_function'],
    needs: NEEDS.cycles,
    decimals: 6,
  },
  categorical_comparison: {
    find: groupCriterionCandidate(),
    kind: 'categorical_comparison',
    steps: ['component_comparison'],
    needs: NEEDS.groups,
    isComparison: true,
  },
  temperature_trend: {
    find: velocitySlope,
    kind: 'temperature_trend',
    steps: ['temperature'],
    needs: NEEDS.velocities,
    decimals: 6,
  },
  confirmation_repeatability: {
    find: groupCriterionCandidate({ requireRepeatability: true }),
    kind: 'confirmation_result',
    steps: CONFIRMING_KINDS,
    needs: NEEDS.groups,
  },
  matrix_cell_threshold: {
    find: groupCriterionCandidate(),
    kind: 'matrix_cell',
    steps: ['matrix'],
    needs: NEEDS.groups,
    isComparison: true,
  },
};

/** How the step's rule finds a candidate; null where it can't judge such a step. Another release may know other rules. */
export function moduleOf({ kind, analysisRule: { strategy } }: DevelopmentStep): CandidateModule | null {
  if (strategy === 'manual_only' || !Object.hasOwn(MODULES, strategy)) return null;
  return MODULES[strategy].steps.includes(kind) ? MODULES[strategy] : null;
}
