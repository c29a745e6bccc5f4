import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { touchingCbtoMm } from '../../records/rounds/round-lengths';
import { roundTo } from '../../shared/numbers';
import { type Plans, revisionsOf } from './plan-words';

/** What plans say is published, each with where the rifling begins for its bullet: whoever seats one elsewhere is told when it reaches that. */
export const withLands = (
  published: readonly PublishedCharge[],
  { plans, revisions }: Pick<Plans, 'plans' | 'revisions'>,
): readonly PublishedCharge[] =>
  published.map((said) => {
    const plan = plans.find(({ id }) => id === said.planId);
    const [current] = plan ? revisionsOf(revisions)(plan) : [];
    const mm = current ? roundTo(touchingCbtoMm(current.fixedRecipe), 3) : 0;
    return mm > 0 ? { ...said, touchingCbtoMm: mm } : said;
  });
