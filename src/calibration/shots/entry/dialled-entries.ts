/*
 * Defines the form fields for centring a group by turning the turrets, and reads them into
 * evidence. Text passes through the DIALLED fields, where problems and doubts are raised against
 * the fired shot, and comes out as signed clicks or null for a blank. The evidence then holds each
 * change as a size with a direction, beside the signed initial and final readings. For each
 * turret, the change and the final reading describe the same turn, so they are checked against
 * each other.
 */
import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { TURRET_SIDES } from '../../../ballistics/dial-text';
import { markedClick } from '../../../records/rifle/scope-click';
import { roundTo } from '../../../shared/numbers';
import {
  type Doubt,
  type FormField,
  type FormLine,
  formValues,
  mayBeBlank,
  numberField,
} from '../../../ui/form/fields';
import { sidedText, sidedTextOf, withSides } from '../../../ui/form/sides';
import { readTypedNumber } from '../../../ui/form/typed-number';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ActualDial } from './actual-dial';
import type { ObservedEvidence } from './observed-evidence';
import { contradictedDial, finalDialDoubt, type SeenShot, turnedDoubt } from './result-doubts';

/** What was dialled until the group was centred, as it is typed: "-4" is 4 DOWN, or 4 LEFT. */
export interface DialledEntries {
  /**
   * Counted from where the turret stood at firing, while the final dial counts from the turret's
   * zero: fired at 12 UP and turned 3 UP, it reads 15 UP.
   */
  elevationChange: string;
  finalElevationDial: string;
  windChange: string;
  finalWindDial: string;
}

/**
 * Its keys also tell isAnyDialled which entries to look at, so a new entry has to be added here to
 * be counted.
 */
export const NOTHING_DIALLED = {
  elevationChange: '',
  finalElevationDial: '',
  windChange: '',
  finalWindDial: '',
} as const satisfies DialledEntries;

interface SeenDials extends DialledEntries, SeenShot {}

type Clicks<Key extends string> = FormField<Key, number | null, SeenDials>;

/** Nobody turns a turret farther to centre a group. */
const FARTHEST_MOA = 10;

/** A turret moves by whole clicks; what stands on it may well be 2.2. */
function doubtPartOfClick(clicks: number, { fired }: SeenDials): Doubt | undefined {
  if (Number.isInteger(clicks)) return undefined;
  // With a marked click of 0.1 mil, a typed 2.2 becomes 22 clicks. Rounding is needed because 0.3
  // / 0.1 gives 2.9999999999999996, which would fail the test for a whole number.
  const reading = fired ? roundTo(clicks / markedClick(fired), 6) : clicks;
  const isLikely =
    fired && Number.isInteger(reading) && reading * clickRadians(fired) <= FARTHEST_MOA * RADIANS_PER_MOA;
  // The doubt is raised either way, but a replacement is offered only within the limit: 22 clicks
  // of 0.1 mil are about 7.6 MOA and pass, 42 are about 14.4 MOA and don't.
  return {
    message: `${clicks} is no whole number of clicks. Is it what the turret reads?`,
    instead: isLikely ? String(reading) : undefined,
  };
}

const clicks = <Key extends keyof DialledEntries>(
  key: Key,
  label: string,
  turret: keyof ActualDial,
  doubtAll: typeof finalDialDoubt,
): Clicks<Key> => {
  const field: Clicks<Key> = withSides(
    mayBeBlank({ ...numberField(key, label, { suffix: 'clicks', min: 0 }), doubt: doubtPartOfClick }, null),
    TURRET_SIDES[turret],
  );
  return {
    ...field,
    // A doubt about the turret goes first if it can offer another value. Otherwise the doubt about
    // part of a click takes precedence, and the turret's own is the fallback. A blank field has no
    // turret doubt.
    doubt(typed, seen) {
      const beside = typed === null ? undefined : doubtAll(typed, seen, turret);
      return beside?.instead || beside?.readings?.length ? beside : (field.doubt?.(typed, seen) ?? beside);
    },
  };
};

const finalDial = <Key extends keyof DialledEntries>(
  key: Key,
  label: string,
  turret: keyof ActualDial,
  changeKey: keyof DialledEntries,
): Clicks<Key> => {
  const field = clicks(key, label, turret, finalDialDoubt);
  return {
    ...field,
    // The field's own problem comes first; only a reading that passes it is compared with the
    // change typed for the same turret.
    problem: (typed, seen) =>
      field.problem?.(typed, seen) ?? contradictedDial(typed, readTypedNumber(seen[changeKey]), seen, turret),
    // How far it was turned stands there, too, and has been asked about.
    doubt: (typed, seen) => (sidedText(seen[changeKey]).size === '' ? field.doubt?.(typed, seen) : undefined),
  };
};

const finalElevation = finalDial(
  'finalElevationDial',
  'Final elevation dial',
  'elevationClicks',
  'elevationChange',
);

export const DIALLED = [
  clicks('elevationChange', 'Elevation change', 'elevationClicks', turnedDoubt),
  {
    ...finalElevation,
    // The form needs at least one of the four entries, and this field carries the message for all.
    // An entry for the wind alone is enough to lift it.
    problem: (typed: number | null, seen: SeenDials) =>
      isAnyDialled(seen)
        ? finalElevation.problem?.(typed, seen)
        : 'Enter what the turrets read once the group was centred, or how far you turned them.',
  },
  clicks('windChange', 'Wind change', 'windClicks', turnedDoubt),
  finalDial('finalWindDial', 'Final wind dial', 'windClicks', 'windChange'),
] as const satisfies readonly FormLine[];

/**
 * Looks at the size and not at the raw text, because onFiredSides may leave a field with nothing
 * but a side.
 */
const isAnyDialled = (entries: DialledEntries): boolean =>
  (Object.keys(NOTHING_DIALLED) as (keyof DialledEntries)[]).some(
    (key) => sidedText(entries[key]).size !== '',
  );

/** Each turret begins on the side that it was fired with: few turn one through its zero. */
export const onFiredSides = <Entries extends DialledEntries>(
  entries: Entries,
  { elevationClicks, windClicks }: ActualDial,
): Entries => ({
  ...entries,
  finalElevationDial: entries.finalElevationDial || sideOf(elevationClicks),
  finalWindDial: entries.finalWindDial || sideOf(windClicks),
});

const sideOf = (clicks: number) => sidedText(sidedTextOf(clicks)).sign;

/**
 * The order counts: turnedClicks takes the first key as the change and the second as the final
 * reading.
 */
const TYPED = {
  elevationClicks: ['elevationChange', 'finalElevationDial'],
  windClicks: ['windChange', 'finalWindDial'],
} as const;

/** How far a turret was turned until the group was centred, as far as that is typed. */
export function turnedClicks(
  entries: DialledEntries,
  fired: Partial<ActualDial> = {},
  turret: keyof ActualDial,
): number {
  const [change, final] = TYPED[turret].map((key) => readTypedNumber(entries[key]));
  // A typed change wins. Otherwise fired at 12 with a final 15 gives 3. If the fired dial is
  // unknown, the final reading is subtracted from itself, so the turn counts as 0, as it does when
  // nothing is typed.
  return change ?? (final == null ? 0 : final - (fired[turret] ?? final));
}

export function readDials(
  entries: DialledEntries,
  { elevationClicks, windClicks }: UsedSolutionShotEvent['actualInitialDial'],
): ObservedEvidence {
  const typed = formValues(DIALLED, entries);
  return {
    method: 'dialled_to_centre',
    elevation: {
      initialClicks: elevationClicks,
      change: changeOf(typed.elevationChange, TURRET_SIDES.elevationClicks),
      finalClicks: typed.finalElevationDial,
    },
    wind: {
      initialClicks: windClicks,
      change: changeOf(typed.windChange, TURRET_SIDES.windClicks),
      finalClicks: typed.finalWindDial,
    },
  };
}

/**
 * With UP and DOWN as sides, -4 becomes 4 DOWN. A typed 0 gives a size of 0 on the positive side,
 * while a blank stays null, so "not turned" and "not said" remain apart.
 */
function changeOf<Positive, Negative>(
  clicks: number | null,
  [positive, negative]: readonly [Positive, Negative],
) {
  return clicks === null
    ? null
    : { magnitude: Math.abs(clicks), direction: clicks < 0 ? negative : positive };
}
