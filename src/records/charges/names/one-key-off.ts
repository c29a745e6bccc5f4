import type { Doubt } from '../../../ui/form/fields';
import type { KnownCharge, Published } from '../known-charge';
import { powdersInUse } from '../published/names-of-parts';
import { hasOwnLine } from '../published/other-lines';
import { areSoldAsTwo } from './made-powders';
import { isOneDigitOff, isOneName, powderKinship } from './powder-names';
import { anotherPowderQuestion, saidOfNames } from './powder-question';
import { whichPowder } from './which-powder';

// “S355” for S335, “N 140” for N 150: one wrong key makes another real powder, and nothing that is known of the usual one holds for it.

type Used = Parameters<typeof powdersInUse>[0] &
  Partial<{ confirmedChanges: readonly string[]; publishedCharges: readonly Published[] }>;

/** Asked of a powder that nobody has used here, beside one that is: once it has a part or load of its own, it is no slip. */
export function oneKeyOffDoubt(
  name: string,
  { confirmedChanges = [], publishedCharges = [], ...document }: Used,
): Doubt | undefined {
  if (!/\d/.test(name)) return undefined;
  const used = powdersInUse(document);
  const isAnswered = (powder: string) =>
    saidOfNames({ powder }, confirmedChanges).some((said) => isOneName(said.name, name));
  const isInBook = (powder: string) => hasOwnLine(publishedCharges, whichPowder(powder));
  const alike = used.filter((each) => isOneDigitOff(each, name) && !isAnswered(each));
  // Whoever has looked up both in their book knows them as two.
  const usual = alike.length > 0 && isInBook(name) ? alike.filter((each) => !isInBook(each)) : alike;
  const [first] = usual;
  return first && !used.some((each) => powderKinship(each, name) === 'same')
    ? {
        // By these words the answer is known again wherever both names stand.
        message: `This one is new here. ${anotherPowderQuestion(name.trim(), usual)}`,
        instead: first,
        // Whoever types what stands on another tin has probably bought that.
        isSound: areSoldAsTwo(first, name),
      }
    : undefined;
}

/** What a charge is held to while the same is asked at its powder’s name: one question is enough. */
export const withNameAsked = (known: KnownCharge, document: Used): KnownCharge =>
  known.similar?.maybe && oneKeyOffDoubt(known.powder ?? '', document)
    ? { ...known, similar: undefined }
    : known;
