import { textOf } from '../../shared/stored-values';
import type { Doubt, KeptAnswer } from '../../ui/form/fields';
import { bulletWithWeight } from '../bullet-names';
import { isAmong } from '../part-names';
import type { KnownCharge } from './known-charge';
import { type NotedMaximum, notedOfPowder, type Rounds } from './left-by-notes';
import { shortened } from './noted-rounds';
import { perhapsMaximaIn, tellingIn, tellsStill } from './perhaps-maximum';
import { isNamedItself, isSurelyOne } from './powder-names';
import { isExplained } from './which-maximum';

// Whether a maximum still holds, whose record has other words or another powder by now: its owner says so once. Until then it speaks against
// more, and nobody is told that less is within it.

/** "for N 150 behind Match 155 gr in .308" */
export function roundsText({ powder, cartridge, ...bullet }: Rounds): string {
  const behind = bulletWithWeight(bullet);
  const told = [behind && `behind ${behind}`, cartridge && `in ${cartridge}`].filter(Boolean);
  return powder || told.length > 0 ? ['for', powder || 'rounds', ...told].join(' ') : '';
}

const amountsIn = ({ words, amount, amounts }: NotedMaximum): readonly string[] =>
  amount ? [amount] : (amounts ?? perhapsMaximaIn(words, undefined).map((told) => told.amount));

/** What stands at a record since that had another powder was written for that one, unless it names the new one, too. */
export function asWrittenFor(noted: NotedMaximum, former: readonly NotedMaximum[]): NotedMaximum {
  const before = former.find(
    (each) =>
      each.recordId === noted.recordId &&
      tellsStill(each.words, noted.words) &&
      amountsIn(noted).every((amount) => amountsIn(each).includes(amount)),
  );
  const isOfOther =
    before?.powder &&
    noted.powder &&
    !isSurelyOne(before.powder, noted.powder) &&
    !isNamedItself(noted.words, noted.powder);
  return isOfOther ? { ...noted, writtenFor: { words: before.words, rounds: roundsText(before) } } : noted;
}

export const isInDoubt = ({ isWrittenOver, writtenFor }: NotedMaximum): boolean =>
  isWrittenOver === true || writtenFor !== undefined;

/** What is asked, in the parts by which an answer is known again: the record may have got another name since. */
function askedOf(noted: NotedMaximum): string[] {
  const { words, place, powder, formerly, writtenFor } = noted;
  if (writtenFor) {
    const telling = shortened(tellingIn(writtenFor.words).join('. '));
    return [`“${telling}” was noted at `, place, ` ${writtenFor.rounds}. Does it hold for ${powder}, too?`];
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
  if (isSaid(YES)) return [{ ...noted, isWrittenOver: undefined, writtenFor: undefined }];
  return isSaid() ? [] : [noted];
}

/** The same while a record is changed, beside what is noted so far: first for what it was written, whatever that was changed to since. */
export function asTypedOver(
  noted: NotedMaximum,
  known: readonly NotedMaximum[],
  answers: readonly string[],
): NotedMaximum[] {
  const written = known.filter((each) => !isInDoubt(each));
  const former = [...written.filter(({ formerly }) => formerly), ...written];
  return asHeldStill(asWrittenFor(noted, former), answers);
}

/** A load that gets another powder keeps its notes: what they tell as the most was written for the former one. */
export function keptMaximumDoubt(
  notes: string,
  { of, maxima = [], ownIds = [], answers = [] }: Pick<KnownCharge, 'of' | 'maxima' | 'ownIds' | 'answers'>,
): Doubt | undefined {
  const powder = textOf(of?.recipe.powder);
  const isRenamed = ({ powderNames = [], ...noted }: NotedMaximum) =>
    powderNames.some((names) => isAmong(names, noted.powder) && isAmong(names, powder));
  const [question] = maxima
    .filter(
      (noted) =>
        ownIds.includes(noted.recordId) &&
        !noted.isWrittenOver &&
        (!noted.amounts || isExplained(noted.words, answers)) &&
        tellsStill(noted.words, notes) &&
        !isRenamed(noted),
    )
    .flatMap((noted) =>
      asTypedOver({ ...noted, formerly: undefined, writtenFor: undefined, powder }, maxima, answers),
    )
    .filter((noted) => notedOfPowder([noted], powder, answers).length > 0)
    .flatMap((noted) => holdsQuestion(noted) ?? []);
  return question;
}
