import { textOf } from '../../shared/stored-values';
import type { Doubt, FormField, KeptAnswer } from '../../ui/form/fields';
import { type Held, heldLabel, knownGrains, NOT_KNOWN } from './held-rounds';
import { isAboveMaximum } from './known-charge';
import {
  aboveDoubt,
  chargeByWords,
  type KnownBesideWords,
  mostFor,
  namedDoubt,
  notesDoubt,
  otherChargeIn,
  powderByWords,
} from './words';

// What is written of rounds may be what they really hold: whoever is asked about it can say so.

/** What there is to ask of words at rounds whose charge somebody has found out: they were asked about it, and about less. */
export const doubtBesideHeld: typeof notesDoubt = (words, known) =>
  (otherChargeIn(words, known) ?? 0) > known.ofLoad ? notesDoubt(words, known) : namedDoubt(words, known);

/** A question about words with that answer, too. No button says of rounds that they have too much: what is written may be about others. */
export const orSay = (doubt: Doubt, ...held: KeptAnswer[]): Doubt => ({
  ...doubt,
  ...(doubt.kept === undefined && { kept: 'KEEP AS TYPED', isFault: true }),
  answers: held,
});

/**
 * What rounds hold if the words are true that are asked about: "double charge in two of them" gives no number, and "wrong jar" no powder. Undefined
 * where the question is about something else.
 */
export function heldByWords(words: string, known: KnownBesideWords, doubt: Doubt): Held | undefined {
  const heldGrains = chargeByWords(words, known, doubt);
  if (heldGrains) return { heldGrains };
  const heldPowder = powderByWords(words, known);
  if (heldPowder) return { heldPowder };
  const isOfRounds = [aboveDoubt, namedDoubt].some((judge) => judge(words, known)?.message === doubt.message);
  return isOfRounds ? { heldGrains: NOT_KNOWN } : undefined;
}

export interface HeldFields {
  charge?: FormField;
  /** What only some of them hold; also where nobody knows how much that is. */
  ofSome?: FormField;
  /** That of the one round that the words stand at. */
  ofRound?: FormField;
  /** That of a load: nobody is offered more there than is published. */
  ofLoad?: FormField;
  powder?: FormField;
}

/** What is written of rounds may be what they really hold: that belongs into fields of its own. */
export const orHeld =
  (judge: typeof notesDoubt, { charge, ofSome, ofRound, ofLoad, powder }: HeldFields): typeof notesDoubt =>
  (typed, known) => {
    const doubt = judge(typed, known);
    const said = doubt && heldByWords(typed, known, doubt);
    if (!said) return doubt;
    const { heldGrains, heldPowder } = said;
    const into = (field: FormField | undefined, held: Held, whoHold?: string): KeptAnswer[] =>
      field
        ? [
            {
              label: heldLabel(held, whoHold),
              keeps: [],
              into: [{ field, text: textOf(held.heldGrains ?? held.heldPowder) }],
              // "2 % heavier" would be read as more than that, too.
              endsDoubt:
                held.heldGrains === NOT_KNOWN ||
                (!!held.heldGrains && otherChargeIn(typed, known) === undefined),
            },
          ]
        : [];
    const isKnown = knownGrains(heldGrains) > 0;
    const isSound =
      isKnown && !isAboveMaximum(knownGrains(heldGrains), mostFor(known)?.mostGrains ?? Infinity);
    const answers = [
      ...(isKnown && ofRound ? into(ofRound, said, 'IT HOLDS') : []),
      ...(isKnown && !ofRound ? [...into(charge, said), ...into(ofSome, said, 'SOME HOLD')] : []),
      ...(isSound ? into(ofLoad, said, 'THE CHARGE IS') : []),
      ...(heldPowder ? into(powder, said) : []),
      // Only some may have another powder, and of these nobody can say how much they take.
      ...(isKnown ? [] : into(ofSome, { heldGrains: NOT_KNOWN })),
    ];
    return answers.length > 0 ? orSay(doubt, ...answers) : doubt;
  };
