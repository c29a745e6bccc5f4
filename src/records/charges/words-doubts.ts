import { membersOf, textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { bulletWithWeight } from '../parts/bullet-names';
import { aboveForOther, openSlip, partedNotes } from './charge-doubts';
import { isAboveMaximum, saidWords } from './known-charge';
import {
  besideWords,
  type KnownBesideWords,
  mostFor,
  readAbove,
  saidMost,
  writtenAbove,
  writtenHere,
} from './most-for-rounds';
import { namesOtherPowder, tooMuchForHeavier, tooMuchOfNamed, unknownPowderIn } from './names/named-instead';
import { withoutOwnLabel } from './names/own-label';
import { isNamedItself, powderKinship, powdersNamedIn, saidOfPowders } from './names/powder-names';
import { isAnsweredBy, isKept } from './notes/answered-notes';
import { STEP } from './notes/bench-words';
import { slippedMaximumIn, sourcesIn, withoutBook } from './notes/lower-maximum';
import { lowerInOwnNotes, overruledText, overruling, type WordsNotice } from './notes/noted-below';
import { shortened } from './notes/noted-rounds';
import { keptMaximumDoubt } from './notes/still-holding';
import { mayTellOfCharge, tellsOfCharge } from './notes/told-of-charge';
import { isExplained, whichIsMost } from './notes/which-maximum';
import { chargeAbove, chargeBeside, tooMuchMore } from './numbers/charge-words';
import { BELOW } from './numbers/past-maximum';
import { withoutTolerances } from './numbers/tolerances';
import { aboveAsCharge, unexplainedAbove } from './numbers/unexplained-numbers';
import { weightsIn } from './numbers/weights-in-words';
import { mostBehind } from './published/left-by-others';

// What there is to ask of names and notes, beside what is known of the charge that they stand at.

/** `held`: the charge that the words stand at. Whoever keeps another one in words says that it is this one. */
const writtenBeside = (
  charge: string | undefined,
  most: number,
  compared: string,
  held: number,
): Doubt | undefined =>
  charge
    ? {
        message: `${writtenHere(charge, most)}, and ${compared}. Is it right?`,
        ...(held > 0 && { kept: `THE CHARGE IS ${weighed(held).toUpperCase()}`, isFault: true }),
      }
    : undefined;

/**
 * The charge that words stand at; 0 for what is surely a slip, such as 2.98 gr for 2.98 g, and for more than is published: that is asked about
 * first, and proposed by no button.
 */
function soundCharge(grains: number, known: KnownBesideWords): number {
  if (known.published && isAboveMaximum(grains, known.published.mostGrains)) return 0;
  const slip = grains > 0 ? openSlip(grains, known) : undefined;
  return slip?.instead || slip?.answer ? 0 : grains;
}

function besideOwn(charge: string | undefined, known: KnownBesideWords): Doubt | undefined {
  const ofLoad = charge ? soundCharge(known.ofLoad, known) : 0;
  return ofLoad > 0 ? writtenBeside(charge, ofLoad, `this load has ${weighed(ofLoad)}`, ofLoad) : undefined;
}

/** Where only a similar recipe's maximum is known. Up to the charge that stands there, that was asked about. */
function besideSimilar(words: string, known: KnownBesideWords): Doubt | undefined {
  const { similar, ofLoad, loaded = ofLoad } = known;
  if (!similar || known.published || similar.isSettled) return undefined;
  const most = Math.max(mostBehind(similar), loaded);
  // What a manual gives for the load's own powder needs no other one's maximum.
  const charge = readAbove(withoutBook(words, loaded), most, known);
  return charge
    ? { message: `${writtenHere(charge, most)}. ${saidWords(similar)} Is it right for this load?` }
    : undefined;
}

/** "Kestrel was out, used Harrier": no number stands there, and the charge may be too much all the same. */
export function namedDoubt(words: string, known: KnownBesideWords): Doubt | undefined {
  const { of, ofLoad, loaded = ofLoad } = known;
  const named = of && tooMuchOfNamed(words, loaded, of, known);
  if (named) {
    const { shown, own, grains, most } = named;
    const told = most.noted
      ? saidMost(most)
      : `with that no more than ${weighed(most.mostGrains)} is published`;
    return {
      message: `“${shown}” is written here, and ${told}: do not load or fire ${weighed(grains)}. Is it ${own} after all?`,
      kept: `YES, IT IS ${own.toUpperCase()}`,
    };
  }
  const heavier = of && tooMuchForHeavier(words, loaded, of);
  return heavier
    ? {
        message: `“${heavier.shown}” is written here. ${saidWords(heavier.said)} Compare ${weighed(loaded)} with what is published for the heavier one. Is it ${bulletWithWeight(of.recipe)} after all?`,
        kept: `YES, IT IS ${bulletWithWeight(of.recipe).toUpperCase()}`,
      }
    : undefined;
}

/** All that a doubt says, where it stands without its field. */
export const wholeText = ({ message, otherwise = '' }: Doubt): string => `${message} ${otherwise}`.trim();

/** A name that nobody here knows may be a powder, a lot or a friend. */
function unknownDoubt(words: string, known: KnownBesideWords): Doubt | undefined {
  const { of, ofLoad, loaded = ofLoad } = known;
  return of && loaded > 0 && unknownPowderIn(words, of)
    ? sameCharge(words, { ...known, powder: of.recipe.powder })
    : undefined;
}

/** Asked of words that may tell of other rounds than those at which they stand. By it, the account knows the answer again. */
export const heldQuestion = (held: string): string => `Whatever is noted here: is it ${held} in each round?`;

export const ofPowder = (powder = ''): string => powder && ` of ${powder}`;

export const heldText = (grains: number, powder?: string): string => `${weighed(grains)}${ofPowder(powder)}`;

/** What else is in the rounds. */
const partsBeside = ({ of }: KnownBesideWords): string[] => {
  const { bullet, primer, brass, cartridge } = membersOf(of?.recipe);
  return [bullet, of?.bulletName, primer, brass, cartridge].map(textOf);
};

/** Where nothing sound is recorded, a note may be all that tells of a charge: no button says how much it is. */
function otherCharge(words: string, grains: number, answers: KnownBesideWords['answers']): Doubt | undefined {
  const message = `${grains > 0 ? 'This note may tell of another charge' : 'No powder charge is entered, and this note may tell of one'}. If these rounds have it, enter it as the charge, too: only there is it compared with what is published.`;
  return isKept(message, answers, (former) => former === words.trim())
    ? undefined
    : { message, kept: grains > 0 ? 'IT TELLS OF NO OTHER CHARGE' : 'IT TELLS OF NO CHARGE' };
}

/** The question finds no fault: most notes are of something else. So its answer holds for the next one, unless that hints at another charge. */
function sameCharge(words: string, known: KnownBesideWords): Doubt | undefined {
  const { of, ofLoad, loaded = ofLoad, loadedText = weighed(loaded), powder, answers, ownPowders } = known;
  const unknownIn = (text: string) => of && unknownPowderIn(text, of);
  const hintsBy = (judge: typeof mayTellOfCharge) => (text: string) =>
    judge(withoutOwnLabel(text, { of }), powder ? [powder] : [], loaded, partsBeside(known)) ||
    unexplainedAbove(text, known) !== undefined ||
    unknownIn(text) !== undefined ||
    (of !== undefined && namesOtherPowder(text, of, ownPowders));
  const message = heldQuestion(`${loadedText}${ofPowder(powder)}`);
  const isAnswered = (former: string) =>
    unknownIn(former) === unknownIn(words) &&
    isAnsweredBy(former, words, hintsBy(mayTellOfCharge), hintsBy(tellsOfCharge));
  if (soundCharge(loaded, known) === 0) return otherCharge(words, loaded, answers);
  return isKept(message, answers, isAnswered)
    ? undefined
    : {
        message,
        // Whoever took the wrong tin may have loaded as much: the answer names the powder, too.
        kept: `YES, ${loadedText}${ofPowder(powder)}`.toUpperCase(),
        otherwise:
          'If not, name each powder under Powder. Once this is saved, MY WORKSPACE has that field, too.',
        isAnsweredBy: isAnswered,
      };
}

/** Why words look as if the rounds held more than is published, or than their record says. */
export function moreWrittenDoubt(words: string, known: KnownBesideWords): Doubt | undefined {
  const { ofLoad } = known;
  const tooMuch = [aboveMostDoubt(words, known), namedDoubt(words, known)].filter(
    (doubt) => doubt !== undefined,
  );
  // Whoever keeps the words answers all that was said of them: neither may hide the other.
  const [first, second] = tooMuch;
  if (first && second) {
    const message = [first.otherwise, first.message, second.message].filter(Boolean).join(' ');
    return { message, kept: second.kept };
  }
  if (first) return first;
  return (
    (ofLoad > 0 ? besideOwn(readAbove(words, ofLoad, known), known) : undefined) ?? unknownDoubt(words, known)
  );
}

/** Why words look as if the rounds had more than they may, whoever says how much that is. */
export function aboveMostDoubt(words: string, known: KnownBesideWords): Doubt | undefined {
  const { ofLoad, loaded = ofLoad, otherPowders } = known;
  const written = writtenAbove([words], { ...known, loaded });
  if (!written) return besideSimilar(words, known);
  const { charge, most } = written;
  const isOfOther = otherPowders?.some((other) => other === most);
  const compared = saidMost(isOfOther ? most : { ...most, powder: '' });
  if (!most.noted) return writtenBeside(charge, most.mostGrains, compared, soundCharge(loaded, known));
  const told = `“${charge}” is written here, and ${compared}.`;
  if (loaded <= 0) return { message: `${told} Is it right?` };
  // Asked whether so much is right for these rounds, whoever keeps the words would overrule the maximum.
  const question = sameCharge(words, known);
  return question && { ...question, otherwise: `${told} If that is in them, enter it as the charge.` };
}

/**
 * The same of a name, also where it says less: whoever takes a box by its name goes by that. While nobody has said how many rounds there are, a
 * number in it may be that: it is asked about where the batch is shown.
 */
export const nameDoubt = (name: string, known: KnownBesideWords): Doubt | undefined =>
  namedValueDoubt(name, known) ?? (known.roundCount === null ? undefined : unexplainedQuestion(name, known));

/** The same of a value with its own name: that explains a number, unless it speaks of powder. */
export const namedValueDoubt = (told: string, known: KnownBesideWords): Doubt | undefined =>
  moreWrittenDoubt(told, { ...known, loaded: known.ofLoad }) ??
  (known.ofLoad > 0 ? besideOwn(chargeBeside(told, known.ofLoad, besideWords(known)), known) : undefined) ??
  formerPowderDoubt(told, known) ??
  besideLittle(told, known);

/** Nobody adds more to a charge at once. */
const FEW_GRAINS = 4;
const OF_STEPS = new RegExp(STEP, 'iu');
const isOfMore = (words: string): boolean => !OF_STEPS.test(words) && !BELOW.test(words);

/** "1 gr ekstra": so little is no charge, and may come on top of one in any language. */
const besideLittle = (words: string, known: KnownBesideWords): Doubt | undefined =>
  weightsIn(withoutTolerances(words)).some(({ grains, isOther }) => !isOther && grains < FEW_GRAINS) &&
  isOfMore(words)
    ? sameChargeQuestion(words, known)
    : undefined;

/** A name that tells of the powder that the load had until now. */
function formerPowderDoubt(name: string, { ofOther, powder = '' }: KnownBesideWords): Doubt | undefined {
  if (ofOther?.part !== 'powder') return undefined;
  const named = powdersNamedIn(name, [ofOther.name, powder].filter(Boolean));
  return named.includes(ofOther.name) && !named.includes(powder)
    ? {
        message: `${ofOther.name} was this load’s powder until now, and its name still says so. Is it right?`,
      }
    : undefined;
}

/** Notes may tell of other charges, but of none above the published maximum without a second look. */
export function notesDoubt(notes: string, known: KnownBesideWords): Doubt | undefined {
  const { own, above } = partedNotes(notes, known);
  const doubt = moreWrittenDoubt(own, { ...known, ofLoad: 0, loaded: known.ofLoad });
  return above
    ? { message: [doubt?.message, `${aboveForOther(above)}. Is it right?`].filter(Boolean).join(' ') }
    : doubt;
}

/** Notes on rounds that are loaded: what they weigh there is read as what is in them. */
function loadedWordsDoubt(words: string, known: KnownBesideWords): Doubt | undefined {
  const ofLoading = { ...known, of: known.of && { ...known.of, isOfLoading: true } };
  const ofRounds = withoutBook(words, known.loaded ?? known.ofLoad);
  return notesDoubt(words, ofLoading) ?? moreWrittenDoubt(ofRounds, { ...ofLoading, onlyWithUnit: true });
}

/**
 * “A heaped scoop each”: no rule adds up what people write of powder. So whoever notes what may be of that beside a charge with a known
 * maximum says that it is this charge all the same. All other notes are only shown there: a question that always comes is answered unread.
 */
export function sameChargeQuestion(notes: string, known: KnownBesideWords): Doubt | undefined {
  const { ofLoad, loaded = ofLoad, powder } = known;
  const told = withoutOwnLabel(withoutBook(notes, loaded), known);
  return (
    unexplainedQuestion(notes, known) ??
    (mayTellOfCharge(told, powder ? [powder] : [], loaded, [...partsBeside(known), ...sourcesIn(notes)])
      ? besideMaximum(notes, known)
      : undefined)
  );
}

/** The same of a number that only its owner can explain. */
export function unexplainedQuestion(words: string, known: KnownBesideWords): Doubt | undefined {
  const { ofLoad, loaded = ofLoad } = known;
  const number =
    loaded > 0 ? unexplainedAbove(withoutBook(partedNotes(words, known).own, loaded), known) : undefined;
  const question = number && sameCharge(words, known);
  return question ? { ...question, otherwise: aboveAsCharge(number) } : undefined;
}

/** The same of words that surely tell of powder. */
export function besideMaximum(words: string, known: KnownBesideWords): Doubt | undefined {
  const { ofLoad, loaded = ofLoad } = known;
  return loaded > 0 && mostFor(known).length > 0 ? sameCharge(words, known) : undefined;
}

/** “1 gr more than last time”: whoever writes so may have left the charge as it was last time. */
const addedQuestion = (notes: string, known: KnownBesideWords): Doubt | undefined => {
  const { ofLoad, loaded = ofLoad } = known;
  return loaded > 0 && tooMuchMore(notes, loaded, { loaded }) ? sameCharge(notes, known) : undefined;
};

/** “2.5 over my old 55”: where no charge is recorded, a note may be all that tells of one, and no rule can add up what it says. */
const unsaidChargeQuestion = (notes: string, known: KnownBesideWords): Doubt | undefined => {
  const { ofLoad, loaded = ofLoad, powder, answers } = known;
  const mayTell = () =>
    mayTellOfCharge(notes, powder ? [powder] : [], 0, partsBeside(known)) ||
    unexplainedAbove(notes, known) !== undefined;
  return loaded <= 0 && mostFor(known).length > 0 && mayTell()
    ? otherCharge(notes, loaded, answers)
    : undefined;
};

/** “Wrong tin, this is S321”: whatever words stand around it, another powder’s name may tell what is in the rounds. */
const otherPowderQuestion = (notes: string, known: KnownBesideWords): Doubt | undefined => {
  const { of, ofLoad, loaded = ofLoad, ownPowders } = known;
  return of && loaded > 0 && namesOtherPowder(notes, of, ownPowders) ? sameCharge(notes, known) : undefined;
};

/** Behind the question, the answer that it isn't so. */
export const NOT_SO = ' No.';

/** Notes on rounds, which may hold something else than their record says. Whoever can't correct that yet says so, and keeps the note. */
export function roundsNoteDoubt(notes: string, known: KnownBesideWords): Doubt | undefined {
  const doubt =
    loadedWordsDoubt(notes, known) ??
    sameChargeQuestion(notes, known) ??
    otherPowderQuestion(notes, known) ??
    addedQuestion(notes, known) ??
    unsaidChargeQuestion(notes, known);
  if (!doubt?.isAnsweredBy) return doubt;
  const notSo = doubt.message + NOT_SO;
  return isKept(notSo, known.answers, (former) => former === notes.trim())
    ? undefined
    : { ...doubt, answers: [{ label: 'NO, NOT IN EACH', keeps: [notSo] }] };
}

/** Bought rounds have neither a charge nor a powder that anybody knows. */
const isHandloaded = (notes: string, { powder, of }: KnownBesideWords): boolean =>
  Boolean(powder) ||
  powdersNamedIn(notes, of?.publishedCharges.map((published) => published.powder) ?? []).length > 0;

/** What a load's notes say of its own rounds, and not of another powder. */
const saidOfOwn = (notes: string, known: KnownBesideWords): string => {
  const { powder = '', powderNames = [], ownPowders = [] } = known;
  const called = [powder, ...powderNames];
  return saidOfPowders(partedNotes(notes, known).own, [...called, ...ownPowders], powder !== '')
    .filter(({ said, named }) => {
      const surely = named.filter((name) => isNamedItself(said, name));
      return (
        surely.length === 0 ||
        surely.some((name) => called.some((own) => powderKinship(name, own) === 'same'))
      );
    })
    .map(({ said }) => said)
    .join('');
};

/** What stands at a load whose own notes tell a lower maximum, until somebody has called its charge right; then, what they have overruled. */
export function ownMaximumNotice(
  notes: string,
  known: KnownBesideWords,
): { told: string; question?: WordsNotice; overruled?: string } | undefined {
  const { ofLoad, powder, answers } = known;
  const maximum = lowerInOwnNotes(notes, saidOfOwn(notes, known), known);
  if (!maximum) return undefined;
  const { shown } = maximum;
  const told = `“${shown}” is written here, and this load has ${heldText(ofLoad, powder)}.`;
  const message = `${told} Is ${weighed(ofLoad)} right all the same?`;
  if (isKept(message, answers, () => true)) return { told, overruled: overruledText(ofLoad, shown) };
  return maximum.among && known.of
    ? {
        told,
        question: {
          words: notes,
          ...whichIsMost(`“${shortened(maximum.noted.words)}” is written here.`, maximum.among, known.of),
        },
      }
    : { told, question: { words: notes, message, kept: overruling(ofLoad, maximum) } };
}

/** Whoever keeps such a note has said that the note is right, and nothing of the charge. */
function ownMaximumDoubt(notes: string, known: KnownBesideWords): Doubt | undefined {
  const { told, question } = ownMaximumNotice(notes, known) ?? {};
  if (question?.answers) return { message: question.message, answers: question.answers };
  return (
    question && {
      message: `${told} Keep the note? The load then warns of its charge.`,
      kept: 'KEEP THE NOTE',
    }
  );
}

/** "Book max 465 gr" would hold no charge to anything. */
function slippedMaximumDoubt(
  notes: string,
  { ofLoad, bulletWeightGrains }: KnownBesideWords,
): Doubt | undefined {
  const slipped = slippedMaximumIn(notes, ofLoad, bulletWeightGrains);
  return (
    slipped && {
      message: `“${slipped.shown}” is written here, which is far more than such a round takes. Is the point in its place?`,
      kept: 'YES, KEEP THE NOTE',
    }
  );
}

/** Notes on a load: rounds are made by them, and many write there what their manual says. */
export function loadNotesDoubt(notes: string, known: KnownBesideWords): Doubt | undefined {
  const own = saidOfOwn(notes, known);
  const doubt =
    keptMaximumDoubt(notes, known) ??
    notesDoubt(notes, known) ??
    ownMaximumDoubt(notes, known) ??
    slippedMaximumDoubt(notes, known);
  // Whoever has said which of its numbers is the most has said what they are.
  if (!doubt && isExplained(notes, known.answers)) return unexplainedQuestion(own, known);
  return (
    doubt ??
    sameChargeQuestion(own, known) ??
    (isHandloaded(own, known) ? unsaidChargeQuestion(own, known) : undefined)
  );
}

/** What stands at a load in place of a part's name: “Lapua, filled with N140” tells what is in the rounds as any note does. */
export const asPartName = <Known extends Pick<KnownBesideWords, 'of' | 'onlyWithUnit'>>(
  known: Known,
): Known => ({ ...known, onlyWithUnit: true, of: known.of && { ...known.of, isPartName: true } });

export const partWordsDoubt = (name: string, known: KnownBesideWords): Doubt | undefined =>
  moreWrittenDoubt(name, asPartName(known));

/** Words where hardly anybody writes a charge: only a weight with its unit is taken for one. */
export const roundsWeightDoubt = (words: string, known: KnownBesideWords): Doubt | undefined =>
  // Hundreds of rounds have hardly anything but numbers.
  /\p{L}/u.test(words)
    ? (loadedWordsDoubt(words, { ...known, onlyWithUnit: true }) ?? besideLittle(words, known))
    : undefined;

/** What a name is read beside: the charge that is shown and printed with it, and names that nobody is asked about again. */
type BesideName = Partial<KnownBesideWords>;

/** "Reloder 26" is a powder, and "Reloder 26, use 77" tells a charge beside it. */
const withoutNames = (text: string, names: readonly string[]): string =>
  names
    .map(bareWords)
    .filter((name) => /\p{L}/u.test(name))
    .sort((one, other) => other.length - one.length)
    .reduce((rest, name) => rest.replaceAll(name, ' '), bareWords(text));

const bareWords = (text: string): string => text.trim().toLowerCase();

/**
 * Whatever a powder, bullet, primer, case or lot is called is shown and printed beside the charge. There, "215M, load 77.0" is read as one: so
 * is each number between the maximum and what a case holds that nothing else explains.
 */
export function numberDoubt(
  name: string,
  known: BesideName,
  names: readonly string[] = [],
): Doubt | undefined {
  const [most] = mostFor(known);
  if (!most) return undefined;
  const { bulletWeightGrains: bulletGrains, of } = known;
  const readIn = (text: string) => chargeAbove(text, most.mostGrains, { bulletGrains });
  // Hardly any name has such a number, and there may be many names.
  const charge = readIn(name);
  if (!charge) return undefined;
  const told = of?.publishedCharges.flatMap(({ powder, isUnsaved }) => (isUnsaved ? [] : powder)) ?? [];
  return partOfName(readIn(withoutNames(name, [...names, ...told])));
}

/** Why the name of a primer or case looks as if a charge stood there: at the bench, it would be read as the load's own. */
export const partDoubt = (
  name: string,
  known: BesideName = {},
  names?: readonly string[],
): Doubt | undefined => partOfName(weightsIn(name)[0]?.shown) ?? numberDoubt(name, known, names);

/**
 * Hardly any powder has a decimal in its name, and none a second number that stands by itself: "H4350 43.0", "N150 44". No charge
 * begins with a zero, or is so small: "D073.6" and "StaBall 6.5" are powders.
 */
const CHARGE_IN_POWDER = /(?<!\d)(?!0\d)\d{2,}[.,]\d+|(?<=\d\s+)\d{2}(?=\s*$)/;

/** The same of a powder, beside which a bare number is read as its charge. */
export const powderDoubt: typeof partDoubt = (name, known, names) =>
  partDoubt(name, known, names) ?? partOfName(name.match(CHARGE_IN_POWDER)?.[0]);

const partOfName = (charge: string | undefined): Doubt | undefined =>
  charge
    ? {
        message: `“${charge}” reads like a powder charge, which has a field of its own. Is it part of the name?`,
      }
    : undefined;
