/*
 * Makes broken variants of a valid revision, each paired with words that say what is wrong, so
 * that a test can run through them and name the case that fails. Each variant damages one thing
 * and keeps the rest.
 */
import type { DevelopmentRevision } from '../../model/records/plan-types';

/** What an archive that somebody changed, or a newer app, can make of a revision. */
export function damagedRevisions(
  revision: DevelopmentRevision,
): [how: string, damaged: DevelopmentRevision][] {
  const { steps } = revision;
  // Typed as plain objects, so that the compiler accepts members that a revision may not have.
  const members: Record<string, object> = {
    'without its steps': { steps: undefined },
    'whose steps are no records': { steps: [null] },
    'without test points': { steps: steps.map((step) => ({ ...step, testPoints: null })) },
    'whose charges have no unit': {
      steps: steps.map((step) => ({
        ...step,
        testPoints: step.testPoints.map((point) => ({
          ...point,
          quantity: { ...point.quantity, unit: undefined },
        })),
      })),
    },
    'without its rule': { steps: steps.map(({ analysisRule, ...step }) => step) },
    'without its recipe': { fixedRecipe: undefined },
    'without its safety limits': { safetyEnvelope: null },
    'that shows another maximum than it compares with': {
      safetyEnvelope: {
        ...revision.safetyEnvelope,
        publishedMaxCharge: {
          ...{ enteredText: '41.5', canonicalDecimal: '99' },
          ...{ unit: 'gr', semantic: 'powder_charge' },
        },
      },
    },
  };
  // The change is spread last and wins over the valid member. The revision passed in stays as it
  // was.
  return Object.entries(members).map(([how, change]) => [how, { ...revision, ...change }]);
}
