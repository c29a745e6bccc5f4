import type { Question } from '../../core/asking';
import { membersOf, textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { Doubt, FormField } from '../../ui/form/fields';
import { isOneBullet, isWeighedIn } from '../parts/bullet-names';
import type { RifleProfile } from '../record-types';
import { type KnownCharge, knownInAccount, type Maxima, type Recipe } from './known-charge';
import { aboveNotice, writtenAbove } from './most-for-rounds';
import {
  isNamedItself,
  partsOfName,
  phrasesIn,
  powderKinship,
  powdersNamedIn,
  saidOfPowders,
} from './names/powder-names';
import { withoutBook } from './notes/lower-maximum';
import { type Barrel, barrelsOf, greatestFor, type NamedRifle, saidOfBarrels } from './notes/named-barrels';
import { notedFor } from './notes/noted-below';
import { numberNamed } from './numbers/charge-names';
import { chargeBeside } from './numbers/charge-words';
import { isOwnMeasure, withoutOwnMeasures } from './numbers/own-measures';
import { weightsIn } from './numbers/weights-in-words';
import { withUnit } from './numbers/written-values';
import { countingFor, isPublishedFor } from './published/counting-maxima';
import type { PublishedCharge } from './published/published-charges';
import { unnamedPowderQuestion } from './unnamed-powder';
import { besideMaximum, moreWrittenDoubt, notesDoubt } from './words-doubts';

// Rifles, parts, tools and their settings have no charge of their own. What is written there may still be loaded by.

/** What the words are about: a load, whatever is loaded for a rifle, or anything. */
export interface Subject {
  /** Of its record: what is noted there is asked about there. */
  id?: string;
  load?: Recipe;
  rifle?: Pick<RifleProfile, 'id' | 'caliber'>;
  /** Rounds are made by it. A tool is set to bare numbers; elsewhere only a weight with its unit is taken for a charge. */
  isSetting?: boolean;
  /** The tool has nothing to do with powder: only a number may be a charge there. */
  isWithoutPowder?: boolean;
  /** The tool throws or weighs powder. */
  isOfPowder?: boolean;
  /** The words are somebody's notes, and no name or number of the thing itself. */
  isNotes?: boolean;
  /** What their owner loads for: they may name one of these. */
  rifles?: readonly NamedRifle[];
  /** Weights at a bullet are its own: only one beside a powder is a charge. */
  isBullet?: boolean;
  /** The powder itself: what is published for another one says nothing of it, unless the words name that. */
  isPowder?: boolean;
  /** It may name the powder. */
  title: string;
}

/** The entries that the words are about by name; all of them where they name none. */
function namedIn<Said>(said: readonly Said[], isNamed: (each: Said) => boolean): readonly Said[] {
  const named = said.filter(isNamed);
  return named.length > 0 ? named : said;
}

/** A powder without its number is what a load's notes call it, too: "Harrier" may be any Harrier. */
function powdersMeantIn(text: string, powders: readonly string[]): string[] {
  const named = powdersNamedIn(text, powders);
  if (named.length > 0) return named;
  const written = new Set(phrasesIn(text, 2).map(({ bare }) => bare));
  return [...new Set(powders)].filter((powder) => partsOfName(powder).some((part) => written.has(part)));
}

interface Told {
  said: string;
  known: KnownCharge;
}

const NO_PLANS: readonly PublishedCharge[] = [];

/**
 * What was noted of each powder that words name, as a plan would say it. Nothing tells which bullet is meant: only what is more than was noted
 * for any of them is too much.
 */
function notedInWords(
  words: string,
  { id = '', rifle, rifles = [], isBullet = false, isSetting = false, title }: Subject,
  { notedMaxima: maxima, confirmedChanges: answers }: Maxima,
): PublishedCharge[] {
  const noted = maxima.flatMap(({ recordId, powder }) => (recordId !== id && powder ? powder : []));
  const named = noted.length > 0 ? powdersMeantIn(words, noted) : [];
  // A measure that is set to "Drop 47.5 gr" throws any of them.
  const powders = named.length === 0 && isSetting ? [...new Set(noted)] : named;
  const own = rifle ? [{ id: rifle.id, name: '', caliber: rifle.caliber }] : rifles;
  const barrels = own.length > 0 ? barrelsOf(own, NO_PLANS) : [{ rifleId: '', cartridge: '' }];
  return powders.flatMap((powder) =>
    barrels.flatMap(({ rifleId, cartridge }) => {
      const rounds = { rifleId, cartridge, powder, bullet: isBullet ? title : '', bulletWeightGrains: 0 };
      const of = { recipe: { ...rounds, powderChargeGrains: 0 }, publishedCharges: NO_PLANS };
      const greatest = notedFor({ of, maxima, answers, ownIds: [id] }).at(-1);
      return greatest ? { ...rounds, ...greatest, planId: '', plan: '' } : [];
    }),
  );
}

const isForAny = (named: readonly Barrel[]) => (published: PublishedCharge) =>
  named.some(({ rifleId, cartridge }) => isPublishedFor(rifleId, cartridge)(published));

/** What is published for these powders. Of several, the lowest is told. */
function heldTo(
  said: string,
  powders: readonly string[],
  words: string,
  { rifle, rifles = [], isSetting = false, isOfPowder = false, isBullet = false, title }: Subject,
  publishedCharges: readonly PublishedCharge[],
): Told[] {
  // A plan that names no powder may mean this one.
  const isPowderNamed = ({ powder }: PublishedCharge) => (powder ? powders.includes(powder) : !isBullet);
  const ofPowders = publishedCharges.filter(isPowderNamed);
  const onlyWithUnit = !isSetting || !(rifle || isOfPowder);
  const beside = (held: readonly PublishedCharge[], saidOf = (_: PublishedCharge) => said): Told[] =>
    [...held]
      .sort((a, b) => a.mostGrains - b.mostGrains)
      .map((published) => ({
        said: saidOf(published),
        known: { ...published, published, ofLoad: 0, onlyWithUnit },
      }));
  if (rifle) return beside(namedIn(publishedCharges, isPowderNamed));

  const barrels = barrelsOf(rifles, ofPowders);
  const ofBarrels = saidOfBarrels(said, barrels, powders);
  // "Kestrel: PRC 50, 308 44" gives each cartridge its own charge, and the powder's name stands there once.
  if (ofBarrels.length > 1 && ofBarrels.every((each) => /\d/.test(each.said))) {
    return ofBarrels.flatMap(({ said: ofBarrel, named = [] }) =>
      beside(ofPowders.filter(isForAny(named)), ({ powder }) => `${powder || powders[0]}: ${ofBarrel}`),
    );
  }
  const isItself = (published: PublishedCharge) =>
    isBullet
      ? isOneBullet(published, { bullet: title, bulletWeightGrains: 0 })
      : isWeighedIn(words, published);
  // Of a cartridge for which nothing is published, the others tell nothing.
  const barrelsSaid = saidOfBarrels(words, barrels).flatMap(({ named }) => (named ? [named] : []));
  const ofNamed = barrelsSaid.length > 0 ? ofPowders.filter(isForAny(barrelsSaid.flat())) : ofPowders;
  return beside(namedIn(ofNamed, isItself));
}

/**
 * No case takes more than the greatest maximum of its cartridge, whichever powder is meant. Where a rifle has its notes, and powder is
 * thrown or weighed, a bare number may be so much, too.
 */
function heldToGreatest(
  texts: readonly string[],
  { rifle, rifles = [], title, isSetting = false, isOfPowder = false, isNotes = false }: Subject,
  publishedCharges: readonly PublishedCharge[],
  powderNames: readonly string[],
): Told[] {
  const mayBeBare = rifle !== undefined || isOfPowder;
  if (!isSetting && !(isNotes && mayBeBare)) return [];
  const barrels = barrelsOf(rifles, publishedCharges);
  const own = rifle && { rifleId: rifle.id, cartridge: rifle.caliber };
  const ofTitle = rifle ? undefined : saidOfBarrels(title, barrels)[0]?.named;
  return texts.flatMap((text) => {
    const onlyWithUnit = !mayBeBare || (isSetting && isOwnMeasure(title, text));
    const told = saidOfBarrels(isNotes ? withoutOwnMeasures(text) : text, barrels, powderNames);
    return told.flatMap(({ said: words, named: ofWords }) => {
      const named = ofWords ?? ofTitle;
      // Beside a cartridge, a number is what that is loaded with.
      const said = ofWords ? `load: ${words.replace(/^[^\p{L}\d]+/u, '')}` : words;
      const ofNamed = named && greatestFor(named, publishedCharges);
      // Of a cartridge for which nothing is published, the others tell nothing.
      const isUnknown = !own && named && !ofNamed;
      const ofAny = isUnknown ? undefined : greatestFor(own ? [own] : barrels, publishedCharges);
      return [ofNamed, ofAny].flatMap((published) =>
        published ? { said, known: { published, powderNames, ofLoad: 0, onlyWithUnit } } : [],
      );
    });
  });
}

/** What a bullet's name says that it weighs, which is more than its powder does: that has a lone weight beside it. */
function weightNamed(title: string, powders: readonly string[]): number {
  const weights = new Set(weightsIn(title).map(({ grains }) => grains));
  return weights.size > 1 || powdersMeantIn(title, powders).length === 0 ? Math.max(0, ...weights) : 0;
}

/** What texts say of each powder, and what that is held to. Where a text names none, its title and the other texts may. */
function toldIn(texts: readonly string[], subject: Subject, maxima: Maxima): Told[] {
  const { load, title, id } = subject;
  if (load) {
    const known = { ...knownInAccount(load, maxima), ownIds: id ? [id] : undefined };
    return texts.map((said) => ({ said: withoutBook(said, known.ofLoad), known }));
  }
  const noted = notedInWords([title, ...texts].join(' '), subject, maxima);
  return toldOfPowders(texts, subject, [...maxima.publishedCharges, ...noted]);
}

function toldOfPowders(
  texts: readonly string[],
  subject: Subject,
  publishedCharges: readonly PublishedCharge[],
): Told[] {
  const { title, isBullet = false, isPowder = false } = subject;
  if (isPowder) {
    const words = texts.join(' ');
    const named = powdersNamedIn(words, [title, ...publishedCharges.map(({ powder }) => powder)]).filter(
      (powder) => isNamedItself(words, powder),
    );
    const ofItself = publishedCharges.filter(
      ({ powder }) => powderKinship(powder, title) === 'same' || named.includes(powder),
    );
    return toldOfPowders(texts, { ...subject, isPowder: false }, ofItself);
  }
  const all = [title, ...texts].join(' ');
  const namedAnywhere = powdersMeantIn(
    all,
    publishedCharges.map(({ powder }) => powder),
  );
  const { rifle } = subject;
  const ofRifle = rifle
    ? countingFor({ rifleId: rifle.id, cartridge: rifle.caliber }, publishedCharges).filter(
        isPublishedFor(rifle.id, rifle.caliber),
      )
    : publishedCharges;
  const ownGrains = isBullet ? weightNamed(title, namedAnywhere) : 0;
  const ofPowders = texts
    .flatMap((text) => saidOfPowders(text, namedAnywhere))
    .flatMap(({ said, named }) => {
      const meant = named.length > 0 ? named : powdersMeantIn(said, namedAnywhere);
      const powders = meant.length > 0 || isBullet ? meant : namedAnywhere;
      return heldTo(said, powders, all, subject, ofRifle).map((told) => ({
        ...told,
        known: { ...told.known, bulletWeightGrains: ownGrains || told.known.bulletWeightGrains },
      }));
    });
  // What is noted there as the most is a maximum, and no charge that anybody loads.
  return [...ofPowders, ...heldToGreatest(texts, subject, publishedCharges, namedAnywhere)].map((told) => ({
    ...told,
    said: withoutBook(told.said, told.known.published?.mostGrains ?? 0),
  }));
}

/**
 * Why words look as if they gave more powder than they may. A die, too, is set to bare numbers: these may only not exceed what is
 * published.
 */
export function writtenDoubt(words: string, subject: Subject, maxima: Maxima): Doubt | undefined {
  const judge = weightsIn(words).length > 0 ? moreWrittenDoubt : notesDoubt;
  return (
    toldIn([words], subject, maxima)
      .map(({ said, known }) => judge(said, known))
      .find(Boolean) ?? ofUnnamedPowder(words, subject, maxima)
  );
}

/** Where nothing names a powder, words are held to all that their rifle, cartridge or bullet may be loaded with. */
function ofUnnamedPowder(
  words: string,
  { load, rifle, rifles = [], title, ...about }: Subject,
  { publishedCharges }: Maxima,
): Doubt | undefined {
  const { isSetting, isNotes, isOfPowder, isBullet, isPowder } = about;
  const all = `${title} ${words}`;
  const names = publishedCharges.map(({ powder }) => powder);
  if (load || isPowder || !(isSetting || isNotes) || !/\d/.test(words)) return undefined;
  if (powdersMeantIn(all, names).length > 0) return undefined;
  const barrels = barrelsOf(rifles, publishedCharges);
  const own = rifle
    ? [{ rifleId: rifle.id, cartridge: rifle.caliber }]
    : saidOfBarrels(title, barrels)[0]?.named;
  const isOwn = (published: PublishedCharge) =>
    isBullet ? isOneBullet(published, { bullet: title, bulletWeightGrains: 0 }) : isWeighedIn(all, published);
  const onlyWithUnit = !(rifle || isOfPowder) || (isSetting === true && isOwnMeasure(title, words));
  // A setting's title may say that its value is the most.
  const text = isSetting ? `${title}: ${words}` : withoutOwnMeasures(words);
  return saidOfBarrels(text, barrels)
    .map(({ said, named = own }) => {
      const ofNamed = named ? publishedCharges.filter(isForAny(named)) : publishedCharges;
      const held = isBullet ? ofNamed.filter(isOwn) : namedIn(ofNamed, isOwn);
      return unnamedPowderQuestion(withoutBook(said, 0), held, onlyWithUnit);
    })
    .find(Boolean);
}

/** Most parts and tools tell of no weight at all. That is soon seen, and which powder they name is not. */
const isAboutWeights = (
  words: readonly string[],
  { load, isSetting = false, isNotes = false }: Subject,
): boolean =>
  load !== undefined ||
  isSetting ||
  isNotes ||
  words.some((text) => /(?<!\p{L})gr/iu.test(text) || weightsIn(text).length > 0);

/** What stands at a record whose words give more than is published by now; empty below it. */
export function writtenNotice(words: readonly string[], subject: Subject, maxima: Maxima): string {
  if (!isAboutWeights(words, subject)) return '';
  const above = toldIn(words, subject, maxima)
    .map(({ said, known }) => writtenAbove([said], known))
    .find(Boolean);
  if (above) return aboveNotice(above);
  return subject.isSetting ? unlikeItsLoad(words, subject.load) : '';
}

/** A tool that was set for a load keeps saying so when the load gets another charge. */
function unlikeItsLoad(words: readonly string[], load: Recipe | undefined): string {
  const grains = load?.powderChargeGrains;
  const beside = { bulletGrains: load?.bulletWeightGrains, onlyWithUnit: true };
  const written =
    grains && words.map((text) => chargeBeside(withoutBook(text, grains), grains, beside)).find(Boolean);
  return written
    ? `“${written}” is written here, and its load has ${weighed(grains)} by now. Do not load by that before you have compared both.`
    : '';
}

/** What a form's words are looked at beside. Those about a bullet tell of its weight. */
export interface SeenWords {
  about: Subject | undefined;
  maxima: Maxima;
}

/**
 * Why a value looks like too much beside its unit and name. A measure that is set for a load may be set to its charge in any language: whoever writes no
 * number there is asked once.
 */
export function writtenValueDoubt(
  value: string,
  seen: object,
  about: Subject,
  maxima: Maxima,
): Doubt | undefined {
  const { title } = membersOf(seen);
  const told = withUnit(value, seen);
  // What a part's value is called may name a cartridge, or say that it is the most.
  const words = about.isSetting || !told ? told : `${textOf(title)} ${told}`;
  const doubt = writtenDoubt(words, about, maxima);
  const isInWords =
    about.isSetting &&
    !about.isWithoutPowder &&
    !/\p{N}/u.test(value) &&
    numberNamed(about.title) !== 'otherNumber';
  return doubt ?? (isInWords ? besideMaximum(value, knownInAccount(about.load, maxima)) : undefined);
}

type Judge = (text: string, seen: object, ...beside: [Subject, Maxima]) => Doubt | undefined;

export const asNotes = (about: Subject): Subject => ({ ...about, isNotes: true });

/** A text in which somebody may write a charge. */
export const heldToPublished = <Key extends string, Line extends FormField<Key, string>>(
  line: Line,
  judge: Judge = (text, _, ...beside) => writtenDoubt(text, ...beside),
): Line => ({
  ...line,
  doubt: (text: string, seen: SeenWords) =>
    seen.about && judge(text, seen, line.key === 'notes' ? asNotes(seen.about) : seen.about, seen.maxima),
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
