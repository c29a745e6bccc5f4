import { LETTER } from '../../../shared/words';
import { mayBeSameCartridge } from '../../cartridges/case-capacities';
import { isSameCartridge, saidToBeOne } from '../../cartridges/same-cartridge';
import { bulletsOfCartridge, mayBeOfSize } from '../../parts/bullet-sizes';
import type { RifleProfile } from '../../record-types';
import { isWordOfAny, powdersNamedIn } from '../names/powder-names';
import { chargeAbove } from '../numbers/charge-words';
import { UNIT } from '../numbers/weights-in-words';
import type { PublishedCharge } from '../published/published-charges';
import { INSTEAD, LOADED, word } from './bench-words';
import {
  type Barrel,
  barrelsOf,
  greatestFor,
  isNickname,
  type NamedBarrel,
  type NamedRifle,
} from './named-barrels';

// "The Swede likes 44.0 gr of Harrier", in the notes on a 6.5 PRC: that is no charge of these rounds. Whoever reads "57 gr as in the .308"
// loads these with it. So a clause counts as another rifle's only if it says nothing but that: which one, how much, and of which powder.
// Any further word, or one nearby that may hand the charge on to these rounds, leaves it where it stands.

/** What else its owner loads for, and what is published for that. */
export interface OwnRifles {
  rifles: readonly (NamedRifle & Partial<Pick<RifleProfile, 'cartridgeAnswers'>>)[];
  publishedCharges: readonly PublishedCharge[];
}

/** Too much for the rifle that is named beside it. */
export interface AboveForOther {
  charge: string;
  most: PublishedCharge;
}

interface Parted {
  /** What the notes say of their own rounds. */
  own: string;
  above?: AboveForOther;
}

/** "308" may as well be the bullets that both take. */
const isBoreOfBoth = (name: string, one: string, other: string): boolean =>
  /^\.?\d{3}$/.test(name) && mayBeOfSize(bulletsOfCartridge(one), bulletsOfCartridge(other));

const LEADING = new RegExp(
  `^${word(
    'the|my|our|old|in|for|die|der|das|dem|mein(?:e[nmr]?)?|für|im|ny|vir|voor|de|het|mijn|min|mitt|för|til|för',
    'le|la|el|mi|mon|ma|dans|pour|en|para',
  )}\\s+`,
  'iu',
);
/** Only a rifle does so: what one is called may be a word for anything, such as "Match". */
const LIKES = word(
  'likes?|loves?|prefers?|wants?|mag|liebt|will|hou van|houdt van|gillar|liker|aime|gusta|prefiere',
);
const GETS = word('takes?|gets?|needs?|has|is|max(?:imum)?|nimmt|bekommt|kriegt|kry|krijgt|får|tar|prend');
const OF = word('of|von|van|av|de');
const IN = word('in|for|im|für|vir|voor|i|för|til|dans|pour|en|para');
const IS_LIKED = new RegExp(`^${LIKES}`, 'iu');
const VERB = new RegExp(`^(?:${LIKES}|${GETS})`, 'iu');
const OF_BEFORE = new RegExp(`^\\s*${OF}\\s`, 'iu');
const IN_BARREL = new RegExp(`^(.*?)(?<!${LETTER})${IN}\\s(.+)$`, 'iu');

const NEARBY = new RegExp(
  `${LOADED.source}|${word(
    INSTEAD,
    'like|same|also|too|both|here|th(?:ese|is|ose)|likewise|ditto|cop(?:y|ied)|as well|equal|all|so|tr(?:y|ied)|took',
    `wie|gleich${LETTER}*|auch|hier|diese[nmrs]?|beide${LETTER}*|ebenso|alle[ns]?|zoals|soos|[sz]elfde|ook|deze|hierdie|albei`,
    'som|sam[mt]e|samma|också|også|här|her|dessa|disse|denn[ae]|båda|begge|comme|même|aussi|ici|ces|cette|pareil',
    'como|mismo|igual|tambi[eé]n|aqu[ií]|est[aeo]s?|ambos',
  )}`,
  'iu',
);

const NUMBER = '\\d+(?:[.,]\\d+)?';
const AMOUNT = new RegExp(
  `(?<![\\d.,]|${LETTER})${NUMBER}(?:\\s*[-–]\\s*${NUMBER})?(?:[\\s-]*${UNIT}|(?![.,]?\\d|[\\s-]*${UNIT}|${LETTER}))`,
  'giu',
);
const CLAUSE = /([;!?()\n]|[.,](?!\d))/;
const NAME_OF_POWDER = new RegExp(`^(?:${/\p{Lu}\p{Ll}{2,}|\p{Lu}{1,3}-?\d{2,4}/u.source})$`, 'u');

/** Whose rounds another rifle's surely aren't. */
function otherRifles({ rifleId, cartridge }: Barrel, { rifles, publishedCharges }: OwnRifles): NamedBarrel[] {
  if (!cartridge) return [];
  const own = rifles.find(({ id }) => id === rifleId) ?? {};
  return barrelsOf(rifles, publishedCharges).filter(
    (other) =>
      other.rifleId !== rifleId &&
      !mayBeSameCartridge(other.cartridge, cartridge) &&
      !saidToBeOne(own, other.cartridge, cartridge),
  );
}

function reader(own: Barrel, others: readonly NamedBarrel[], known: OwnRifles) {
  const powders = known.publishedCharges.map(({ powder }) => powder).filter(Boolean);
  const isOfPowder = isWordOfAny(powders);
  const numbers = new Set(powders.flatMap((powder) => powder.match(/\d+/g) ?? []));
  const ownName = known.rifles.find(({ id }) => id === own.rifleId)?.name.toLowerCase() ?? '';
  const isOwn = (name: string) =>
    isSameCartridge(name, own.cartridge) || isNickname(name, own.cartridge) || ownName.includes(name);

  /** The rifle that is called so, and nothing else: "the Swede", "my old 6.5x55". */
  function called(words: string, isLiked = false): NamedBarrel | undefined {
    const name = words.trim().toLowerCase();
    if (!name || isOwn(name) || numbers.has(name)) return undefined;
    const found = others.find(
      ({ cartridge, name: rifle }) =>
        (isSameCartridge(name, cartridge) && !isBoreOfBoth(name, cartridge, own.cartridge)) ||
        isNickname(name, cartridge) ||
        (isLiked && rifle.trim().toLowerCase() === name),
    );
    const rest = name.replace(LEADING, '');
    return found ?? (rest === name ? undefined : called(rest, isLiked));
  }

  const isPowder = (words: string): boolean =>
    words
      .replace(OF_BEFORE, '')
      .split(/\s+/)
      .filter(Boolean)
      .every(
        (each, at, all) =>
          isOfPowder(each.toLowerCase()) ||
          (at > 0 && numbers.has(each) && !numbers.has(all[at - 1]!)) ||
          (NAME_OF_POWDER.test(each) && !isOwn(each.toLowerCase())),
      );

  /** "Swede: ", "my 6.5x55 likes Harrier " */
  function namedBefore(words: string): NamedBarrel | undefined {
    const parts = words.replace(/[\s:=–-]+$/, '').split(/\s+/);
    // The name comes first, and what is left says how it gets so much of which powder.
    for (let length = parts.length; length > 0; length -= 1) {
      const rest = parts.slice(length).join(' ');
      const name = parts
        .slice(0, length)
        .join(' ')
        .replace(/[:=–-]+$/, '');
      const found = isPowder(rest.replace(VERB, '')) && called(name, IS_LIKED.test(rest));
      if (found) return found;
    }
    return undefined;
  }

  /** " of Harrier in the Swede" */
  function namedBehind(words: string): NamedBarrel | undefined {
    const [, powder = '', name = ''] = words.match(IN_BARREL) ?? [];
    return isPowder(powder) ? called(name) : undefined;
  }

  return (clause: string): { rifle: NamedBarrel; charge: string } | undefined => {
    for (const { 0: charge, index } of clause.matchAll(AMOUNT)) {
      const [before, after] = [clause.slice(0, index), clause.slice(index + charge.length)];
      const rifle =
        (isPowder(after) ? namedBefore(before.trimStart()) : undefined) ??
        (isPowder(before) ? namedBehind(after) : undefined);
      if (rifle) return { rifle, charge };
    }
    return undefined;
  };
}

/** Whichever powder and bullet it may mean: then it has to be too much of each. */
function aboveFor(
  { rifle, charge }: { rifle: NamedBarrel; charge: string },
  clause: string,
  { publishedCharges }: OwnRifles,
): AboveForOther | undefined {
  const named = powdersNamedIn(
    clause,
    publishedCharges.map(({ powder }) => powder),
  );
  const most = greatestFor(
    [rifle],
    publishedCharges,
    ({ powder }) => named.length === 0 || named.includes(powder),
  );
  // What somebody says that a rifle gets is a charge, also without its unit.
  const weight = /\p{L}/u.test(charge) ? charge : `${charge} gr`;
  const isAbove = most && chargeAbove(weight, most.mostGrains) !== undefined;
  return isAbove ? { charge, most } : undefined;
}

/** Parts what notes say of their own rounds from what they say of another rifle's, which is held to what is published for that. */
export function partedByRifle(notes: string, own: Barrel, known: OwnRifles): Parted {
  const others = /\d/.test(notes) ? otherRifles(own, known) : [];
  if (others.length === 0) return { own: notes };
  const read = reader(own, others, known);
  let above: AboveForOther | undefined;
  const lines = notes.split('\n');
  const ownLines = lines.map((line, at) => {
    if (NEARBY.test(lines.slice(Math.max(0, at - 1), at + 2).join('\n'))) return line;
    return line
      .split(CLAUSE)
      .map((clause) => {
        const ofOther = read(clause);
        if (!ofOther) return clause;
        above ??= aboveFor(ofOther, clause, known);
        return ' ';
      })
      .join('');
  });
  return { own: ownLines.join('\n'), above };
}
