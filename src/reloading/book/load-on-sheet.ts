import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { otherPartNamesOf } from '../../records/charges/known-charge';
import { isSold } from '../../records/charges/names/made-powders';
import { isOnePowder } from '../../records/charges/names/one-by-answer';
import { otherPowderIn } from '../../records/charges/names/powders-in-words';
import { wordsIn } from '../../records/charges/names/words-of-name';
import { isPowderHead } from '../../records/charges/numbers/charge-names';
import { mayBothWeigh } from '../../records/parts/bullet-names';
import type { LoadProfile } from '../../records/record-types';
import { loadsNamedInstead } from '../../records/rounds/whose-rounds';
import { bareName } from '../../shared/words';
import type { SeenRecipe } from '../batch/seen-recipe';
import { batchRows, recordBatchOf } from '../batch/stored-batches';
import type { ReloadPhotoDraft } from '../photo/draft';

/** Another load than the active one, and what on the sheet speaks for it. */
export interface LoadOnSheet {
  load: LoadProfile;
  sign: string;
}

/** Whose sheet it is, as far as the handwriting beside the table says so; null where nothing speaks against the active load. */
export function otherLoadOnSheet(
  document: LocalData,
  { unresolvedText, worksheetExtraction }: ReloadPhotoDraft,
  active: LoadProfile,
): LoadOnSheet | null {
  const text = unresolvedText ?? '';
  const named = loadNamedIn(document, text, active) ?? loadsNamedInstead(text, active, document)[0];
  if (named) return named.id === active.id ? null : { load: named, sign: `“${unresolvedText}”` };
  const number = worksheetExtraction?.handwrittenBatchNumber;
  const owner = number ? loadOfBatch(document, number, active) : undefined;
  return owner ? { load: owner, sign: `batch ${number}` } : null;
}

/** A powder that is written beside the table, where the rounds would have another one. */
export function otherPowderOnSheet(
  document: LocalData,
  { unresolvedText }: ReloadPhotoDraft,
  recipe: SeenRecipe,
  load: LoadProfile,
): string | undefined {
  if (!unresolvedText || !recipe.powder) return undefined;
  const { loads, publishedCharges } = document;
  const partNames = [...(recipe.partNames ?? []), ...(load.partNames ?? [])];
  const powders = [
    ...new Set([...loads, ...batchRows(document), ...publishedCharges].flatMap(({ powder }) => powder || [])),
  ];
  const { powder: called } = recipe;
  const own = [
    called,
    ...otherPartNamesOf({ ...load, ...recipe, partNames }, 'powder', publishedCharges),
    ...powders.filter((powder) => isOnePowder(powder, called, document)),
  ];
  const words = withoutWeights(withoutTitle(unresolvedText, load.name), load.bulletWeightGrains, powders);
  const other = otherPowderIn(words, own, powders);
  return other && (other.meant.length === 1 ? other.meant[0] : other.shown);
}

/** A load may be called after a powder that it had before. */
function withoutTitle(words: string, name: string): string {
  const at = name ? words.toLowerCase().indexOf(name.toLowerCase()) : -1;
  return at < 0 ? words : `${words.slice(0, at)};${words.slice(at + name.length)}`;
}

const BARE_NUMBER = /(?:(\p{L}+)[\s.:-]*)?(?<![\d.,])(\d{2,3})(?![\d.,]*\d)/gu;

/** "N 140", "VV 140", "Krut: 140" */
const isBehindPowder = (name: string, number: string, powders: readonly string[]): boolean =>
  name !== '' &&
  (isPowderHead(name) ||
    isSold(`${name} ${number}`) ||
    powders.some((powder) => wordsIn(powder).some((word) => word.startsWith(name.toLowerCase()))));

/** "140 match" and "Oryx 140" tell of a bullet, whatever this load has: a rifle fires several. Only behind its name, such a number is a powder's. */
const withoutWeights = (words: string, grains: number, powders: readonly string[]): string =>
  words.replace(BARE_NUMBER, (shown, name = '', number) =>
    (!grains || mayBothWeigh(Number(number), grains)) && !isBehindPowder(name, number, powders)
      ? `${name};`
      : shown,
  );

/** Shorter names stand in other words by chance. */
const SHORTEST_NAME = 3;

/** The load that the text names most fully: loads of two rifles may share their name. In doubt it is the active one. */
function loadNamedIn(
  { loads, rifles }: LocalData,
  text: string,
  active: LoadProfile,
): LoadProfile | undefined {
  const said = bareName(text);
  const lengthIn = (name = '') => {
    const bare = bareName(name);
    return bare.length >= SHORTEST_NAME && said.includes(bare) ? bare.length : 0;
  };
  const others = loads.filter((load) => load.id !== active.id && isPersonalItemVisible(load));
  let [best, bestLength]: [LoadProfile | undefined, number] = [undefined, 0];
  for (const load of [active, ...others]) {
    const ownLength = lengthIn(load.name);
    const length = ownLength && ownLength + lengthIn(rifles.find(({ id }) => id === load.rifleId)?.name);
    if (length > bestLength) [best, bestLength] = [load, length];
  }
  return best;
}

/** Whose batch has this number, while none of the active load has it. */
function loadOfBatch(document: LocalData, number: string, active: LoadProfile): LoadProfile | undefined {
  const owners = batchRows(document).flatMap((row) => {
    const batch = isPersonalItemVisible(row) ? recordBatchOf(row) : null;
    const { formerNumbers = [] } = row;
    const numbers = batch
      ? [batch.handwrittenBatchNumber, batch.displayNumber, ...formerNumbers, batch.lot]
      : [];
    return numbers.some((known) => known && bareName(known) === bareName(number)) ? row.loadId : [];
  });
  if (owners.includes(active.id)) return undefined;
  return document.loads.find((load) => owners.includes(load.id) && isPersonalItemVisible(load));
}
