import { maximumNotice } from '../../../records/charges/charge-doubts';
import { openSlip } from '../../../records/charges/charge-slips';
import { doubtBesideHeld, orHeld } from '../../../records/charges/held-instead';
import { asHeld, type Held, heldRoundText } from '../../../records/charges/held-rounds';
import { type KnownCharge, knownInAccount, type Maxima } from '../../../records/charges/known-charge';
import { isSameCharge } from '../../../records/charges/numbers/charge-words';
import { notesDoubt, powderDoubt } from '../../../records/charges/words';
import type { SeenWords } from '../../../records/charges/written-charges';
import { isSurelyCalled } from '../../../records/parts/surely-called';
import type { LoadProfile } from '../../../records/record-types';
import {
  type Driven,
  formerRoundText,
  isOtherRound,
  roundThen,
} from '../../../records/rounds/former-recipes';
import { textOf } from '../../../shared/stored-values';
import { type Doubt, formValues, mayBeBlank, numberField, textField } from '../../../ui/form/fields';
import { readTypedNumber } from '../../../ui/form/typed-number';
import type { UsedSolutionShotEvent, UsedSolutionSnapshot } from '../../ledger/ledger-types';
import { isShotWithOthers, type ShotResult } from '../../ledger/shot-results';
import { heldOf } from '../learned/same-round';

// A shot may have come out of another box than its load's. What it showed is kept, and tells nothing of how that load flies.

/** As typed; empty where the rounds were those of the load. */
export interface HeldEntries {
  heldGrains: string;
  heldPowder: string;
}

export const NOTHING_HELD: HeldEntries = { heldGrains: '', heldPowder: '' };

/** A typed result, with the load that its solution was for. */
type Seen = SeenWords & Partial<HeldEntries>;

/** What is known of the rounds as they were. */
function knownOf({ about, maxima, heldGrains = '', heldPowder = '' }: Seen): KnownCharge {
  const held = { heldGrains: readTypedNumber(heldGrains), heldPowder: heldPowder.trim() };
  return { ...knownInAccount(about?.load && asHeld(about.load, held), maxima), onlyWithUnit: true };
}

const CHARGE = mayBeBlank(
  {
    ...numberField('heldGrains', 'Charge in these rounds', {
      suffix: 'gr',
      placeholder: 'as its load',
      min: 0,
    }),
    // That it isn't what the load had is its point.
    doubt: (grains: number, seen: Seen): Doubt | undefined =>
      openSlip(grains, { ...knownOf(seen), answers: [], ofLoad: 0 }),
  },
  null,
);

const POWDER = {
  ...textField('heldPowder', 'Powder in these rounds', { placeholder: 'as its load' }),
  doubt: (name: string) => powderDoubt(name),
};

const LINES = [[CHARGE, POWDER]] as const;

export const OTHER_ROUNDS = {
  addLabel: 'THESE WERE OTHER ROUNDS',
  note: 'Enter what they held in place of what this load has. Their result stays in the history, and changes none of its clicks.',
  lines: LINES,
};

const aboutLoad = orHeld(notesDoubt, { charge: CHARGE, powder: POWDER });

/** What there is to ask of the notes on a shot. */
export const NOTES = {
  ...textField('notes', 'Observation notes', { multiline: true }),
  doubt(notes: string, seen: Seen): Doubt | undefined {
    if (!seen.about) return undefined;
    const isHeld = !!readTypedNumber(seen.heldGrains ?? '');
    return (isHeld ? doubtBesideHeld : aboutLoad)(notes, knownOf(seen));
  },
};

/** What a result keeps of it: whoever enters what the load has anyway says nothing of other rounds. */
export function readHeld(
  entries: HeldEntries,
  { snapshot: { load } }: Pick<UsedSolutionShotEvent, 'snapshot'>,
): Held {
  const { heldGrains, heldPowder } = formValues(LINES, entries);
  const isOtherCharge = !!heldGrains && !isSameCharge(heldGrains, load.powderChargeGrains);
  // Another lot is another powder here, and so is any where the load names none.
  const isOfLoad = load.powder !== '' && isSurelyCalled('powder', load.powder, heldPowder);
  const isOtherPowder = heldPowder !== '' && !isOfLoad;
  return { ...(isOtherCharge && { heldGrains }), ...(isOtherPowder && { heldPowder }) };
}

/** What a saved result says of it, as it would be typed. */
export const heldEntries = ({ heldGrains, heldPowder = '' }: Held): HeldEntries => ({
  heldGrains: textOf(heldGrains),
  heldPowder,
});

/** Why a result tells nothing of its load; empty where it does. */
export const otherRoundsText = ({ observation }: Pick<ShotResult, 'observation'>): string =>
  isShotWithOthers(observation)
    ? `It was shot with ${heldRoundText(observation)}, and not with the rounds of its load: it changes none of that load’s clicks.`
    : '';

/** What hits with other rounds do to the clicks of their load. */
export const effectOnLoad = (rounds: Driven, load: LoadProfile): string =>
  heldOf(rounds, load) > 0 ? 'counts less for its clicks' : 'is kept, and changes no clicks';

/** Why a shot tells less of its load, or nothing: nobody learns from what it hit why the clicks stay. Empty where it had the load’s rounds. */
export function formerRoundsNote(
  { load: then, fromBox }: Pick<UsedSolutionSnapshot, 'load' | 'fromBox'>,
  load: LoadProfile | undefined,
): string {
  const rounds = load && roundThen(then, load);
  if (!rounds || !isOtherRound(load, rounds)) return '';
  const from = fromBox ? `are from “${fromBox.name}”, with` : 'had';
  return `Its rounds ${from} ${formerRoundText(rounds, load)}. The load has others, so what they hit ${effectOnLoad(rounds, load)}.`;
}

/** Whoever has such a box may have more of it. */
export function otherRoundsWarning({ shot, observation }: ShotResult, maxima: Maxima): string {
  if (!isShotWithOthers(observation)) return '';
  const load = asHeld(shot.snapshot.load, observation);
  return maximumNotice(load.powderChargeGrains, knownInAccount(load, maxima));
}
