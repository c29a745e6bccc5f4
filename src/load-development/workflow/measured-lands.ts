import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { barrelsAt, enteredTime, type FormerBarrel } from '../../records/rifle/barrel';
import { touchingCbtoMm } from '../../records/rounds/round-lengths';
import { roundTo } from '../../shared/numbers';
import { dayText } from '../../shared/times';
import type { ChargeWarnings } from '../model/plans/round-charge';
import type { DevelopmentRevision, FixedRecipe } from '../model/records/plan-types';
import { quantityText } from '../model/values/quantity';
import { type PlanAtHand, type Plans, type RevisionAtHand, revisionsOf } from './plan-words';

// Where the rifling begins was measured in one barrel. In the next one, the same rounds may stand in it.

/** What says where the rifling begins: the CBTO that touches it, or the jump of the recipe's own round. */
const landsIn = ({ landsContactCbto, jump }: FixedRecipe) => landsContactCbto ?? jump;

const landsText = ({ fixedRecipe }: DevelopmentRevision): string => quantityText(landsIn(fixedRecipe));

/** Earlier releases kept no time: it was measured for the first of the revisions that have said the same since. */
function measuredAt({ plan, revision, snapshot }: RevisionAtHand): string {
  const latestFirst = revisionsOf(snapshot.revisions)(plan);
  const before = latestFirst.slice(latestFirst.findIndex(({ id }) => id === revision.id) + 1);
  const other = before.findIndex((each) => landsText(each) !== landsText(revision));
  const first = (other < 0 ? before : before.slice(0, other)).at(-1) ?? revision;
  return revision.fixedRecipe.landsMeasuredAt ?? first.createdAt;
}

/** The barrel in which a revision's rifling was measured, where the rifle has another one by now. */
export function formerBarrelOf(place: RevisionAtHand): FormerBarrel | undefined {
  const { plan, revision, snapshot } = place;
  const profile = snapshot.profiles.find(({ id }) => id === plan.rifleProjectileProfileId);
  const rifle = snapshot.rifles?.find(({ id }) => id === profile?.rifle.id);
  if (!rifle?.formerBarrels?.length || !landsIn(revision.fixedRecipe)) return undefined;
  const at = measuredAt(place);
  return barrelsAt(rifle, { savedAt: at, at: [at] })[0] ?? undefined;
}

/** The latest recipe of the plan whose rifling is that of the barrel of now. */
const measuredSince = ({ plan, snapshot }: PlanAtHand): FixedRecipe | undefined =>
  revisionsOf(snapshot.revisions)(plan).find(
    (revision) => landsIn(revision.fixedRecipe) && !formerBarrelOf({ plan, revision, snapshot }),
  )?.fixedRecipe;

const withLandsOf = (
  revision: DevelopmentRevision,
  { landsContactCbto, landsContactCbtoMm }: Pick<FixedRecipe, 'landsContactCbto' | 'landsContactCbtoMm'>,
): DevelopmentRevision => ({
  ...revision,
  fixedRecipe: {
    ...revision.fixedRecipe,
    ...{ landsContactCbto, landsContactCbtoMm, jump: null, jumpThousandthsIn: null },
  },
});

/** For whoever warns of bullets in the rifling: until that of the new barrel is measured, the former one's warnings stay. */
export function withLandsSince(place: RevisionAtHand): DevelopmentRevision {
  const since = formerBarrelOf(place) && measuredSince(place);
  return since?.landsContactCbto ? withLandsOf(place.revision, since) : place.revision;
}

/** What plans say is published, each with where the rifling begins for its bullet: whoever seats one elsewhere is told when it reaches that. */
export const withLands = (
  published: readonly PublishedCharge[],
  snapshot: Plans,
): readonly PublishedCharge[] =>
  published.map((said) => {
    const plan = snapshot.plans.find(({ id }) => id === said.planId);
    const [revision] = plan ? revisionsOf(snapshot.revisions)(plan) : [];
    if (!plan || !revision) return said;
    const mm = roundTo(touchingCbtoMm(withLandsSince({ plan, revision, snapshot }).fixedRecipe), 3);
    return mm > 0 ? { ...said, touchingCbtoMm: mm } : said;
  });

const NOT_MEASURED = { landsContactCbto: null, landsContactCbtoMm: null };

/** For whoever seats bullets by it: what nobody has measured in this barrel, nothing is worked out of. */
export const withLandsOfBarrel = (place: RevisionAtHand): DevelopmentRevision =>
  formerBarrelOf(place) ? withLandsOf(place.revision, measuredSince(place) ?? NOT_MEASURED) : place.revision;

/** Why nobody knows how far the bullets of a plan jump; empty where somebody has measured that in the barrel of now. */
export function landsNotice(place: RevisionAtHand): string {
  const former = formerBarrelOf(place);
  if (!former || measuredSince(place)) return '';
  const { landsContactCbto } = place.revision.fixedRecipe;
  const measured = `${landsContactCbto ? 'lands contact' : 'jump'} of ${landsText(place.revision)}`;
  return `The ${measured} was measured in the former barrel, which was on until ${dayText(enteredTime(former))}. In the new one, the same bullets may stand in the rifling, which raises the pressure. Measure its lands contact before you load, and enter it in the plan.`;
}

/** The same on paper, beside the charges of each step. */
export const landsWarnings = (place: RevisionAtHand): ChargeWarnings =>
  landsNotice(place) ? Object.fromEntries(place.revision.steps.map(({ id }) => [id, NOT_MEASURED_HERE])) : {};

const NOT_MEASURED_HERE =
  'BEFORE YOU LOAD, MEASURE THE LANDS CONTACT OF THE NEW BARREL: THESE BULLETS MAY STAND IN ITS RIFLING';
