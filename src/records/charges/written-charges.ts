import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { remembered, rememberedText } from '../../shared/remembered';
import { membersOf, textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { Counted, Doubt, FormField } from '../../ui/form/fields';
import { isSameCartridge } from '../cartridges/same-cartridge';
import { type Bullet, isCalledIn, isOneBullet, weightsInName } from '../parts/bullet-names';
import { bulletOf } from '../parts/surely-called';
import type { RifleProfile } from '../record-types';
import { loadCountedAs, mostOfAny, toldAside } from './counted-as';
import { knownCharge, knownInAccount, type Maxima, type Recipe } from './known-charge';
import { roundsOf } from './maximum-in-words';
import { loadsNamedIn } from './named-loads';
import { phrasesIn, powdersNamedIn } from './names/powders-in-words';
import { whichPowder } from './names/which-powder';
import { clausesAround } from './numbers/around';
import { lastNamed } from './numbers/charge-names';
import { chargeBeside } from './numbers/charge-words';
import { withDigits } from './numbers/numbers-in-words';
import type { WrittenNumber } from './numbers/written-numbers';
import { withUnit } from './numbers/written-values';
import { isPublishedFor } from './published/counting-maxima';
import type { PublishedCharge } from './published/published-charges';
import { ANY_OTHER_RIFLE, publishedInRifle } from './published/rifle-maxima';
import {
  aboveDoubt,
  aboveNotice,
  type KnownBesideWords,
  maximumNamed,
  mostFor,
  nameDoubt,
  notesDoubt,
  writtenAbove,
} from './words';

// Rifles, parts, tools and their settings have no charge of their own. What is written there may still be loaded by.

/** What the words are about: a load, whatever is loaded for a rifle, or anything. */
export interface Subject {
  load?: Recipe;
  rifle?: Pick<RifleProfile, 'id' | 'caliber'>;
  /** Of that rifle: what is written at it, or thrown for it, is for these. */
  loads?: readonly Pick<Recipe, 'powder' | 'bullet' | 'bulletWeightGrains'>[];
  /** It may name the powder. */
  title: string;
  /** Of a powder itself: what is published for others says nothing of it. */
  powder?: string;
  /** Of a bullet itself: its weight is no charge. */
  bullet?: Bullet;
  /** Rounds are made by it: it should say what its load does. */
  isSetting?: boolean;
  /** What a tool for powder should throw or weigh: 0 where no load says so, undefined of any other tool. */
  thrownGrains?: number;
}

/** Whatever a number is called there, it is a charge if it may be one: no table has that word in all languages. */
const throwsPowder = ({ thrownGrains }: Subject): boolean => thrownGrains !== undefined;

const TENTHS = /^\d+[.,]\d$/;

/** A tin has other numbers of its own, such as its lot and its price. Charges have one tenth: "6,5x55 43,5". */
const isOfTin = ({ powder }: Subject, { shown }: WrittenNumber): boolean => !!powder && TENTHS.test(shown);

/** Those that the words name, where they name any. */
function namedOf<Each>(all: readonly Each[], isNamed: (each: Each) => boolean): readonly Each[] {
  const named = all.filter(isNamed);
  return named.length > 0 ? named : all;
}

/** "6.5 Creedmoor Ackley Improved" */
const LONGEST_CARTRIDGE = 4;

interface RoundsAbout {
  published: readonly PublishedCharge[];
  /** Nothing says for which rounds the words are: they may tell of something else. */
  areAny: boolean;
}

/** What is published for the rounds that words may be about: those of their rifle, or of the cartridge, powder and bullet that they name. */
function publishedAbout(
  words: string,
  { rifle, loads = [], powder: own = '', bullet }: Subject,
  publishedCharges: readonly PublishedCharge[],
): RoundsAbout {
  const phrases = phrasesIn(words, LONGEST_CARTRIDGE);
  const isCartridge = rememberedText((cartridge) =>
    phrases.some(({ phrase }) => isSameCartridge(phrase, cartridge)),
  );
  const inCase = rifle
    ? publishedCharges.filter(isPublishedFor(rifle.id, rifle.caliber))
    : namedOf(publishedCharges, ({ cartridge }) => isCartridge(cartridge));
  const published = inCase.map((said) => said.powder);
  const powders =
    [words, loads.map((load) => load.powder).join(', ')]
      .map((text) => powdersNamedIn(text, published))
      .find((named) => named.length > 0) ?? [];
  const isOwn = own !== '' && powders.length === 0 ? whichPowder(own) : undefined;
  const ofPowder = isOwn ? inCase.filter((said) => !['other', 'apart'].includes(isOwn(said))) : inCase;
  const weights = weightsInName(words);
  const naming: readonly ((said: PublishedCharge) => boolean)[] = [
    ({ powder }) => powders.includes(powder),
    (said) => !!bullet && isOneBullet(said, bullet),
    // That of "N 140" is no bullet's.
    ({ bulletWeightGrains: weight, powder }) => weights.includes(weight) && !powder.includes(String(weight)),
    (said) => isCalledIn(words, said),
    (said) => loads.some((load) => isOneBullet(said, bulletOf(load))),
  ];
  // Its owner may have been asked about a draft and said no.
  const narrowing = [...naming, ({ isUnsaved }: PublishedCharge) => !isUnsaved];
  return {
    published: narrowing.reduce(namedOf, ofPowder),
    areAny:
      !rifle &&
      !isOwn &&
      !inCase.some((said) => isCartridge(said.cartridge) || naming.some((is) => is(said))),
  };
}

/** "46 N140", "favourite load 46", "Match 46,0" and "46,0 / 168 / 71,0" tell of rounds wherever they stand. */
const tellsOfRounds =
  (known: readonly PublishedCharge[]) =>
  ({ before, shown, behind }: WrittenNumber): boolean =>
    lastNamed(before) === 'charge' ||
    (TENTHS.test(shown) && known.some((said) => isCalledIn(clausesAround({ before, behind })[0], said))) ||
    weightsInName(`${before} / ${behind}`.replaceAll('/', ' ')).some((weight) =>
      known.some(({ bulletWeightGrains }) => bulletWeightGrains === weight),
    ) ||
    powdersNamedIn(
      before + shown + behind,
      known.map(({ powder }) => powder),
    ).length > 0;

/** Where several tell of the same rounds, one of them counts: a friend's book may give more than the own one. */
const isCountingAmong = remembered((known: readonly PublishedCharge[]) =>
  remembered(
    (said: PublishedCharge): boolean =>
      knownCharge({ ...said, powderChargeGrains: 0 }, known).published?.mostGrains === said.mostGrains,
  ),
);

/** By which words are judged: what is published, and for which loads they may be. */
type Known = Maxima & Partial<Pick<LocalData, 'loads'>>;

/** The highest maximum first, as what is above that is too much for all rounds; then the others, from the lowest on. */
function highestFirst<Each>(
  all: readonly Each[],
  mostOf: (each: Each) => number,
): [Each, ...Each[]] | undefined {
  const lower = [...all].sort((one, other) => mostOf(one) - mostOf(other));
  const highest = lower.pop();
  return highest && [highest, ...lower];
}

/**
 * What such words are held to: the first of these surely, where neither a load nor its name tells for which rounds they are, and the others perhaps.
 * None can stand for all: beside what a small case takes, the charge of a large one looks like no charge.
 */
function heldTo(
  words: string,
  about: Subject,
  maxima: Known,
): readonly [KnownBesideWords, ...KnownBesideWords[]] {
  const { load, title, powder, bullet } = about;
  const known = publishedInRifle(maxima.publishedCharges, about.rifle?.id ?? ANY_OTHER_RIFLE);
  const tells = tellsOfRounds(known);
  const isOfRounds = (at: WrittenNumber) => throwsPowder(about) || isOfTin(about, at) || tells(at);
  if (load) return [{ ...knownInAccount(load, maxima), onlyWithUnit: !throwsPowder(about), isOfRounds }];
  const text = `${title} ${words}`;
  // What they may say of a load's own charge is asked where that is chosen.
  const anywhere = { ofLoad: 0, onlyWithUnit: true, isOfRounds };
  const named = loadsNamedIn(text, maxima.loads ?? [])
    .map((each) => ({
      ...knownInAccount(each, maxima),
      ...anywhere,
      isOfRounds: (at: WrittenNumber) =>
        isOfRounds(at) || (TENTHS.test(at.shown) && loadsNamedIn(clausesAround(at)[0], [each]).length > 0),
    }))
    .filter(mostFor);
  const ofNamed = highestFirst(named, (each) => mostFor(each)?.mostGrains ?? 0);
  if (ofNamed) return ofNamed;
  const beside = { powder, bulletWeightGrains: bullet?.bulletWeightGrains, ...anywhere };
  const { published, areAny } = publishedAbout(text, about, known);
  const counting = highestFirst(published.filter(isCountingAmong(known)), ({ mostGrains }) => mostGrains);
  if (!counting) return [beside];
  const [highest, ...others] = counting;
  const lower = others.filter(({ mostGrains }) => mostGrains < highest.mostGrains);
  // Whoever reads only the number would take it for that of rounds that may have less.
  const ofRounds = lower.length > 0 ? 'any of the rounds that this may be about' : undefined;
  return [
    { ...beside, published: { ...highest, ofRounds } },
    ...(areAny ? [] : lower.map((said) => ({ ...beside, published: { ...said, ofRounds: roundsOf(said) } }))),
  ];
}

/** Why words look as if they gave more powder than they may. */
export function writtenDoubt(words: string, subject: Subject, maxima: Known): Doubt | undefined {
  // Most words tell of no weight at all, and which powder they name isn't soon seen.
  if (!/\d/.test(withDigits(words))) return undefined;
  const [surely, ...perhaps] = heldTo(words, subject, maxima);
  const doubt =
    (subject.isSetting ? nameDoubt : notesDoubt)(words, surely) ??
    perhaps.map((known) => aboveDoubt(words, known)).find(Boolean);
  if (!doubt?.isFault) return doubt;
  // What a measure throws is no charge of its load: whoever keeps it says nothing of that, and is warned for as long as it stands there.
  const { kept: _, isFault: __, ...asked } = doubt;
  return asked;
}

/** What stands at a record whose words give more than is published by now; empty below it. */
export function writtenNotice(words: readonly string[], subject: Subject, maxima: Known): string {
  const numbered = words.filter((text) => /\d/.test(withDigits(text)));
  if (numbered.length === 0) return '';
  // It stands there for good, so only what is surely too much is told.
  const [surely] = heldTo(numbered.join(' '), subject, maxima);
  const above = writtenAbove(numbered, surely);
  if (above) return aboveNotice(above);
  return subject.isSetting ? unlikeItsLoad(numbered, subject.load) : '';
}

/** A tool that was set for a load keeps saying so when the load gets another charge. */
function unlikeItsLoad(words: readonly string[], load: Recipe | undefined): string {
  const grains = load?.powderChargeGrains;
  const beside = { bulletGrains: load?.bulletWeightGrains, onlyWithUnit: true };
  const written = grains && words.map((text) => chargeBeside(text, grains, beside)).find(Boolean);
  return written
    ? `“${written}” is written here, and its load has ${weighed(grains)} by now. Do not load by that before you have compared both.`
    : '';
}

/** What a form's words are looked at beside. Those about a bullet tell of its weight. */
export interface SeenWords {
  about: Subject | undefined;
  maxima: Known;
}

/** The same of a value, with its unit and name. */
export const writtenValueDoubt = (
  value: string,
  seen: object,
  about: Subject,
  maxima: Known,
): Doubt | undefined => {
  const told = withUnit(value, seen, about.thrownGrains);
  const title = textOf(membersOf(seen).title);
  if (!told) return undefined;
  const maximum = maximumNamed(title);
  return (
    writtenDoubt(`${title} ${told}`.trim(), about, maxima) ??
    (maximum ? writtenDoubt(`${maximum} ${told}`, about, maxima) : undefined)
  );
};

/** What stands beside words that are about one load, rifle or powder. A die is set to no charge: only notes on that may tell of one. */
export function countedAbout(
  about: Subject,
  maxima: Known,
  { multiline }: Pick<FormField, 'multiline'>,
): Counted | undefined {
  const { load, rifle, powder, isSetting } = about;
  if (load && (multiline || !isSetting || throwsPowder(about)))
    return toldAside(loadCountedAs(knownInAccount(load, maxima), 'The rounds of this load count'));
  const these = rifle ? 'the rounds of this rifle' : powder && 'rounds with this powder';
  if (load || !these || !multiline) return undefined;
  return mostOfAny(
    these,
    heldTo('', about, maxima).flatMap((known) => mostFor(known)?.mostGrains ?? []),
  );
}

type Judge = (text: string, seen: object, ...beside: [Subject, Known]) => Doubt | undefined;

/** A text in which somebody may write a charge. */
export const heldToPublished = <Key extends string, Line extends FormField<Key, string>>(
  line: Line,
  judge: Judge = (text, _, ...beside) => writtenDoubt(text, ...beside),
): Line => ({
  ...line,
  doubt: (text: string, seen: SeenWords) => seen.about && judge(text, seen, seen.about, seen.maxima),
  counted: (seen: SeenWords) => seen.about && countedAbout(seen.about, seen.maxima, line),
});

/** Words, and why they look as if they gave another charge. */
export interface DoubtedWords {
  text: string;
  doubt: string;
  /** What the button says by which they stay, where the doubt is about something else: "YES, IT IS H4350". */
  kept?: string;
}

/** Asked once of all that is kept together. The form that they were typed into may be far away: they are shown with it. */
export function keepQuestion(...written: readonly DoubtedWords[]): Question {
  const [kept, ...others] = new Set(written.map((words) => words.kept));
  const doubts = [...new Set(written.map(({ doubt }) => doubt))];
  const quoted = (of: string) =>
    written.flatMap(({ text, doubt }) => (doubt === of ? `“${text.trim()}”` : [])).join('\n');
  return {
    title: 'Keep these words?',
    message: doubts.map((doubt) => `${quoted(doubt)}\n${doubt}`).join('\n\n'),
    confirm: (others.length === 0 && kept) || 'YES, KEEP THEM',
    cancel: 'CHANGE THEM',
    isDestructive: true,
    isCancelFirst: true,
  };
}
