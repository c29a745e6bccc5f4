import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import type { Doubt, FormField, KeptAnswer } from '../../ui/form/fields';
import type { Bullet } from '../parts/bullet-names';
import { type HeldAnswer, heldAnswers, knownGrains, NOT_KNOWN, type PerhapsHeld } from './held-rounds';
import { isAboveMaximum } from './known-charge';
import { hotterRoundsIn } from './named-rounds';
import { powderKinship } from './names/powder-names';
import { canHaveMaximum } from './published/entered-maximum';
import {
  aboveDoubt,
  bulletByWords,
  chargeByWords,
  KEEP_NOTE,
  type KnownBesideWords,
  mostFor,
  namedDoubt,
  notesDoubt,
  otherChargeIn,
  otherRoundsDoubt,
  powderByWords,
} from './words';

// What is written of rounds may be what they really hold: whoever is asked about it can say so.

/** What there is to ask of words at rounds whose charge somebody has found out: they were asked about it, and about less. */
export const doubtBesideHeld: typeof notesDoubt = (words, known) =>
  (otherChargeIn(words, known) ?? 0) > known.ofLoad
    ? notesDoubt(words, known)
    : (otherRoundsDoubt(words, known) ?? namedDoubt(words, known));

/** A question about words with that answer, too. No button says of rounds that they have too much: what is written may be about others. */
export const orSay = (doubt: Doubt, ...held: KeptAnswer[]): Doubt => ({
  ...doubt,
  ...(doubt.kept === undefined && { kept: 'KEEP AS TYPED', isFault: true }),
  answers: held,
});

/**
 * What rounds hold if the words are true that are asked about. "Double charge in two of them" gives no number, which their owner may know; nobody
 * knows how much of another powder a case takes. Undefined where the question is about something else.
 */
export function heldByWords(words: string, known: KnownBesideWords, doubt: Doubt): PerhapsHeld | undefined {
  if (otherRoundsDoubt(words, known)?.message === doubt.message) return heldByNamed(words, known);
  const heldGrains = chargeByWords(words, known, doubt);
  if (heldGrains) return { heldGrains };
  const heldPowder = powderByWords(words, known);
  if (heldPowder) return { heldPowder };
  if (aboveDoubt(words, known)?.message === doubt.message) return {};
  if (namedDoubt(words, known)?.message !== doubt.message) return undefined;
  return { heldGrains: NOT_KNOWN, ...bulletByWords(words, known) };
}

/** What the other rounds hold that the words name: of another powder, its own maximum is told by no charge beside these. */
function heldByNamed(words: string, known: KnownBesideWords): PerhapsHeld {
  const { held, powder } = hotterRoundsIn(words, known)!.named;
  if (held === NOT_KNOWN) return {};
  const isOwn = powderKinship(powder, known.of?.recipe.powder) === 'same';
  return isOwn ? { heldGrains: held } : { heldPowder: powder };
}

/** Where a form records what rounds hold. */
export interface HeldFields {
  /** Of all of them, or of the one round that the words stand at. */
  charge?: FormField;
  ofSome?: FormField;
  powder?: FormField;
  /** How all of them get another bullet, which has a maximum of its own. */
  bullet?: (bullet: Bullet) => Pick<KeptAnswer, 'into' | 'leads'>;
  /** Takes that nobody knows it. */
  unknown?: FormField;
  /** "IT HOLDS", of a single round. */
  whoHold?: string;
  /** Where a maximum is entered that is only noted. */
  maximum?: FormField;
}

/** All answers to what rounds hold, as this form records them. A charge that isn't known yet is typed there. */
export function answersInto(fields: HeldFields, perhaps?: PerhapsHeld): KeptAnswer[] {
  const fieldOf = ({ member, value }: HeldAnswer) => {
    if (value === NOT_KNOWN && member === 'heldGrains') return fields.unknown;
    return { heldGrains: fields.charge, grainsOfSome: fields.ofSome, heldPowder: fields.powder }[member];
  };
  return heldAnswers(perhaps, fields.whoHold).flatMap((answer): KeptAnswer[] => {
    const { label, bullet } = answer;
    if (bullet && fields.bullet) return [{ label, keeps: [], endsDoubt: false, ...fields.bullet(bullet) }];
    const field = fieldOf(answer);
    const text = answer.value === undefined ? undefined : textOf(answer.value);
    return field ? [{ label, keeps: [], into: [{ field, text }] }] : [];
  });
}

/** Nothing leads there before its powder and bullet have their names. */
const withWayToMaximum = (
  doubt: Doubt | undefined,
  { of }: KnownBesideWords,
  maximum: FormField | undefined,
): Doubt | undefined =>
  maximum && doubt?.kept === KEEP_NOTE && of && canHaveMaximum(of.recipe)
    ? { ...doubt, answers: [{ label: 'ENTER THAT MAXIMUM', keeps: [], into: [{ field: maximum }] }] }
    : doubt;

/** What is written of rounds may be what they really hold: that belongs into fields of its own. */
export const orHeld =
  (judge: typeof notesDoubt, fields: HeldFields): typeof notesDoubt =>
  (typed, known) => {
    const doubt = (known.isFound ? doubtBesideHeld : judge)(typed, known);
    const said = doubt && heldByWords(typed, known, doubt);
    if (!said) return withWayToMaximum(doubt, known, fields.maximum);
    // "2 % heavier" would be read as more than that, too.
    const isTold = !said.heldPowder && otherChargeIn(typed, known) === undefined;
    const answers = answersInto(fields, said).map((answer) => {
      const isUnknown = answer.into?.some(({ text }) => text === NOT_KNOWN);
      return { endsDoubt: isTold || isUnknown, ...answer };
    });
    return answers.length > 0 ? orSay(doubt, ...answers) : doubt;
  };

/** What is written of a load may be the charge that it should have. Nobody is offered more there than is published. */
export const orCharge =
  (judge: typeof notesDoubt, charge: FormField, maximum?: FormField): typeof notesDoubt =>
  (typed, known) => {
    const doubt = judge(typed, known);
    const grains = doubt && knownGrains(heldByWords(typed, known, doubt)?.heldGrains);
    if (!doubt || !grains || isAboveMaximum(grains, mostFor(known)?.mostGrains ?? Infinity))
      return withWayToMaximum(doubt, known, maximum);
    return orSay(doubt, {
      label: `THE CHARGE IS ${weighed(grains).toUpperCase()}`,
      keeps: [],
      into: [{ field: charge, text: textOf(grains) }],
      endsDoubt: otherChargeIn(typed, known) === undefined,
    });
  };
