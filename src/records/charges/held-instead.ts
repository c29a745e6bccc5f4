import { weighed } from '../../shared/units';
import type { Doubt, FormField, KeptAnswer } from '../../ui/form/fields';
import type { LoadProfile } from '../record-types';
import { chargeByWords, namedDoubt, notesDoubt, otherChargeIn, powderByWords } from './words';

// Whoever weighs again, or looks at the bottle, may find that rounds hold something else than they should.

/** What somebody has found in rounds. */
export interface Held {
  heldGrains?: number | null;
  heldPowder?: string;
}

/** "42.3 gr", "Harrier", "42.3 gr Harrier" */
export const heldRoundText = ({ heldGrains, heldPowder }: Held): string =>
  [heldGrains && weighed(heldGrains), heldPowder].filter(Boolean).join(' ');

/** "THEY HOLD 42.3 GR", "THEY HOLD HARRIER" */
export const heldLabel = (held: Held, whoHold = 'THEY HOLD'): string =>
  `${whoHold} ${heldRoundText(held).toUpperCase()}`;

/** A load as these rounds were, in place of what it has. */
export const asHeld = <Load extends Pick<LoadProfile, 'powderChargeGrains' | 'powder'>>(
  load: Load,
  { heldGrains, heldPowder }: Held,
): Load => ({
  ...load,
  powderChargeGrains: heldGrains || load.powderChargeGrains,
  powder: heldPowder || load.powder,
});

/** What there is to ask of words at rounds whose charge somebody has found out: they were asked about it, and about less. */
export const doubtBesideHeld: typeof notesDoubt = (words, known) =>
  (otherChargeIn(words, known) ?? 0) > known.ofLoad ? notesDoubt(words, known) : namedDoubt(words, known);

/** A question about words with that answer, too. No button says of rounds that they have too much: what is written may be about others. */
export const orSay = (doubt: Doubt, ...held: KeptAnswer[]): Doubt => ({
  ...doubt,
  ...(doubt.kept === undefined && { kept: 'KEEP AS TYPED', isFault: true }),
  answers: held,
});

interface HeldFields {
  charge?: FormField;
  /** What only some of them hold. */
  ofSome?: FormField;
  /** That of the one round that the words stand at. */
  ofRound?: FormField;
  powder?: FormField;
}

/** What is written of rounds may be what they really hold: that belongs into fields of its own. */
export const orHeld =
  (judge: typeof notesDoubt, { charge, ofSome, ofRound, powder }: HeldFields): typeof notesDoubt =>
  (typed, known) => {
    const doubt = judge(typed, known);
    if (!doubt) return undefined;
    const heldGrains = chargeByWords(typed, known, doubt);
    const heldPowder = heldGrains || !powder ? undefined : powderByWords(typed, known);
    const into = (field: FormField | undefined, text: unknown, whoHold?: string): KeptAnswer[] =>
      field && text
        ? [
            {
              label: heldLabel({ heldGrains, heldPowder }, whoHold),
              keeps: [],
              into: [{ field, text: String(text) }],
              // "2 % heavier" would be read as more than that, too.
              endsDoubt: heldGrains !== undefined && otherChargeIn(typed, known) === undefined,
            },
          ]
        : [];
    const answers = [
      ...into(ofRound, heldGrains, 'IT HOLDS'),
      ...into(charge, heldGrains),
      ...into(ofSome, heldGrains, 'SOME HOLD'),
      ...into(powder, heldPowder),
    ];
    return answers.length > 0 ? orSay(doubt, ...answers) : doubt;
  };
