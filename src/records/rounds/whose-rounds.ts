import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { loadsByUse } from '../active-pair';
import { plainCartridge } from '../cartridges/cartridge-names';
import { mayBeSameCartridge } from '../cartridges/case-capacities';
import { isSameCartridge } from '../cartridges/same-cartridge';
import { loadsNamedIn } from '../charges/named-loads';
import { meaningOf, numbersIn } from '../charges/numbers/written-numbers';
import { isCalledIn, weightsInName } from '../parts/bullet-names';
import type { LoadProfile, RifleProfile } from '../record-types';

// Rounds are written down under the load in use, which may be yesterday's. What their lot or notes call them, the account knows by name: its own
// loads, rifles and cartridges.

type Account = Pick<LocalData, 'loads' | 'rifles' | 'lastLoads'>;

const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];

/** What many rifles are called, and many notes say. A word that is missing here costs one question. */
const SAYS_LITTLE =
  /^(?:rifles?|guns?|barrels?|match|comp(?:etition)?|hunt(?:er|ing)?|range|targets?|practice|training|varmint|precision|tactical|sport(?:er|ing)?|custom|standard|heavy|light|long|short|magnum|spare|club|jagd|caza|jakt|jag)$/;

/** Names of makers stand on many things at a bench, and so do those of parts. */
const partWords = remembered(
  (loads: LocalData['loads']): ReadonlySet<string> =>
    new Set(
      loads.flatMap(({ bullet, powder, primer, brass }) =>
        [bullet, powder, primer, brass].flatMap((part) => wordsIn(textOf(part))),
      ),
    ),
);

/** "Sauer" of a “Sauer 100”, wherever nothing else is called so. */
function isRifleNamed(
  words: readonly string[],
  { name }: RifleProfile,
  others: ReadonlySet<string>,
): boolean {
  const own = wordsIn(name);
  const isWhole = own.length > 1 && ` ${words.join(' ')} `.includes(` ${own.join(' ')} `);
  const isTelling = (word: string) =>
    /^\p{L}{4,}$/u.test(word) && !SAYS_LITTLE.test(word) && !others.has(word);
  return isWhole || own.some((word) => isTelling(word) && words.includes(word));
}

/** "6.5 Creedmoor Ackley Improved" */
const LONGEST_CARTRIDGE = 4;

function phrasesIn(text: string): string[] {
  const words = text.split(/[^\p{L}\d.-]+/u).filter(Boolean);
  return words.flatMap((_, from) =>
    Array.from({ length: LONGEST_CARTRIDGE }, (_, more) => words.slice(from, from + more + 1).join(' ')),
  );
}

/** They make brass, bullets and rifles, too. */
const OF_MAKERS = /^(?:win|rem|lapua|norma|ruger|nosler|weatherby|federal|mag|ai|improved|british)$/;

/** "6.5 Creedmoor", "308", or "Creedmoor" alone. A number that measures or counts something names none. */
function isCartridgeNamed(text: string, cartridge: string): boolean {
  const families = plainCartridge(cartridge)
    .split(' ')
    .filter((word) => /^[a-z]{3,}$/.test(word) && !OF_MAKERS.test(word));
  const isNumber = (phrase: string) => /^\d+$/.test(phrase);
  const isOther = (phrase: string) =>
    numbersIn(text).some((at) => at.shown === phrase && meaningOf(at) !== undefined);
  return phrasesIn(text).some(
    (phrase) =>
      families.includes(plainCartridge(phrase)) ||
      (isSameCartridge(phrase, cartridge) && !(isNumber(phrase) && isOther(phrase))),
  );
}

/** One word may mean anything: “Match” is what many a load is called, and a day. */
const isTellingName = ({ name }: LoadProfile): boolean => wordsIn(name).length > 1;

/**
 * The loads whose rounds these words name in place of their own load’s, the likeliest first. None where the words name that, or its rifle or
 * cartridge, too.
 */
export function loadsNamedInstead(text: string, own: LoadProfile, account: Account): LoadProfile[] {
  if (!/\p{L}{3}|\d{2}/u.test(text)) return [];
  const loads = account.loads.filter(isPersonalItemVisible);
  const named = loadsNamedIn(text, loads);
  if (named.includes(own)) return [];
  const byName = named.filter(isTellingName);
  if (byName.length > 0) return byName;

  const words = wordsIn(text);
  const rifle = account.rifles.find(({ id }) => id === own.rifleId);
  const ofOwn = new Set([...wordsIn(own.name), ...wordsIn(rifle?.name ?? ''), ...partWords(account.loads)]);
  if (rifle && isRifleNamed(words, rifle, partWords(account.loads))) return [];
  const others = account.rifles.filter((other) => other !== rifle && isPersonalItemVisible(other));
  const called = others.filter((other) => isRifleNamed(words, other, ofOwn));
  const chambered = others.filter(
    ({ caliber }) => !mayBeSameCartridge(caliber, own.cartridge) && isCartridgeNamed(text, caliber),
  );
  const meant = called.length > 0 ? called : isCartridgeNamed(text, own.cartridge) ? [] : chambered;
  const theirs = meant.flatMap(({ id }) => loadsByUse(account, id).filter(isPersonalItemVisible));
  const weights = weightsInName(text);
  const isOfBullet = (load: LoadProfile) =>
    weights.includes(load.bulletWeightGrains) || isCalledIn(text, load);
  return [...theirs.filter(isOfBullet), ...theirs.filter((load) => !isOfBullet(load))];
}
