import { bareName } from '../../../shared/words';
import type { Doubt, KeptAnswer } from '../../../ui/form/fields';
import { isSameCartridge } from '../../cartridges/same-cartridge';
import { bulletWithWeight, isOneBullet, isOtherWeight } from '../../parts/bullet-names';
import { isAmong } from '../../parts/part-names';
import type { KnownCharge } from '../known-charge';
import { areSoldAsTwo } from '../names/made-powders';
import { isMisspelt, isNamedItself, isSurelyOne } from '../names/powder-names';
import { type NotedMaximum, notedOfPowder, type Rounds } from './left-by-notes';
import { shortened } from './noted-rounds';
import { perhapsMaximaIn, tellingIn, tellsStill } from './perhaps-maximum';
import { isExplained } from './which-maximum';

// Whether a maximum still holds, whose record has other words or another powder by now: its owner says so once. Until then it speaks against
// more, and nobody is told that less is within it.

/** "for N 150 behind Match 155 gr in .308" */
export function roundsText({ powder, cartridge, ...bullet }: Rounds): string {
  const behind = bulletWithWeight(bullet);
  const told = [behind && `behind ${behind}`, cartridge && `in ${cartridge}`].filter(Boolean);
  return powder || told.length > 0 ? ['for', powder || 'rounds', ...told].join(' ') : '';
}

const PARTS = ['powder', 'bullet', 'cartridge'] as const;
type Part = (typeof PARTS)[number];

const IS_ONE: Readonly<Record<Part, (before: Rounds, now: Rounds) => boolean>> = {
  powder: ({ powder: before }, { powder: now }) =>
    isSurelyOne(before, now) || (isMisspelt(before, now) && !areSoldAsTwo(before, now)),
  bullet: (before, now) => isOneBullet(before, now) || isMisspelt(before.bullet, now.bullet),
  cartridge: (before, now) => isSameCartridge(before.cartridge, now.cartridge),
};

/** What rounds are made of by now in place of something else. What they didn't say before, or say by another name, is no other one. */
export function otherPartsOf(
  before: Rounds,
  now: Rounds,
  renamed: readonly (readonly string[])[] = [],
): Part[] {
  const isRenamed = (part: Part) =>
    renamed.some((names) => isAmong(names, before[part]) && isAmong(names, now[part]));
  return PARTS.filter(
    (part) =>
      (part === 'bullet' && isOtherWeight(before, now)) ||
      (before[part] !== '' && !(now[part] !== '' && IS_ONE[part](before, now)) && !isRenamed(part)),
  );
}

const amountsIn = ({ words, amount, amounts }: NotedMaximum): readonly string[] =>
  amount ? [amount] : (amounts ?? perhapsMaximaIn(words, undefined).map((told) => told.amount));

/** What stands at a record since that had another powder or cartridge was written for that, unless it names the new one, too. */
export function asWrittenFor(
  noted: NotedMaximum,
  former: readonly NotedMaximum[],
  renamed?: readonly (readonly string[])[],
): NotedMaximum {
  const before = former.find(
    (each) =>
      each.recordId === noted.recordId &&
      !each.writtenFor &&
      tellsStill(each.words, noted.words) &&
      amountsIn(noted).every((amount) => amountsIn(each).includes(amount)),
  );
  const others = before ? otherPartsOf(before, noted, renamed) : [];
  // What a maximum leaves to another bullet is reckoned anyway.
  const now = [
    others.includes('powder') &&
      noted.powder &&
      !isNamedItself(noted.words, noted.powder) &&
      `for ${noted.powder}`,
    others.includes('cartridge') &&
      noted.cartridge &&
      !bareName(noted.words).includes(bareName(noted.cartridge)) &&
      `in ${noted.cartridge}`,
  ].filter(Boolean);
  return before && now.length > 0
    ? { ...noted, writtenFor: { words: before.words, rounds: roundsText(before), now: now.join(' ') } }
    : noted;
}

export const isInDoubt = ({ isWrittenOver, writtenFor }: NotedMaximum): boolean =>
  isWrittenOver === true || (writtenFor !== undefined && !writtenFor.holds);

/** What is asked, in the parts by which an answer is known again: the record may have got another name since. */
function askedOf(noted: NotedMaximum): string[] {
  const { words, place, formerly, isWrittenOver, writtenFor } = noted;
  if (writtenFor && !isWrittenOver) {
    const telling = shortened(tellingIn(writtenFor.words).join('. '));
    return [
      `“${telling}” was noted at `,
      place,
      ` ${writtenFor.rounds}. Does it hold ${writtenFor.now}, too?`,
    ];
  }
  const told = [place, formerly, roundsText(noted)].filter(Boolean).join(' ');
  return [`“${shortened(words)}” was noted at ${told}. Does it still hold?`];
}

const YES = ' Yes.';

export function holdsQuestion(
  noted: NotedMaximum,
): { message: string; answers: readonly KeptAnswer[] } | undefined {
  if (!isInDoubt(noted)) return undefined;
  const message = askedOf(noted).join('');
  return {
    message,
    answers: [
      { label: 'YES, IT HOLDS', keeps: [message + YES] },
      { label: noted.isWrittenOver ? 'NO, IT HOLDS NO MORE' : 'NO, IT DOES NOT', keeps: [message] },
    ],
  };
}

/** The same by what they have said since: a maximum like any other, or none. */
export function asHeldStill(noted: NotedMaximum, answers: readonly string[]): NotedMaximum[] {
  if (!isInDoubt(noted)) return [noted];
  const asked = askedOf(noted);
  const isSaid = (end = '') =>
    answers.some((answer) => answer.includes(asked[0]!) && answer.endsWith(asked.at(-1)! + end));
  // Two phones may have been told otherwise: then the maximum holds.
  if (isSaid(YES)) {
    const writtenFor = noted.writtenFor && { ...noted.writtenFor, holds: true };
    return [{ ...noted, isWrittenOver: undefined, writtenFor }];
  }
  return isSaid() ? [] : [noted];
}

/** The same while a record is changed, beside what is noted so far: first for what it was written, whatever that was changed to since. */
export function asTypedOver(
  noted: NotedMaximum,
  known: readonly NotedMaximum[],
  answers: readonly string[],
  renamed?: readonly (readonly string[])[],
): NotedMaximum[] {
  const written = known.filter((each) => !isInDoubt(each));
  const former = [...written.filter(({ formerly }) => formerly), ...written];
  return asHeldStill(asWrittenFor(noted, former, renamed), answers);
}

/** A load that gets another powder or cartridge keeps its notes: what they tell as the most was written for the former one. */
export function keptMaximumDoubt(
  notes: string,
  { of, maxima = [], ownIds = [], answers = [] }: Pick<KnownCharge, 'of' | 'maxima' | 'ownIds' | 'answers'>,
): Doubt | undefined {
  if (!of) return undefined;
  const { powder, bullet, bulletWeightGrains, cartridge, partNames = [] } = of.recipe;
  const now = { powder, bullet, bulletWeightGrains, cartridge, formerly: undefined, writtenFor: undefined };
  const [question] = maxima
    .filter(
      ({ recordId, isWrittenOver, amounts, words }) =>
        ownIds.includes(recordId) &&
        !isWrittenOver &&
        (!amounts || isExplained(words, answers)) &&
        tellsStill(words, notes),
    )
    .flatMap((noted) =>
      asTypedOver({ ...noted, ...now }, maxima, answers, [...partNames, ...(noted.powderNames ?? [])]),
    )
    .filter((noted) => notedOfPowder([noted], powder, answers).length > 0)
    .flatMap((noted) => holdsQuestion(noted) ?? []);
  return question;
}
