import { maximumNotice } from '../../../records/charges/charge-doubts';
import { openSlip } from '../../../records/charges/charge-slips';
import { countedAs, toldAside } from '../../../records/charges/counted-as';
import { doubtBesideHeld, orHeld } from '../../../records/charges/held-instead';
import { asHeld, heldRoundText } from '../../../records/charges/held-rounds';
import {
  type KnownCharge,
  knownInAccount,
  type Maxima,
  type Recipe,
} from '../../../records/charges/known-charge';
import { notesDoubt, powderDoubt } from '../../../records/charges/words';
import {
  type SeenWords,
  type Subject,
  writtenDoubt,
  writtenNotice,
} from '../../../records/charges/written-charges';
import type { LoadProfile } from '../../../records/record-types';
import { formerRoundText, isOtherRound, roundThen } from '../../../records/rounds/former-recipes';
import { rememberedBeside } from '../../../shared/remembered';
import { textOf } from '../../../shared/stored-values';
import {
  type Counted,
  type Doubt,
  formValues,
  mayBeBlank,
  numberField,
  textField,
} from '../../../ui/form/fields';
import { readTypedNumber } from '../../../ui/form/typed-number';
import type { RoundsShot, UsedSolutionSnapshot } from '../../ledger/ledger-types';
import { isShotWithOthers, type ShotResult } from '../../ledger/shot-results';
import { heldOf } from '../learned/same-round';

// A shot may have come out of another box than its load's. What it showed is kept, and tells nothing of how that load flies.

/** As typed; all empty where the rounds were those of the load. */
export interface RoundsEntries {
  /** That they were others is said by itself: of another maker's box, nobody may know more. */
  areOthers: '' | 'yes';
  otherRounds: string;
  heldGrains: string;
  heldPowder: string;
}

export const OF_ITS_LOAD: RoundsEntries = { areOthers: '', otherRounds: '', heldGrains: '', heldPowder: '' };

/** Whoever says what they held has said that, too. */
export const areOthers = (entries: RoundsEntries): boolean =>
  Object.keys(OF_ITS_LOAD).some((key) => entries[key as keyof RoundsEntries].trim() !== '');

/** A typed result, with the load that its solution was for. */
type Seen = SeenWords & Partial<RoundsEntries>;

/** Each key in the notes asks for it. */
const knownOfLoad = rememberedBeside<Maxima, Recipe, KnownCharge>(
  ['publishedCharges', 'confirmedChanges'],
  (maxima, load) => knownInAccount(load, maxima),
);

/** What is known of the rounds as they were. */
function knownOf({ about, maxima, heldGrains = '', heldPowder = '' }: Seen): KnownCharge {
  const held = { heldGrains: readTypedNumber(heldGrains), heldPowder: heldPowder.trim() };
  const isHeld = held.heldGrains || held.heldPowder;
  const load = about?.load && isHeld ? asHeld(about.load, held) : about?.load;
  return { ...(load ? knownOfLoad(maxima, load) : knownInAccount(undefined, maxima)), onlyWithUnit: true };
}

const CHARGE = mayBeBlank(
  {
    ...numberField('heldGrains', 'Charge in these rounds', {
      suffix: 'gr',
      placeholder: 'if you know it',
      min: 0,
    }),
    // That it isn't what the load had is its point.
    doubt: (grains: number, seen: Seen): Doubt | undefined =>
      openSlip(grains, { ...knownOf(seen), answers: [], ofLoad: 0 }),
  },
  null,
);

const POWDER = {
  ...textField('heldPowder', 'Powder in these rounds', { placeholder: 'if you know it' }),
  doubt: (name: string) => powderDoubt(name),
};

/** Of others than the load's, only their owner may know what they held. */
function counted(seen: Seen): Counted | undefined {
  const known = knownOf(seen);
  const isTold = !areOthers({ ...OF_ITS_LOAD, ...seen }) || !!readTypedNumber(seen.heldGrains ?? '');
  return seen.about?.load && isTold
    ? toldAside(countedAs({ charge: CHARGE, powder: POWDER }, known, known.ofLoad))
    : undefined;
}

/** Their box is often called after their charge. That is held to what is published for the rounds that its name tells of. */
const onBox = ({ rifleId, cartridge }: Recipe): Subject => ({
  title: '',
  rifle: { id: rifleId, caliber: textOf(cartridge) },
});

const NAME = {
  ...textField('otherRounds', 'What they are called', { placeholder: 'as on their box' }),
  doubt: (name: string, { about, maxima }: Seen): Doubt | undefined =>
    about?.load && writtenDoubt(name, onBox(about.load), maxima),
  counted,
};

const LINES = [NAME, [CHARGE, POWDER]] as const;

export const OTHER_ROUNDS = {
  addLabel: 'OTHER ROUNDS OR ANOTHER RIFLE',
  said: {
    says: { areOthers: 'yes' },
    takeBack: { label: 'THEY WERE OF THIS LOAD', says: OF_ITS_LOAD },
  },
  note: 'Their result stays in the history, and changes no clicks of this load. If you know what they were, from which of its boxes they came, or which rifle it was, enter or choose it.',
  lines: LINES,
} as const;

const aboutLoad = orHeld(notesDoubt, { charge: CHARGE, powder: POWDER });

/** What there is to ask of the notes on a shot. */
export const NOTES = {
  ...textField('notes', 'Observation notes', { multiline: true }),
  doubt(notes: string, seen: Seen): Doubt | undefined {
    if (!seen.about) return undefined;
    const isHeld = !!readTypedNumber(seen.heldGrains ?? '');
    return (isHeld ? doubtBesideHeld : aboutLoad)(notes, knownOf(seen));
  },
  counted,
};

/** What a result keeps of them; nothing where they were its load's. */
export function readRounds(entries: RoundsEntries): RoundsShot | undefined {
  if (!areOthers(entries)) return undefined;
  const { otherRounds, heldGrains, heldPowder } = formValues(LINES, entries);
  return { otherRounds, ...(heldGrains && { heldGrains }), ...(heldPowder && { heldPowder }) };
}

/** The same as it would be typed. */
export const roundsEntries = (rounds: RoundsShot = {}): RoundsEntries => {
  const { otherRounds, heldGrains, heldPowder = '' } = rounds;
  const typed = { otherRounds: otherRounds ?? '', heldGrains: textOf(heldGrains), heldPowder };
  return {
    ...typed,
    areOthers: otherRounds !== undefined || areOthers({ ...OF_ITS_LOAD, ...typed }) ? 'yes' : '',
  };
};

/** "“Hawk Match 55” with 42 gr Harrier", of rounds that weren't their load's. */
export const roundsShotText = ({ otherRounds, ...held }: RoundsShot): string =>
  [otherRounds && `“${otherRounds}”`, heldRoundText(held)].filter(Boolean).join(' with ') || 'other rounds';

/** Why a result tells nothing of its load; empty where it does. */
export const otherRoundsText = ({ observation }: { observation: Partial<RoundsShot> }): string =>
  isShotWithOthers(observation)
    ? `It was shot with ${roundsShotText(observation)}, and not with the rounds of its load: it changes none of that load’s clicks.`
    : '';

/** What hits with other rounds do to the clicks of their load. */
export const effectOnLoad = (rounds: LoadProfile, load: LoadProfile): string =>
  heldOf(rounds, load) > 0 ? 'counts less for its clicks' : 'is kept, and changes no clicks';

/** Why a shot tells less of its load, or nothing: nobody learns from what it hit why the clicks stay. Empty where it had the load’s rounds. */
export function formerRoundsNote(
  { load: then, fromBox }: Pick<UsedSolutionSnapshot, 'load' | 'fromBox'>,
  load: LoadProfile | undefined,
): string {
  const rounds = load && roundThen(then, load);
  if (!rounds || !isOtherRound(load, rounds)) return '';
  const from = fromBox ? `are from “${fromBox.name}”, with` : 'had';
  return `Its rounds ${from} ${formerRoundText(rounds, load)}. The load has others, so what they hit ${effectOnLoad(then, load)}.`;
}

/** Whoever has such a box may have more of it. */
export function otherRoundsWarning({ shot, observation }: ShotResult, maxima: Maxima): string {
  const { load: then } = shot.snapshot;
  // Of rounds that only have a name, what the load holds tells nothing.
  if (!heldRoundText(observation))
    return writtenNotice([textOf(observation.otherRounds)], onBox(then), maxima);
  const load = asHeld(then, observation);
  return maximumNotice(load.powderChargeGrains, knownInAccount(load, maxima));
}
