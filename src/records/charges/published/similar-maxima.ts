import { textOf } from '../../../shared/stored-values';
import { mayBeOneCalled } from '../../cartridges/case-capacities';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { isOneBullet, isWeightInDoubt, mayBeOneBullet } from '../../parts/bullet-names';
import { bulletsOfCartridge } from '../../parts/bullet-sizes';
import { isAmong } from '../../parts/part-names';
import type { Published, Recipe, Said } from '../known-charge';
import { isSold } from '../names/made-powders';
import type { Meant } from '../names/which-powder';
import { isOfCartridge, isPublishedFor, mayBePublishedFor, namesOfCartridge } from './counting-maxima';
import {
  besideHeavier,
  forHeavier,
  inOtherCase,
  isLighterOfLine,
  isNoHeavier,
  isWrongBeside,
  type Leaving,
  leftToBullet,
  lowest,
  tellsOfBullet,
  tellsOfOtherBullet,
} from './left-by-others';
import type { PublishedCharge } from './published-charges';

// Maxima of other powders, bullets and cartridges, or of the same under other names, that may hold for a load.

/** A load, with what is published beside it. */
export interface RoundsAtHand {
  load: Recipe;
  publishedCharges: readonly PublishedCharge[];
  /** Those that surely are for its cartridge, without what its owner is about to change. */
  beside: readonly PublishedCharge[];
  /** Whether each is for the load's powder. */
  kinOf(said: Published): Meant;
}

const asClose = (said: Said): Said => ({ ...said, isClose: true });

const isKinIn =
  ({ kinOf }: RoundsAtHand) =>
  (said: PublishedCharge): boolean =>
    ['same', 'alike', 'apart'].includes(kinOf(said));

const inOtherCartridge = (said: PublishedCharge) => ({
  ...said,
  otherCartridge: said.cartridge || 'another cartridge',
});

/** Whether both names tell which bullets they take. */
const isBoreKnown = (...rounds: Pick<Recipe, 'cartridge'>[]): boolean =>
  rounds.every(({ cartridge }) => bulletsOfCartridge(cartridge).length > 0);

const ofOtherCartridges = ({ load, publishedCharges }: RoundsAtHand): PublishedCharge[] => {
  const isOfOwn = isPublishedFor(load.rifleId, load.cartridge);
  return publishedCharges.filter((said) => !isOfOwn(said));
};

/** One cartridge has many names: what isn't surely another one holds as the load's own would, until its owner has compared the two. */
function inPerhapsOwnCartridge(rounds: RoundsAtHand): PublishedCharge[] {
  const { load, publishedCharges } = rounds;
  const ownNames = publishedCharges
    .filter((said) => isOfCartridge(said, load.cartridge))
    .flatMap(namesOfCartridge);
  return ofOtherCartridges(rounds)
    .filter(
      (said) =>
        isKinIn(rounds)(said) &&
        mayBePublishedFor(load.rifleId, load.cartridge)(said) &&
        mayBeOneCalled(ownNames, said.cartridge) &&
        (isOneBullet(said, load) || isWeightInDoubt(load, said) || isBoreKnown(said, load)),
    )
    .map(inOtherCartridge);
}

/**
 * Whether nothing here tells which product the load's powder is. A nickname has no line in any book: what was entered for it says nothing of what
 * it means.
 */
const isNickname = ({ load, beside, kinOf }: RoundsAtHand): boolean =>
  !isSold(textOf(load.powder)) && !beside.some((said) => isSold(said.powder) && kinOf(said) === 'same');

/** What contradicts the load's own maximum: two plans differ, and nobody knows which of them has the slip. */
export function contradicting(rounds: RoundsAtHand, published: PublishedCharge): Said[] {
  const { load, beside, kinOf } = rounds;
  const isLess = ({ mostGrains }: PublishedCharge) => mostGrains < published.mostGrains;
  const mayBeAny = isNickname(rounds);
  const ofOwn = beside.filter((said) => {
    const kin = kinOf(said);
    if (kin === 'same') return isLighterOfLine(said, load) || isWrongBeside(said, published);
    if (said.powder === '') return false;
    if (mayBeAny) return ['alike', 'unheard'].includes(kin) && tellsOfBullet(said, load);
    // “Hodgdon 4350” with less may be the H4350 of a newer manual.
    return kin === 'alike' && isOneBullet(said, load);
  });
  // A plan's own rounds are held to these as well: its boxes and the load that comes of them tell one maximum.
  const ofPerhapsOwn = [...beside, ...inPerhapsOwnCartridge(rounds)].filter(
    (said) => kinOf(said) === 'same' && mayBeOneBullet(said, load),
  );
  return [...ofOwn, ...ofPerhapsOwn].filter(isLess).map((said) => asClose(besideHeavier(said, load)));
}

/** Where nothing is published for the very load: what may hold in its place. */
export function perhapsHolding(rounds: RoundsAtHand, leaving: Leaving): Said[] {
  const { load, beside, kinOf } = rounds;
  const { byOwn, byHeavier } = leftToBullet(beside.filter(isKinIn(rounds)), load, leaving);
  // A plan that names no powder may mean any of them: it speaks for no other one.
  const ofBullet = beside.filter((said) => tellsOfBullet(said, load));
  const ofAny = lowest(ofBullet.filter((said) => kinOf(said) !== 'other'));
  const mayBeAny = isNickname(rounds);
  const close = byOwn && ofAny && (byOwn.powder === '' || mayBeAny) ? lowest([ofAny, byOwn]) : byOwn;
  const inPerhapsOwn = Object.values(leftToBullet(inPerhapsOwnCartridge(rounds), load, leaving));
  const ofKin = [close, byHeavier, ...inPerhapsOwn].flatMap((said) => (said ? asClose(said) : []));
  if (close) return ofKin;
  const others = ofOtherCartridges(rounds);
  const [most] = others
    .filter((said) => kinOf(said) === 'same')
    .sort((a, b) => b.mostGrains - a.mostGrains)
    .map((said) => ({ ...inOtherCartridge(said), leavesGrains: said.mostGrains * UNLIKE_ANY_CARTRIDGE }));
  const isOwnKnown = !mayBeAny && [byHeavier, ...inPerhapsOwn].some((said) => said && kinOf(said) === 'same');
  // A powder that no plan knows may be one of theirs under a wholly wrong name. Any other speaks for itself.
  const ofUnheard = ofBullet.length > 0 ? ofAny : lowest(inOtherCases(rounds, others, leaving));
  return [
    ...ofKin,
    isOwnKnown || !ofUnheard ? [] : ofBullet.length > 0 ? asClose(ofUnheard) : ofUnheard,
    most ?? [],
  ].flat();
}

/** The cartridges that one powder is made for differ by less: so much of it is likely from the wrong jar. */
const UNLIKE_ANY_CARTRIDGE = 3;

const wasHeldTo = (said: PublishedCharge, { rifleId, cartridge, partNames = [] }: Recipe): boolean =>
  said.rifleId === rifleId
    ? !said.otherCartridges?.some((other) => isSameCartridge(other, cartridge))
    : partNames.some(
        (names) => isAmong(names, cartridge) && names.some((name) => isSameCartridge(name, said.cartridge)),
      );

/** A powder has many names, too. Where the bullet fits, only the owner knows whether both are others. */
const inOtherCases = (rounds: RoundsAtHand, others: readonly PublishedCharge[], leaving: Leaving): Said[] => {
  const { load, kinOf } = rounds;
  return others
    .filter(
      (said) =>
        (isOneBullet(said, load) ||
          (kinOf(said) === 'same' && isNoHeavier(said, load) && tellsOfOtherBullet(said, load))) &&
        (isKinIn(rounds)(said) ||
          (kinOf(said) === 'unheard' && mayBePublishedFor(load.rifleId, load.cartridge)(said))),
    )
    .map((said) => ({
      ...forHeavier(inOtherCase(said, load, leaving), load, leaving),
      // The load’s own charge was held to it until its cartridge was corrected.
      isClose: wasHeldTo(said, load),
    }));
};
