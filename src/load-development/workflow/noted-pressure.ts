import type { PublishedCharge } from '../../records/charges/published-charges';
import { rememberedFor } from '../../shared/remembered';
import { isSound } from '../kinds/record-members';
import { notedPressure } from '../model/evidence/remarks';
import { named } from '../model/plans/plan-powders';
import { isOnePowder } from '../model/plans/powder';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { Plans } from './plan-words';

/** Where an owner may have noted how a plan's rounds behaved. */
export const NOTES_OF_ROUNDS = ['runs', 'developmentBatches', 'dispositions', 'evidence'] as const;

type Noted = Plans & Pick<LoadDevelopmentSnapshot, (typeof NOTES_OF_ROUNDS)[number]>;

/** Years of records are looked through only once one of them has changed. */
const notedIn = rememberedFor(['revisions', ...NOTES_OF_ROUNDS], (snapshot: Noted) =>
  notedPressure({ ...snapshot, revisions: snapshot.revisions.filter(isSound) }),
);

/** What plans say is published, each with the least charge at which its owner has noted too much pressure. */
export function withNotedPressure(
  published: readonly PublishedCharge[],
  snapshot: Noted,
): readonly PublishedCharge[] {
  const noted = [...notedIn(snapshot)].sort((a, b) => a.grains - b.grains);
  if (noted.length === 0) return published;
  return published.map((said) => {
    const least = noted.find(
      ({ planId, powder }) =>
        planId === said.planId && isOnePowder(named(powder), named(said.powder), snapshot.powders),
    );
    return least ? { ...said, pressure: { grains: least.grains, note: least.note } } : said;
  });
}
