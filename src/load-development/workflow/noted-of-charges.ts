import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { rememberedFor } from '../../shared/remembered';
import { isSound } from '../kinds/record-members';
import { notedOfCharges } from '../model/evidence/remarks';
import { named } from '../model/plans/plan-powders';
import { isOnePowder } from '../model/plans/powder';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { Plans } from './plan-words';

/** Where an owner may have noted how a plan's rounds behaved. */
export const NOTES_OF_ROUNDS = ['runs', 'developmentBatches', 'dispositions', 'evidence'] as const;

type Noted = Plans & Pick<LoadDevelopmentSnapshot, (typeof NOTES_OF_ROUNDS)[number]>;

/** Years of records are looked through only once one of them has changed. */
const notedIn = rememberedFor(['revisions', ...NOTES_OF_ROUNDS], (snapshot: Noted) =>
  notedOfCharges({ ...snapshot, revisions: snapshot.revisions.filter(isSound) }),
);

/** What plans say is published, each with what its owner has noted of its charges. */
export function withRemarks(
  published: readonly PublishedCharge[],
  snapshot: Noted,
): readonly PublishedCharge[] {
  const noted = notedIn(snapshot);
  if (noted.length === 0) return published;
  return published.map((said) => {
    const ofPowder = noted.filter(
      ({ planId, powder }) =>
        planId === said.planId && isOnePowder(named(powder), named(said.powder), snapshot.powders),
    );
    const remarks = ofPowder.map(({ grains, note }) => ({ grains, note }));
    return remarks.length > 0 ? { ...said, remarks } : said;
  });
}
