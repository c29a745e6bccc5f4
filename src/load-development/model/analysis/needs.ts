import type { DevelopmentPointAnalysis } from '../records/outcome-types';
import type { DevelopmentAnalysisRule } from '../records/plan-types';
import type { DevelopmentPointResult } from '../records/run-types';

/** Something that a rule looks at, at each test point. */
export interface Need {
  one: string;
  many: string;
  /** How many it takes at each point, from all runs together. */
  least(rule: DevelopmentAnalysisRule): number;
  /** Each shot brings one home; without it, each run does. */
  isOfShots?: true;
  had(point: DevelopmentPointAnalysis): number;
  /** The fields of a run in which it is entered. */
  fields?: readonly (keyof DevelopmentPointResult)[];
  /** What paper needs a blank for, beside the group, the average and the spread that it always has. */
  blanks?: readonly string[];
}

const VELOCITIES: Need = {
  one: 'velocity',
  many: 'velocities',
  least: (rule) => rule.minimumVelocitySamplesPerPoint,
  isOfShots: true,
  had: ({ curatedVelocity }) => curatedVelocity.n,
  blanks: ['Each V'],
};

const GROUP_SIZES: Need = {
  one: 'group size',
  many: 'group sizes',
  // Only points that were shot in as many runs are compared.
  least: (rule) => Math.max(rule.minimumGroupSamplesPerPoint, rule.minimumCompatibleRuns),
  had: ({ curatedGroupSizeMm }) => curatedGroupSizeMm.n,
  fields: ['groupSizeMm'],
};

const CENTRES: Need = {
  one: 'group centre (X right / Y high)',
  many: 'group centres (X right / Y high)',
  least: (rule) => rule.minimumGroupSamplesPerPoint,
  had: ({ curatedCentroidXmm, curatedCentroidYmm }) => Math.min(curatedCentroidXmm.n, curatedCentroidYmm.n),
  fields: ['centroidXmm', 'centroidYmm'],
  blanks: ['Centre X right', 'Centre Y high'],
};

const HEIGHTS: Need = {
  one: 'height of the hits (Y high)',
  many: 'heights of the hits (Y high)',
  least: (rule) => rule.minimumImpactSamplesPerPoint,
  had: ({ curatedImpactYmm }) => curatedImpactYmm.n,
  fields: ['centroidYmm'],
  blanks: ['Y high'],
};

const CYCLES: Need = {
  one: 'function cycle',
  many: 'function cycles',
  least: (rule) => rule.minimumFunctionAttemptsPerPoint,
  isOfShots: true,
  had: ({ functionAttemptCount }) => functionAttemptCount,
  blanks: ['Cycles passed'],
};

export const NEEDS = {
  velocities: [VELOCITIES],
  /** One velocity alone has no scatter. */
  scatteredVelocities: [{ ...VELOCITIES, least: (rule) => Math.max(2, VELOCITIES.least(rule)) }],
  groups: [GROUP_SIZES],
  centres: [
    CENTRES,
    {
      ...GROUP_SIZES,
      least: ({ maximumAverageGroupSizeMm }) => (maximumAverageGroupSizeMm === null ? 0 : 1),
    },
  ],
  heights: [HEIGHTS],
  cycles: [CYCLES],
} as const satisfies Record<string, readonly Need[]>;
