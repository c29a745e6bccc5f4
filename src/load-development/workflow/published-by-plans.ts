import { powderKinship } from '../../records/powder-names';
import type { PublishedCharge } from '../../records/published-charges';
import type { RifleProfile } from '../../records/record-types';
import { isOneCartridge, isSameCartridge } from '../../records/same-cartridge';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { listOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { isSound } from '../kinds/record-members';
import { limitsOfPowder, type PowderPlan, publishedIn } from '../model/plans/plan-powders';
import { isSamePowder, type Powder, powderText } from '../model/plans/powder';
import { rankIn } from '../model/plans/published-limits';
import type {
  DevelopmentPlan,
  DevelopmentRevision,
  DevelopmentRifle,
  RifleProjectileProfile,
} from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { type DevelopmentQuantity, grainsOf } from '../model/values/quantity';

// What is published belongs to a cartridge, a bullet and a powder, whichever plan says it. So a plan is held to its own last word,
// and to a lower maximum of another plan for the same, or of another phone's version of this one, unless the owner has compared the
// two.

export interface Plans extends Pick<LoadDevelopmentSnapshot, 'plans' | 'profiles' | 'revisions'> {
  /** The cabinet's: their owner has said which cartridge names mean another barrel. */
  rifles?: readonly CabinetRifle[];
  /** Plans that somebody is changing, as they stand there. */
  begun?: readonly BegunRevision[];
}

type BegunRevision = PowderPlan & Pick<DevelopmentRevision, 'title'> & { baseRevisionId: string };

export type CabinetRifle = Pick<RifleProfile, 'id' | 'name' | 'caliber' | 'cartridgeAnswers'>;

export interface PlanAtHand {
  plan: DevelopmentPlan;
  snapshot: Plans;
}

/** A rifle that has had another barrel since has workspaces for both. */
function isForSameCartridge(
  { rifle: one }: RifleProjectileProfile,
  { rifle: other }: RifleProjectileProfile,
  { rifles = [] }: Plans,
): boolean {
  if (one.id !== other.id) return isSameCartridge(one.calibre, other.calibre);
  const rifle = rifles.find(({ id }) => id === one.id);
  return !rifle || isOneCartridge(rifle, one.calibre ?? '', other.calibre ?? '') !== false;
}

/** The same bullet may have several workspaces, because another load names it or a profile was imported. */
export const isSameBullet = (
  one: RifleProjectileProfile,
  other: RifleProjectileProfile,
  plans: Plans,
): boolean =>
  isForSameCartridge(one, other, plans) &&
  one.projectile.weightGrains === other.projectile.weightGrains &&
  bareName(one.projectile.model) === bareName(other.projectile.model);

export interface Maximum {
  powder: Powder;
  maximum: DevelopmentQuantity;
}

const maximaIn = remembered((revision: PowderPlan): Maximum[] => {
  const published = publishedIn(revision);
  const powders = new Map(published.map(({ powder }) => [powderText(powder), powder]));
  return [...powders.values()].flatMap((powder) => {
    const maximum = limitsOfPowder(published, powder).publishedMaxCharge;
    return maximum ? { powder, maximum } : [];
  });
});

// Every save makes a new snapshot, and hardly any a new revision.

/** A plan's revisions that can be read, the latest first. */
export const revisionsOf = remembered((revisions: Plans['revisions']) => {
  const byPlan = grouped(revisions.filter(isSound), ({ planId }) => planId);
  return remembered((plan: DevelopmentPlan) =>
    [...(byPlan.get(plan.id) ?? [])].sort((a, b) => rankIn(plan, b) - rankIn(plan, a)),
  );
});

/** What a plan says by now of a powder's maximum, or said last. */
interface PlanWord extends Maximum {
  plan: DevelopmentPlan;
  /** By its latest revision. */
  title: string;
  /** By which the owner's answer knows it: the revision that gave the number. Whoever saves the plan without touching it says nothing new. */
  id: string;
  /** In a version that another phone has made of the plan, and that isn't the one which counts. */
  isAside?: boolean;
}

/** What the revisions of one line say, the latest of them first. */
function wordsOfLine(plan: DevelopmentPlan, newestFirst: readonly DevelopmentRevision[]): PlanWord[] {
  const said = newestFirst.flatMap((revision) =>
    maximaIn(revision).map((each) => ({ ...each, revisionId: revision.id })),
  );
  return groupedByPowder(said).map(([latest, ...before]) => {
    const { powder, maximum } = latest!;
    const changed = before.findIndex((each) => grainsOf(each.maximum) !== grainsOf(maximum));
    const saidIn = (changed < 0 ? before : before.slice(0, changed)).at(-1) ?? latest!;
    return {
      plan,
      title: newestFirst[0]!.title,
      powder,
      maximum,
      id: `${saidIn.revisionId} ${powderText(powder)}`,
    };
  });
}

/** The revision with those that it was made of; where one of them is missing, with all that are older. */
function lineOf(
  latest: DevelopmentRevision,
  revisions: readonly DevelopmentRevision[],
): Set<DevelopmentRevision> {
  const line = new Set([latest]);
  let oldest = latest;
  for (;;) {
    const { parentRevisionId } = oldest;
    const parent = revisions.find(({ id }) => id === parentRevisionId);
    if (!parent || line.has(parent)) break;
    line.add(parent);
    oldest = parent;
  }
  if (!oldest.parentRevisionId) return line;
  return new Set([...line, ...revisions.filter((each) => each.revisionNumber < oldest.revisionNumber)]);
}

const wordsOf = remembered((revisions: Plans['revisions']) =>
  remembered((plan: DevelopmentPlan): PlanWord[] => {
    const newestFirst = revisionsOf(revisions)(plan);
    const [current] = newestFirst;
    if (!current) return [];
    const line = lineOf(current, newestFirst);
    const aside = newestFirst.filter((revision) => !line.has(revision));
    const ends = aside.filter(({ id }) => !aside.some(({ parentRevisionId }) => parentRevisionId === id));
    return [
      ...wordsOfLine(
        plan,
        newestFirst.filter((revision) => line.has(revision)),
      ),
      ...ends.flatMap((end) => {
        const own = lineOf(end, newestFirst);
        return wordsOfLine(
          plan,
          aside.filter((revision) => own.has(revision)),
        ).map((word) => ({
          ...word,
          title: `${word.title}, revision ${end.revisionNumber} of another phone`,
          isAside: true,
        }));
      }),
    ];
  }),
);

interface LastWord extends PlanWord {
  profile: RifleProjectileProfile;
}

/** Less than the plan says so far, in changes to it that aren't saved yet. Another number there is another word. */
function lowerWhileBegun(
  plan: DevelopmentPlan,
  said: readonly PlanWord[],
  begun: readonly BegunRevision[],
): PlanWord[] {
  const isLower = ({ powder, maximum }: Maximum) =>
    said.every((word) => !isSamePowder(word.powder, powder) || grainsOf(maximum) < grainsOf(word.maximum));
  return begun
    .filter(({ baseRevisionId }) => baseRevisionId === plan.activeRevisionId)
    .flatMap((revision) =>
      maximaIn(revision)
        .filter(isLower)
        .map(({ powder, maximum }) => ({
          plan,
          title: `${revision.title}, with your unsaved changes`,
          powder,
          maximum,
          id: `${revision.baseRevisionId} ${powderText(powder)} ${grainsOf(maximum)}`,
          isAside: true,
        })),
    );
}

const lastWords = remembered(({ plans, profiles, revisions, begun = [] }: Plans): LastWord[] => {
  const profileById = new Map(profiles.map((profile) => [profile.id, profile]));
  return plans.flatMap((plan) => {
    const profile = profileById.get(plan.rifleProjectileProfileId);
    if (!profile) return [];
    const said = wordsOf(revisions)(plan);
    return [...said, ...lowerWhileBegun(plan, said, begun)].map((word) => ({ ...word, profile }));
  });
});

const wordsByPowder = remembered((snapshot: Plans) =>
  grouped(lastWords(snapshot), ({ powder }) => powderText(powder)),
);

function groupedByPowder<Said extends Maximum>(said: readonly Said[]): Said[][] {
  const groups: Said[][] = [];
  const byName = new Map<string, Said[]>();
  for (const each of said) {
    const name = powderText(each.powder);
    const known = byName.get(name) ?? groups.find(([first]) => isSamePowder(first!.powder, each.powder));
    const group = known ?? [];
    if (!known) groups.push(group);
    group.push(each);
    byName.set(name, group);
  }
  return groups;
}

export const profileOf = ({ plan, snapshot }: PlanAtHand): RifleProjectileProfile | undefined =>
  snapshot.profiles.find(({ id }) => id === plan.rifleProjectileProfileId);

/** The lowest maximum among those that plans for the same cartridge give for a powder, as far as `isMeant` lets them count. */
export function lowestOf(
  place: PlanAtHand,
  powder: Powder,
  isMeant: (word: LastWord, own: RifleProjectileProfile) => boolean,
): LastWord | undefined {
  const own = profileOf(place);
  if (!own) return undefined;
  const words = [...wordsByPowder(place.snapshot)]
    .filter(([name]) => powderKinship(name, powderText(powder)) === 'same')
    .flatMap(([, said]) => said)
    .filter((word) => isMeant(word, own) && isForSameCartridge(word.profile, own, place.snapshot));
  return words.sort((a, b) => grainsOf(a.maximum) - grainsOf(b.maximum))[0];
}

const everOverruled = remembered(
  (revisions: Plans['revisions']) => new Set(revisions.flatMap(({ overrules }) => listOf(overrules))),
);

/** Whether the owner has compared a plan's maximum, `most`, with another one's word. Said of 42.5, it says nothing of 45. */
const isOverruled = (
  { plan, snapshot: { revisions } }: PlanAtHand,
  { id, powder }: LastWord,
  most: number,
): boolean =>
  everOverruled(revisions).has(id) &&
  revisionsOf(revisions)(plan).some(
    (revision) =>
      listOf(revision.overrules).includes(id) &&
      maximaIn(revision).some(
        (own) =>
          grainsOf(own.maximum) >= most &&
          powderKinship(powderText(own.powder), powderText(powder)) === 'same',
      ),
  );

const isElsewhere = ({ plan }: PlanAtHand, word: PlanWord): boolean =>
  word.isAside === true || word.plan.id !== plan.id;

/** The lowest maximum that is given elsewhere for the same, and that wasn't compared with this plan's own. */
export function lowerElsewhere(
  place: PlanAtHand,
  powder: Powder,
  maximum: DevelopmentQuantity | null | undefined,
): LastWord | undefined {
  const most = maximum ? grainsOf(maximum) : Number.POSITIVE_INFINITY;
  return lowestOf(
    place,
    powder,
    (word, own) =>
      isElsewhere(place, word) &&
      grainsOf(word.maximum) < most &&
      isSameBullet(word.profile, own, place.snapshot) &&
      !isOverruled(place, word, most),
  );
}

export type PlanContent = Pick<DevelopmentRevision, 'fixedRecipe' | 'safetyEnvelope' | 'steps'>;

/** The lower maxima elsewhere that the owner was asked about who stands by these. */
export function overruledBy(place: PlanAtHand, asked: readonly Maximum[]): string[] {
  const own = profileOf(place);
  return lastWords(place.snapshot)
    .filter((word) => own && isElsewhere(place, word) && isSameBullet(word.profile, own, place.snapshot))
    .filter((word) =>
      asked.some(
        ({ powder, maximum }) =>
          grainsOf(maximum) > grainsOf(word.maximum) &&
          powderKinship(powderText(powder), powderText(word.powder)) === 'same',
      ),
    )
    .map(({ id }) => id);
}

function otherBarrels(
  { id, calibre }: DevelopmentRifle,
  { rifles = [] }: Plans,
): Pick<PublishedCharge, 'otherCartridges'> {
  const answers = rifles.find((rifle) => rifle.id === id)?.cartridgeAnswers ?? [];
  const isOwn = (name: string) => isSameCartridge(name, calibre);
  const otherCartridges = answers
    .filter(({ names, isSame }) => !isSame && names.some(isOwn))
    .flatMap(({ names }) => names.filter((name) => !isOwn(name)));
  return otherCartridges.length > 0 ? { otherCartridges } : {};
}

/**
 * What each plan says by now of its powders' maxima, or said last. Also what another plan has overruled: whoever loads outside of
 * plans has compared nothing.
 */
export const publishedChargesIn = (snapshot: Plans): PublishedCharge[] =>
  lastWords(snapshot).map(({ plan, profile: { rifle, projectile }, title, powder, maximum }) => ({
    planId: plan.id,
    plan: title,
    rifleId: rifle.id,
    cartridge: rifle.calibre ?? '',
    ...otherBarrels(rifle, snapshot),
    bullet: projectile.model,
    bulletWeightGrains: projectile.weightGrains,
    powder: powderText(powder),
    mostGrains: grainsOf(maximum),
  }));
