import { caseCapacityOf } from '../../records/cartridges/case-capacities';
import { isNoChargeOf } from '../../records/charges/charge-slips';
import type { FindRounds } from '../../records/charges/named-rounds';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { isAmong, namesOf } from '../../records/parts/part-names';
import type { ComponentRecord, RifleProfile } from '../../records/record-types';
import type { Barrelled } from '../../records/rifle/barrel';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { listOf, textOf } from '../../shared/stored-values';
import { isSound } from '../kinds/record-members';
import { limitsOfPowder, named, type PowderPlan, publishedIn } from '../model/plans/plan-powders';
import { isSamePowder, type Powder, type PowderNames, powderByNow, powderText } from '../model/plans/powder';
import { rankIn } from '../model/plans/published-limits';
import { revisionNameAmong } from '../model/plans/revision-words';
import { withBullet } from '../model/plans/workspace';
import type {
  DevelopmentPlan,
  DevelopmentRevision,
  RifleProjectileProfile,
} from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { type DevelopmentQuantity, grainsOf } from '../model/values/quantity';

// What each plan says by now of the most that is published for its powders.

export interface Plans extends Pick<LoadDevelopmentSnapshot, 'plans' | 'profiles' | 'revisions'> {
  /** The cabinet's: their owner has said which cartridge names mean another barrel. */
  rifles?: readonly CabinetRifle[];
  /** Parts of the cabinet that were renamed: its bullet may be one of them. */
  parts?: readonly ComponentRecord[];
  powders?: PowderNames;
  /** What the cabinet calls its powders. */
  powdersInUse?: readonly string[];
  /** What the bullets of its loads weigh: their owner may have corrected that. */
  bullets?: readonly CabinetBullet[];
  /** What their owner has answered so far, of words anywhere. */
  answers?: readonly string[];
  /** The cabinet's boxes and loads for a cartridge, by the names that their owner gives them. */
  roundsNamed?: (cartridge: string) => FindRounds;
  /** Plans that somebody is changing, as they stand there. */
  begun?: readonly BegunRevision[];
  /** What plans and revisions say that aren't here. */
  elsewhere?: readonly PublishedCharge[];
}

type BegunRevision = PowderPlan & Pick<DevelopmentRevision, 'title'> & { baseRevisionId: string };

export type CabinetRifle = Pick<RifleProfile, 'id' | 'name' | 'caliber' | 'cartridgeAnswers'> & Barrelled;

export interface CabinetBullet {
  rifleId: string;
  /** By one of which a workspace knows it. */
  keys: readonly string[];
  weightGrains: number;
}

export interface PlanAtHand {
  plan: DevelopmentPlan;
  snapshot: Plans;
}

export type RevisionAtHand = PlanAtHand & { revision: DevelopmentRevision };

/** What a workspace's bullet weighs by now: no load of its rifle has the former weight any more. */
function weightByNow(
  { projectile: { key, rifleId, weightGrains } }: RifleProjectileProfile,
  bullets: readonly CabinetBullet[],
): number {
  const weights = bullets
    .filter((each) => each.rifleId === rifleId && each.keys.includes(key) && each.weightGrains > 0)
    .map((each) => each.weightGrains);
  return weights.includes(weightGrains) ? weightGrains : (weights[0] ?? weightGrains);
}

/** A workspace with its bullet as the cabinet calls and weighs that by now. */
export function withBulletOfCabinet(
  profile: RifleProjectileProfile,
  { parts = [], bullets = [] }: Pick<Plans, 'parts' | 'bullets'>,
): RifleProjectileProfile {
  const { key, model } = profile.projectile;
  const part = parts.find(({ id }) => id === key);
  return withBullet(profile, {
    model: part && isAmong(namesOf(part), model) ? part.name : model,
    weightGrains: weightByNow(profile, bullets),
  });
}

export function profileOf({ plan, snapshot }: PlanAtHand): RifleProjectileProfile | undefined {
  const profile = snapshot.profiles.find(({ id }) => id === plan.rifleProjectileProfileId);
  return profile && withBulletOfCabinet(profile, snapshot);
}

export interface Maximum {
  powder: Powder;
  maximum: DevelopmentQuantity;
}

export const maximaIn = remembered((revision: PowderPlan): Maximum[] => {
  const published = publishedIn(revision);
  const powders = new Map(published.map(({ powder }) => [powderText(powder), powder]));
  return [...powders.values()].flatMap((powder) => {
    const maximum = limitsOfPowder(published, powder).publishedMaxCharge;
    return maximum ? { powder, maximum } : [];
  });
});

/**
 * The same as other rounds are held to it. 4.28 for 42.8 gr is refused beside its own start: what the plan said before that goes on to hold.
 */
function toldIn(revision: PowderPlan, { rifle: { calibre } }: RifleProjectileProfile): Maximum[] {
  const cartridge = textOf(calibre);
  // Where nobody knows how much the case holds, the start may be the slip.
  if (caseCapacityOf(cartridge) === undefined) return maximaIn(revision);
  const published = publishedIn(revision);
  return maximaIn(revision).filter(({ powder, maximum }) => {
    const start = limitsOfPowder(published, powder).publishedStartCharge;
    return (
      !start || !isNoChargeOf(grainsOf(maximum), { cartridge, published: { mostGrains: grainsOf(start) } })
    );
  });
}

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
  /** By the latest revision that says it. */
  title: string;
  /** By which the owner's answer knows it: the revision for which it was entered. Whoever saves the plan without touching it says nothing new. */
  id: string;
  revisionId: string;
  /** In a version of the plan that isn't the one which counts, on whichever phone it was made. */
  isAside?: boolean;
  isUnsaved?: boolean;
}

/** What the revisions of one line say, of `all` that the plan has; the latest of them come first. */
function wordsOfLine(
  plan: DevelopmentPlan,
  all: readonly DevelopmentRevision[],
  line: readonly DevelopmentRevision[],
  powders: PowderNames,
  profile: RifleProjectileProfile,
): PlanWord[] {
  // Whoever looks for a powder that left the plan doesn't find it under the plan's name of today.
  const titleIn = (revision: DevelopmentRevision) =>
    revision === all[0] ? revision.title : `${revision.title}, ${revisionNameAmong(revision, all)}`;
  const said = line.flatMap((revision) =>
    toldIn(revision, profile).map((each) => ({
      ...each,
      revisionId: revision.id,
      title: titleIn(revision),
      isEntered: listOf(revision.enteredFor).some((name) => isSamePowder(named(textOf(name)), each.powder)),
    })),
  );
  return groupedByPowder(said, powders).map(([latest, ...before]) => {
    const { powder, maximum, title } = latest!;
    const others = before.findIndex((each) => grainsOf(each.maximum) !== grainsOf(maximum));
    const alike = [latest!, ...(others < 0 ? before : before.slice(0, others))];
    const saidIn = alike.find(({ isEntered }) => isEntered) ?? alike.at(-1)!;
    return {
      plan,
      title,
      powder,
      maximum,
      revisionId: saidIn.revisionId,
      id: `${saidIn.revisionId} ${powderText(isSamePowder(saidIn.powder, powder) ? powder : saidIn.powder)}`,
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

/** The revision that counts and those that it was made of, the latest first. */
export function ownLineOf(plan: DevelopmentPlan, revisions: Plans['revisions']): DevelopmentRevision[] {
  const newestFirst = revisionsOf(revisions)(plan);
  const [current] = newestFirst;
  const line = current && lineOf(current, newestFirst);
  return newestFirst.filter((revision) => line?.has(revision));
}

const wordsOf = remembered((revisions: Plans['revisions']) =>
  remembered((powders: PowderNames) =>
    remembered((profile: RifleProjectileProfile) =>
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
            newestFirst,
            newestFirst.filter((revision) => line.has(revision)),
            powders,
            profile,
          ),
          ...ends.flatMap((end) => {
            const own = lineOf(end, newestFirst);
            return wordsOfLine(
              plan,
              newestFirst,
              aside.filter((revision) => own.has(revision)),
              powders,
              profile,
            ).map((word) => ({ ...word, isAside: true }));
          }),
        ];
      }),
    ),
  ),
);

function groupedByPowder<Said extends Maximum>(said: readonly Said[], powders: PowderNames): Said[][] {
  const groups: Said[][] = [];
  const byName = new Map<string, Said[]>();
  for (const each of said) {
    const powder = powderByNow(each.powder, powders);
    const name = powderText(powder);
    const known =
      byName.get(name) ?? groups.find(([first]) => isSamePowder(powderByNow(first!.powder, powders), powder));
    const group = known ?? [];
    if (!known) groups.push(group);
    group.push(each);
    byName.set(name, group);
  }
  return groups;
}

export interface LastWord extends PlanWord {
  profile: RifleProjectileProfile;
}

/** Less than the plan says so far, in changes to it that aren't saved yet. Another number there is another word. */
function lowerWhileBegun(
  plan: DevelopmentPlan,
  said: readonly PlanWord[],
  begun: readonly BegunRevision[],
  profile: RifleProjectileProfile,
): PlanWord[] {
  const isLower = ({ powder, maximum }: Maximum) =>
    said.every((word) => !isSamePowder(word.powder, powder) || grainsOf(maximum) < grainsOf(word.maximum));
  return begun
    .filter(({ baseRevisionId }) => baseRevisionId === plan.activeRevisionId)
    .flatMap((revision) =>
      toldIn(revision, profile)
        .filter(isLower)
        .map(({ powder, maximum }) => ({
          plan,
          title: `${revision.title}, with your unsaved changes`,
          powder,
          maximum,
          revisionId: revision.baseRevisionId,
          id: `${revision.baseRevisionId} ${powderText(powder)} ${grainsOf(maximum)}`,
          isAside: true,
          isUnsaved: true,
        })),
    );
}

const NO_POWDERS: PowderNames = [];

export const lastWords = remembered(
  ({ plans, profiles, revisions, parts, bullets, powders = NO_POWDERS, begun = [] }: Plans): LastWord[] => {
    const known = new Map(
      profiles.map((stored) => [
        stored.id,
        { stored, profile: withBulletOfCabinet(stored, { parts, bullets }) },
      ]),
    );
    const words = plans.flatMap((plan) => {
      const { stored, profile } = known.get(plan.rifleProjectileProfileId) ?? {};
      if (!stored || !profile) return [];
      const said = wordsOf(revisions)(powders)(stored)(plan);
      return [...said, ...lowerWhileBegun(plan, said, begun, stored)].map((word) => ({ ...word, profile }));
    });
    // Where a draft has only taken over a number, its owner is told of the plan that has it.
    return [...words.filter(({ isUnsaved }) => !isUnsaved), ...words.filter(({ isUnsaved }) => isUnsaved)];
  },
);
