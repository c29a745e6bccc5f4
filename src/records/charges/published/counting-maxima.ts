import { listOf, textOf } from '../../../shared/stored-values';
import { bareName } from '../../../shared/words';
import { caseCapacityOf, mayBeOneCalled } from '../../cartridges/case-capacities';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { type Bullet, isOneBullet, isOtherWeight } from '../../parts/bullet-names';
import { isAmong } from '../../parts/part-names';
import type { Recipe } from '../known-charge';
import { isMisspelt, isOneName, isSurelyOne, powderKinship } from '../names/powder-names';
import type { PublishedCharge } from './published-charges';
import { statementOf } from './statement-of';

// Which published maxima are for a rifle's cartridge, and which of them its owner has set aside.

/** Whether it names this cartridge, or one that its owner has called the same. */
export const isOfCartridge = (
  said: Pick<PublishedCharge, 'cartridge' | 'alsoCalled' | 'alsoLookedUpFor'>,
  cartridge: string,
): boolean =>
  [said.cartridge, ...listOf(said.alsoCalled), ...listOf(said.alsoLookedUpFor)].some((name) =>
    isSameCartridge(textOf(name), cartridge),
  );

type SaidForCartridge = Parameters<typeof isOfCartridge>[0] &
  Pick<PublishedCharge, 'rifleId' | 'otherCartridges' | 'notLookedUpFor'> &
  Partial<Pick<PublishedCharge, 'mostGrains'>>;

/** No book gives as much for a cartridge whose case doesn't hold it: that was looked up for another one. */
const isMoreThanFits = (mostGrains: number, cartridge: string): boolean =>
  mostGrains > (caseCapacityOf(cartridge) ?? Number.POSITIVE_INFINITY);

/** Another name for the rifle's cartridge is taken for the same one until its owner says that it has another barrel. */
export const isPublishedFor =
  (rifleId: string, cartridge: string) =>
  (said: SaidForCartridge): boolean =>
    isOfCartridge(said, cartridge) ||
    (said.rifleId === rifleId &&
      !isSaidToBeOther(said, cartridge) &&
      !isMoreThanFits(said.mostGrains ?? 0, cartridge));

/**
 * Whether nothing but its rifle says so, and that was called otherwise when it was entered: only its owner knows in which of the two lines of a
 * book it stands. It holds, and says of no charge that it is safe.
 */
export const isCartridgeInDoubt =
  (rifleId: string, cartridge: string) =>
  (said: SaidForCartridge): boolean =>
    said.rifleId === rifleId &&
    !isOfCartridge(said, cartridge) &&
    isPublishedFor(rifleId, cartridge)(said) &&
    [said.cartridge, cartridge].every((name) => textOf(name) !== '') &&
    !isMisspelt(said.cartridge, cartridge);

/** What its cartridge is called, as far as its owner has said so. */
export const namesOfCartridge = ({
  cartridge,
  alsoCalled,
}: Pick<PublishedCharge, 'cartridge' | 'alsoCalled'>): string[] => [
  cartridge,
  ...listOf(alsoCalled).map(textOf),
];

/** Whether its cartridge may at least be another name for this one, which only the owner knows. */
export const mayBePublishedFor =
  (rifleId: string, cartridge: string) =>
  (said: SaidForCartridge): boolean =>
    isPublishedFor(rifleId, cartridge)(said) ||
    (!isSaidToBeOther(said, cartridge) && mayBeOneCalled(namesOfCartridge(said), cartridge));

const isSaidToBeOther = (
  { otherCartridges, notLookedUpFor }: Pick<PublishedCharge, 'otherCartridges' | 'notLookedUpFor'>,
  cartridge: string,
): boolean =>
  [...listOf(otherCartridges), ...listOf(notLookedUpFor)].some((other) =>
    isSameCartridge(textOf(other), cartridge),
  );

export const isPartInDoubt = ({ enteredFor }: Pick<PublishedCharge, 'enteredFor'>): boolean =>
  enteredFor !== undefined && !enteredFor.isSaidToBeOne;

/** The same of a maximum whose powder or bullet was called otherwise. */
export const isLineInDoubt =
  (rifleId: string, cartridge: string) =>
  (said: SaidForCartridge & Pick<PublishedCharge, 'enteredFor'>): boolean =>
    isPartInDoubt(said) || isCartridgeInDoubt(rifleId, cartridge)(said);

/** A plan is for one rifle, and goes on to hold there whatever counts in this one. A line of the book is for all. */
export const isOfOtherRiflesPlan =
  (ownId: string) =>
  ({ isOfBook, loadId, rifleId }: Partial<PublishedCharge>): boolean =>
    !isOfBook && !loadId && rifleId !== ownId;

/** Whether rounds have the very bullet that only the first of two maxima names. */
function isForFirstAlone(
  first: PublishedCharge,
  second: PublishedCharge,
  { bullet = '', bulletWeightGrains = 0 }: Partial<Bullet>,
): boolean {
  const own = { bullet: textOf(bullet), bulletWeightGrains };
  const isCalledSo = (said: PublishedCharge) => bareName(said.bullet) === bareName(own.bullet);
  return [isCalledSo, (said: PublishedCharge) => isOneBullet(said, own)].some(
    (isOwn) => isOwn(first) && !isOwn(second),
  );
}

/** By its name, or as its owner has said. */
function isSurelyOf({ powder, saidOfNames = [] }: PublishedCharge, name: string): boolean {
  const answers = saidOfNames.filter((said) => isOneName(said.name, name));
  return isSurelyOne(powder, name) || (answers.length > 0 && answers.every(({ isSame }) => isSame));
}

/** Whether both tell of one powder, also by a name that was put right since, or of which its owner has said so. */
const isOnePowder = (word: PublishedCharge, said: PublishedCharge): boolean =>
  powderKinship(word.powder, said.powder) === 'same' ||
  isAmong(word.names ?? [], said.powder) ||
  isSurelyOf(word, said.powder) ||
  isSurelyOf(said, word.powder);

/**
 * What counts for the rounds of a rifle, of what `publishedInRifle` tells of it. A maximum that was confirmed for it holds there, whatever an older rifle's plan gives, except for
 * rounds with the very powder or bullet that only the other one names.
 */
export function countingFor(
  { rifleId, cartridge, powder, ...own }: Pick<Recipe, 'rifleId' | 'cartridge'> & Partial<Bullet & Recipe>,
  publishedCharges: readonly PublishedCharge[],
): readonly PublishedCharge[] {
  const confirmed = publishedCharges.filter(
    (said) => said.overrules && said.rifleId === rifleId && isPublishedFor(rifleId, cartridge)(said),
  );
  if (confirmed.length === 0) return publishedCharges;
  return publishedCharges.filter(
    (said) =>
      !confirmed.some(
        (word) =>
          word.overrules?.includes(statementOf(said)) &&
          // What somebody else has confirmed for their rounds says nothing of this owner's book.
          (!word.loadId || !!said.loadId) &&
          isOnePowder(word, said) &&
          isSurelyOf(word, textOf(powder) || said.powder) &&
          // Confirmed for a powder without a name, it says nothing of one that has its own.
          (word.powder !== '' || said.powder === '') &&
          // Compared with 143 gr, a maximum for 134 gr says nothing of the rounds with that.
          !isOtherWeight(word, said) &&
          // Nor for the rounds of another barrel, for which the other one was published.
          (isOfCartridge(word, cartridge) || !isOfCartridge(said, cartridge)) &&
          !isForFirstAlone(said, word, own),
      ),
  );
}
