import type { Published } from '../known-charge';
import { hasOnlyNicknames, type KnownPowder, type Meant } from '../names/which-powder';

/**
 * Whether its owner has looked up the very powder in a book, for a load or for a plan: a nickname stands in none. That its bullet was called
 * otherwise then says nothing of it.
 */
const isOfProduct = (said: Published): boolean =>
  !said.loadId && said.enteredFor?.part !== 'powder' && !hasOnlyNicknames(said);

/** Whether a powder has a published maximum of its own. */
export const hasOwnLine = (known: readonly Published[], meant: (said: KnownPowder) => Meant): boolean =>
  known.some((own) => isOfProduct(own) && meant(own) === 'same');

/**
 * Which maxima are of other powders than a name that `meant` compares with each: two names that have nothing in common, and a line each in their
 * owner’s books, are two powders.
 */
export function otherLinesOfBook(known: readonly Published[], meant: (said: KnownPowder) => Meant) {
  let isInBook: boolean | undefined;
  return (said: Published): boolean => {
    if (!isOfProduct(said) || meant(said) !== 'unheard') return false;
    isInBook ??= hasOwnLine(known, meant);
    return isInBook;
  };
}
