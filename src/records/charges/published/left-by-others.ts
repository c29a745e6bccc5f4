import { caseCapacityOf } from '../../cartridges/case-capacities';
import {
  type Bullet,
  isOfOneLine,
  isOneBullet,
  isOtherWeight,
  isShortFor,
  isWeightInDoubt,
  isWeightSwapped,
  mayBeOneBullet,
} from '../../parts/bullet-names';
import { mayTakeBulletOf } from '../../parts/bullet-sizes';
import { powderKinship } from '../names/powder-names';
import type { PublishedCharge } from './published-charges';

// What a maximum leaves to rounds with another bullet, or in another case, than it was published for.

type Rounds = Pick<PublishedCharge, 'cartridge' | 'bullet' | 'bulletWeightGrains'>;

interface Left {
  /** In place of the maximum itself. */
  leavesGrains?: number;
  /** Why it is compared with these rounds, in a sentence. */
  because?: string;
}

type SaidOfOthers = Pick<PublishedCharge, keyof Rounds | 'powder' | 'mostGrains'> & Left;

type Told = Pick<SaidOfOthers, 'mostGrains' | 'leavesGrains'> &
  Partial<Pick<PublishedCharge, 'isOfBook' | 'loadId'>>;

/** Plans copy what their owner has read: whoever looks for a wrong number finds it there. */
const isReadHere = ({ isOfBook, loadId }: Told): boolean => !!isOfBook && !loadId;

/** Of several, the lowest holds. */
export const lowest = <Each extends Told>(said: readonly Each[]): Each | undefined =>
  [...said].sort((a, b) => mostBehind(a) - mostBehind(b) || Number(isReadHere(b)) - Number(isReadHere(a)))[0];

export const mostBehind = ({
  leavesGrains,
  mostGrains,
}: Pick<SaidOfOthers, 'mostGrains' | 'leavesGrains'>): number => leavesGrains ?? mostGrains;

/** By which power of the bullets' weights a maximum grows. Manuals have 0.3 to 0.5, and makers' bullets differ. */
const TO_LIGHTER = 0.7;

/** A lighter bullet takes more of a powder, but only a little more: a weight may be a key off, and 158 stand for 168. */
export const forLighter = <Each extends SaidOfOthers>(said: Each, { bulletWeightGrains }: Rounds) => ({
  ...said,
  leavesGrains: said.mostGrains * (said.bulletWeightGrains / bulletWeightGrains) ** TO_LIGHTER,
  because: 'A lighter bullet takes only a little more powder.',
});

/** Of two published maxima, manuals hardly tell apart what weighs nearly the same: 168 and 175 gr. Within one line of bullets, they do. */
const NEARLY_AS_HEAVY = 1.05;
const NEARLY_AS_HEAVY_IN_LINE = 1.03;

const isClearlyHeavier = (heavier: Rounds, lighter: Rounds): boolean =>
  lighter.bulletWeightGrains > 0 &&
  heavier.bulletWeightGrains >
    lighter.bulletWeightGrains * (isOfOneLine(heavier, lighter) ? NEARLY_AS_HEAVY_IN_LINE : NEARLY_AS_HEAVY);

export const isLighterOfLine = (said: Rounds, rounds: Rounds): boolean =>
  isOfOneLine(said, rounds) && isClearlyHeavier(rounds, said);

/** Says why a lighter bullet's maximum counts, as it stands, or that of a heavier one. */
export function besideHeavier<Each extends SaidOfOthers>(said: Each, rounds: Bullet): Each {
  if (!isOtherWeight(rounds, said)) {
    return isOneBullet(said, rounds) || !mayBeOneBullet(said, rounds)
      ? said
      : { ...said, because: 'Both names may mean one bullet.' };
  }
  if (rounds.bulletWeightGrains > said.bulletWeightGrains)
    return { ...said, because: 'A heavier bullet takes less powder.' };
  return isWeightSwapped(rounds, said)
    ? {
        ...said,
        because: `${rounds.bulletWeightGrains} gr may be a slip for ${said.bulletWeightGrains} gr.`,
      }
    : said;
}

/** What a maximum leaves: the share is that of the bullets' weights, or of the cases' room. */
export interface Leaving {
  isHeavier(heavier: Rounds, lighter: Rounds): boolean;
  toHeavier(mostGrains: number, share: number): number;
  toOtherCase(mostGrains: number, share: number): number;
}

/** How much of one powder cases of one bore take grows by at least this power of their room, and by no more than the other. */
const LEAST_GROWTH = 0.5;
const MOST_GROWTH = 0.8;

/**
 * Nothing that may be too much passes: any heavier bullet takes less powder. In manuals, the maximum falls by about half the percentage by
 * which it is heavier.
 */
export const TO_CHARGES: Leaving = {
  isHeavier: (heavier, lighter) =>
    isOtherWeight(heavier, lighter) && heavier.bulletWeightGrains > lighter.bulletWeightGrains,
  toHeavier: (mostGrains, share) => mostGrains * Math.sqrt(share),
  toOtherCase: (mostGrains, share) => mostGrains * share ** (share > 1 ? LEAST_GROWTH : MOST_GROWTH),
};

/** Manuals give tenths. */
const anyLess = (mostGrains: number): number => mostGrains - 0.1;

/** Another maximum was published for its own rounds: only one that is the wrong way round looks like a slip. */
export const TO_MAXIMA: Leaving = {
  isHeavier: isClearlyHeavier,
  toHeavier: anyLess,
  toOtherCase: (mostGrains, share) => (share > 1 ? mostGrains * share ** MOST_GROWTH : anyLess(mostGrains)),
};

export const forHeavier = <Each extends SaidOfOthers>(said: Each, rounds: Rounds, leaving: Leaving): Each =>
  leaving.isHeavier(rounds, said)
    ? {
        ...besideHeavier(said, rounds),
        leavesGrains: leaving.toHeavier(
          mostBehind(said),
          said.bulletWeightGrains / rounds.bulletWeightGrains,
        ),
      }
    : besideHeavier(said, rounds);

/** A heavier bullet never takes more of a powder than a lighter one. */
export const isNoHeavier = (said: Rounds, { bulletWeightGrains }: Rounds): boolean =>
  !bulletWeightGrains || said.bulletWeightGrains <= bulletWeightGrains;

/** Whether a maximum is, or may be, for the bullet of these rounds, or for a lighter one. */
export const tellsOfBullet = (said: Rounds, rounds: Rounds): boolean =>
  isOneBullet(said, rounds) || isNoHeavier(said, rounds) || isWeightInDoubt(rounds, said);

/** What the maxima of one powder, or of what may be the same, leave to a bullet: by those that tell of it, and by the heavier ones. */
export function leftToBullet<Each extends SaidOfOthers>(
  all: readonly Each[],
  rounds: Rounds,
  leaving: Leaving,
): { byOwn?: Each; byHeavier?: Each } {
  const named = all.filter((said) => isShortFor(rounds, said));
  const known = all.filter(
    (said) => named.length === 0 || named.includes(said) || isOtherWeight(said, rounds),
  );
  const own = known.filter((said) => tellsOfBullet(said, rounds));
  /** Of several lighter bullets, the heaviest tells the most of a load's own, unless its maximum is more than theirs: one of the two is wrong. */
  const isNearest = ({ powder, bulletWeightGrains, mostGrains }: Each) =>
    !own.some(
      (other) =>
        other.bulletWeightGrains > bulletWeightGrains &&
        other.mostGrains <= mostGrains &&
        powderKinship(other.powder, powder) === 'same',
    );
  return {
    byOwn: lowest(
      own.map((said) => (isNearest(said) ? forHeavier(said, rounds, leaving) : besideHeavier(said, rounds))),
    ),
    byHeavier: lowest(known.filter((said) => !own.includes(said)).map((said) => forLighter(said, rounds))),
  };
}

/** How many times the room of another cartridge's case one has; undefined where either isn't known. */
function shareOfRoom(cartridge: string, other: string): number | undefined {
  const [room, otherRoom] = [caseCapacityOf(cartridge), caseCapacityOf(other)];
  return room && otherRoom ? room / otherRoom : undefined;
}

export function inOtherCase<Each extends SaidOfOthers>(said: Each, { cartridge }: Rounds, leaving: Leaving) {
  const ofOther: Each & { otherCartridge: string } = {
    ...said,
    otherCartridge: said.cartridge || 'another cartridge',
  };
  const share = shareOfRoom(cartridge, said.cartridge);
  if (share === undefined || share === 1) return ofOther;
  return {
    ...ofOther,
    leavesGrains: leaving.toOtherCase(said.mostGrains, share),
    because:
      share > 1 ? 'A roomier case takes only a little more powder.' : 'A smaller case takes less powder.',
  };
}

/** Whether another cartridge's maximum tells of these rounds, though their bullet is another, no lighter one. */
export const tellsOfOtherBullet = (said: Rounds, rounds: Rounds): boolean =>
  mayTakeBulletOf(said, rounds) &&
  (isLighterOfLine(said, rounds) || (shareOfRoom(rounds.cartridge, said.cartridge) ?? 1) < 1);

/** Makers' manuals differ by some percent. */
const CLEARLY_LESS = 0.9;
const CLEARLY_LESS_IN_LINE = 0.97;

/** Whether a bullet that isn't heavier is given clearly less: one of the two maxima is wrong. */
export function isWrongBeside(less: SaidOfOthers, more: SaidOfOthers): boolean {
  const isOfLine = isOfOneLine(less, more) && isClearlyHeavier(more, less);
  return (
    !isClearlyHeavier(less, more) &&
    less.mostGrains < more.mostGrains * (isOfLine ? CLEARLY_LESS_IN_LINE : CLEARLY_LESS)
  );
}

/** What others give as more, though their bullets aren't lighter. */
export function moreForHeavier<Each extends SaidOfOthers>(
  said: readonly Each[],
  entered: PublishedCharge,
): Each | undefined {
  const [most] = said
    .filter((other) => !isOneBullet(other, entered) && isWrongBeside(entered, other))
    .sort((a, b) => b.mostGrains - a.mostGrains);
  const rule =
    most && isClearlyHeavier(most, entered)
      ? 'A lighter bullet takes more powder'
      : 'Bullets of nearly one weight take about the same';
  return most && { ...most, because: `${rule}, so one of the two is wrong.` };
}
