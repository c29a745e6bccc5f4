/*
 * Defines the form for the result of a shot and turns what was typed into evidence and a group.
 * While the form is open, entries stay texts. entryBlocks picks the blocks to show from the
 * inspection state and the method, and readResultEntries follows the same two choices, so what was
 * left in a hidden field has no effect. The same lists of fields serve both ways: as lines of a
 * block, and for formValues to read the entries by.
 */
import type { Question } from '../../core/asking';
import { plausible } from '../../records/plausible';
import {
  type Doubt,
  type FormField,
  type FormLine,
  type FormOption,
  formValues,
  mayBeBlank,
  numberField,
  textField,
} from '../../ui/form/fields';
import type { DopeObservation, UsedSolutionShotEvent } from '../ledger/ledger-types';
import type { ObservationInput, ObservedGroupInput } from './observation';
import type { ObservedEvidence } from './observed-evidence';

/** A result as it is entered; numbers are texts, as typed. */
export interface ResultEntries {
  /**
   * Rules over `method`, which matters only while this is 'observed'.
   */
  inspectionState: 'observed' | 'dead_centre' | 'not_inspected';
  method: 'measured' | 'dialled';
  /**
   * In centimetres, with the direction in the sign: + is high, − is low.
   */
  impactVertical: string;
  impactHorizontal: string;
  /**
   * A number of clicks. Its sign is dropped when it is read; the direction comes from the choice
   * below.
   */
  elevationChange: string;
  elevationDirection: 'UP' | 'DOWN';
  /**
   * What the turret reads in the end, not how far it was moved.
   */
  finalElevationDial: string;
  windChange: string;
  windDirection: 'RIGHT' | 'LEFT';
  finalWindDial: string;
  /**
   * In millimetres, unlike the impact: +8 there is +80 here.
   */
  centreVertical: string;
  centreHorizontal: string;
  extremeSpread: string;
  meanRadius: string;
  shotCount: string;
  confidence: DopeObservation['confidence']['level'];
  notes: string;
}

/** What belongs to one shot only. The rest is likely to be the same for the next one. */
const OF_ONE_SHOT = {
  inspectionState: 'observed',
  impactVertical: '0',
  impactHorizontal: '0',
  elevationChange: '',
  finalElevationDial: '',
  windChange: '',
  finalWindDial: '',
  centreVertical: '',
  centreHorizontal: '',
  extremeSpread: '',
  meanRadius: '',
  notes: '',
} as const satisfies Partial<ResultEntries>;

/**
 * Has a value for every key, so a form can start from it. What is set after the spread is what
 * entriesForNextShot carries over.
 */
export const FIRST_ENTRIES: ResultEntries = {
  ...OF_ONE_SHOT,
  method: 'measured',
  elevationDirection: 'DOWN',
  windDirection: 'LEFT',
  shotCount: '3',
  confidence: 'medium',
};

export function entriesForNextShot(saved: ResultEntries): ResultEntries {
  // The order of the spreads matters: the blank values come last and overwrite the saved ones.
  // After a dialled result with 5 shots, the next form still says dialled and 5, but its clicks
  // and notes are empty.
  return { ...saved, ...OF_ONE_SHOT };
}

/** Whether anything was entered that only this one shot can have. */
export function isBegun(entries: ResultEntries): boolean {
  const keys = Object.keys(OF_ONE_SHOT) as (keyof typeof OF_ONE_SHOT)[];
  // Texts are compared, not numbers: an impact typed as “0.0” counts as begun, though it equals
  // “0”. Another method, direction, shot count or confidence alone doesn't count.
  return keys.some((key) => entries[key] !== OF_ONE_SHOT[key]);
}

/**
 * The types tie the options to the key, so a value that the entry can't hold doesn't compile.
 */
const choice = <Key extends keyof ResultEntries>(
  key: Key,
  label: string,
  options: readonly (FormOption & { value: ResultEntries[Key] })[],
): FormField<Key, ResultEntries[Key]> => ({
  key,
  label,
  options,
  // A cast without a check: it relies on the value being one of the options.
  read: (value) => value as ResultEntries[Key],
});

/** A turret moves by whole clicks; what stands on it may well be 2.2. */
const doubtPartOfClick = (clicks: number): Doubt | undefined =>
  Number.isInteger(clicks)
    ? undefined
    : { message: `${clicks} is no whole number of clicks. Is it what the turret reads?` };

/**
 * A blank reads as null, which means unknown and isn't the same as 0 clicks. Part of a click is
 * asked about, not refused.
 */
const clicks = <Key extends keyof ResultEntries>(key: Key, label: string, suffix = 'clicks') =>
  mayBeBlank({ ...numberField(key, label, { suffix }), doubt: doubtPartOfClick }, null);

/**
 * A direction marks an offset with a sign, so it gets no minimum. Without one the field is a size,
 * which can't be below 0.
 */
const millimetres = <Key extends keyof ResultEntries>(key: Key, label: string, direction = '') =>
  mayBeBlank(
    numberField(key, label, {
      suffix: `mm${direction}`,
      placeholder: 'optional',
      min: direction ? undefined : 0,
    }),
    null,
  );

/**
 * Not wrapped in mayBeBlank as the group's geometry is. Both start at 0, so an untouched impact
 * looks like a true 0, which is why deadCentreQuestion asks.
 */
const IMPACT = [
  {
    ...numberField('impactVertical', 'Impact vertical', { suffix: 'cm (+HIGH / −LOW)' }),
    ...plausible('impactCm'),
  },
  {
    ...numberField('impactHorizontal', 'Impact horizontal', { suffix: 'cm (+RIGHT / −LEFT)' }),
    ...plausible('impactCm'),
  },
] as const satisfies readonly FormLine[];

/**
 * On each axis the change and the final dial may be blank by themselves. The direction always has
 * a value, and says nothing while the change is blank.
 */
const DIALLED = [
  choice('elevationDirection', 'Elevation change direction', [
    { value: 'UP', label: 'UP' },
    { value: 'DOWN', label: 'DOWN' },
  ]),
  clicks('elevationChange', 'Elevation change'),
  clicks('finalElevationDial', 'Final elevation dial', 'absolute clicks'),
  choice('windDirection', 'Wind change direction', [
    { value: 'RIGHT', label: 'RIGHT' },
    { value: 'LEFT', label: 'LEFT' },
  ]),
  clicks('windChange', 'Wind change'),
  clicks('finalWindDial', 'Final wind dial', 'absolute clicks'),
] as const satisfies readonly FormLine[];

const GEOMETRY = [
  millimetres('centreVertical', 'Group centre vertical', ' (+HIGH / −LOW)'),
  millimetres('centreHorizontal', 'Group centre horizontal', ' (+RIGHT / −LEFT)'),
  [
    { ...millimetres('extremeSpread', 'Extreme spread'), ...plausible('groupSizeMm') },
    millimetres('meanRadius', 'Mean radius'),
  ],
] as const satisfies readonly FormLine[];

const SHOT_COUNT = numberField('shotCount', 'Shot count', { whole: true, min: 1 });

/**
 * For reading only. On the form the shot count stands in another block than the geometry, but
 * readGroup needs them together.
 */
const GROUP = [...GEOMETRY, SHOT_COUNT] as const satisfies readonly FormLine[];

/** Fields that belong together, and what is said above them. */
export interface EntryBlock {
  /** Few need them: they show once this is pressed. */
  addLabel?: string;
  note?: string;
  lines: readonly FormLine[];
}

/**
 * The keys `measured` and `dialled` have to match the values of `method`, because entryBlocks
 * looks the block up by it.
 */
const BLOCKS = {
  state: {
    lines: [
      choice('inspectionState', 'Inspection state', [
        { value: 'observed', label: 'OBSERVED' },
        { value: 'dead_centre', label: 'DEAD CENTRE' },
        { value: 'not_inspected', label: 'NOT INSPECTED' },
      ]),
    ],
  },
  method: {
    lines: [
      choice('method', 'DOPE method', [
        { value: 'measured', label: 'MEASURED IMPACT' },
        { value: 'dialled', label: 'DIALLED TO CENTRE' },
      ]),
    ],
  },
  measured: { lines: IMPACT },
  dialled: {
    note: 'Initial absolute dials are locked from I USED THIS SOLUTION. Enter a positive magnitude with an explicit direction and/or the final absolute dial.',
    lines: DIALLED,
  },
  geometry: {
    addLabel: 'ADD GROUP SIZE + CENTRE',
    note: 'Optional group geometry. For MEASURED IMPACT, blank centre fields use the measured impact as group centre; DIALLED TO CENTRE keeps a blank centre as unknown.',
    lines: GEOMETRY,
  },
  group: {
    lines: [
      SHOT_COUNT,
      choice('confidence', 'Confidence', [
        { value: 'low', label: 'LOW' },
        { value: 'medium', label: 'MEDIUM' },
        { value: 'high', label: 'HIGH' },
      ]),
    ],
  },
  notes: { lines: [textField('notes', 'Observation notes', { multiline: true })] },
} as const satisfies Readonly<Record<string, EntryBlock>>;

/** What is asked about a shot, after what was answered so far. */
export function entryBlocks({ inspectionState, method }: ResultEntries): readonly EntryBlock[] {
  // The order returned is the order on the form. A branch changed here has to be changed in
  // readResultEntries as well, or something typed would be shown but not read.
  const { state, group, geometry, notes } = BLOCKS;
  if (inspectionState === 'not_inspected') return [state, notes];
  if (inspectionState === 'dead_centre') return [state, group, geometry, notes];
  return [state, BLOCKS.method, BLOCKS[method], group, geometry, notes];
}

/** Asked when a result says that the group was dead centre, though perhaps nobody has entered its impact yet. */
export function deadCentreQuestion(entries: ResultEntries): Question | null {
  // In the other cases the impact isn't on the form, and its 0 and 0 are merely what it started
  // with.
  if (entries.inspectionState !== 'observed' || entries.method !== 'measured') return null;
  const { impactVertical, impactHorizontal } = formValues(IMPACT, entries);
  // One axis away from 0 shows that an impact was entered: 0 and 3 asks nothing.
  if (impactVertical !== 0 || impactHorizontal !== 0) return null;
  return {
    title: 'Was the group dead centre?',
    message: 'The impact stands at 0 and 0. Once saved, the result stays in the history.',
    confirm: 'DEAD CENTRE',
    cancel: 'ENTER THE IMPACT',
  };
}

/** What the entries say about a shot. Fields that the choices hide aren't read. */
export function readResultEntries(
  entries: ResultEntries,
  { actualInitialDial }: UsedSolutionShotEvent,
): Pick<ObservationInput, 'evidence' | 'group'> {
  // Returns before the group is read, so a centre left half entered can't stop a shot that wasn't
  // inspected.
  if (entries.inspectionState === 'not_inspected') return { evidence: { method: 'not_inspected' } };
  // Read for a dead centre too, so a centre with one axis missing throws there as well.
  const group = readGroup(entries);
  if (entries.inspectionState === 'dead_centre') {
    return { group, evidence: { method: 'measured_impact', inspectionState: 'dead_centre' } };
  }
  return {
    group,
    evidence: entries.method === 'measured' ? readImpact(entries) : readDials(entries, actualInitialDial),
  };
}

function readImpact(entries: ResultEntries): ObservedEvidence {
  const { impactVertical, impactHorizontal } = formValues(IMPACT, entries);
  return {
    method: 'measured_impact',
    inspectionState: 'observed',
    vertical: offset(impactVertical, 'HIGH', 'LOW'),
    horizontal: offset(impactHorizontal, 'RIGHT', 'LEFT'),
  };
}

/**
 * Splits a signed number into size and direction: −3.5 becomes 3.5 LOW. Zero takes the positive
 * word, so 0 reads as 0 HIGH.
 */
function offset<Positive, Negative>(offsetCm: number, positive: Positive, negative: Negative) {
  return {
    magnitude: Math.abs(offsetCm),
    unit: 'cm' as const,
    direction: offsetCm < 0 ? negative : positive,
  };
}

function readDials(
  entries: ResultEntries,
  { elevationClicks, windClicks }: UsedSolutionShotEvent['actualInitialDial'],
): ObservedEvidence {
  // The initial clicks come from the shot, never from the form. Fired at 40 with 4 DOWN typed and
  // no final dial, the axis holds 40, a change of 4 DOWN, and null. Where change and final dial
  // are both given, both are passed on without being compared here.
  const typed = formValues(DIALLED, entries);
  return {
    method: 'dialled_to_centre',
    elevation: {
      initialClicks: elevationClicks,
      change: change(typed.elevationChange, typed.elevationDirection),
      finalClicks: typed.finalElevationDial,
    },
    wind: {
      initialClicks: windClicks,
      change: change(typed.windChange, typed.windDirection),
      finalClicks: typed.finalWindDial,
    },
  };
}

function change<Direction>(changeClicks: number | null, direction: Direction) {
  // Blank stays null, so it isn't taken for a change of 0. The direction alone decides the way: −4
  // with DOWN is 4 DOWN.
  return changeClicks === null ? null : { magnitude: Math.abs(changeClicks), direction };
}

function readGroup(entries: ResultEntries): ObservedGroupInput {
  const { centreVertical, centreHorizontal, extremeSpread, meanRadius, shotCount } = formValues(
    GROUP,
    entries,
  );
  // True when exactly one axis is blank. Half a centre is refused with an error, so callers have
  // to be ready for one.
  if ((centreVertical === null) !== (centreHorizontal === null)) {
    throw new Error('Enter both group-centre axes in mm, or leave both blank.');
  }
  // One measure is enough for a size, and the other then stays null. A typed 0 counts as measured.
  const isMeasured = extremeSpread !== null || meanRadius !== null;
  // A blank centre leaves its key out altogether, while a missing size is given as null.
  return {
    shotCount,
    ...(centreVertical !== null &&
      centreHorizontal !== null && {
        centre: { verticalMm: centreVertical, horizontalMm: centreHorizontal, source: 'manual' },
      }),
    size: isMeasured ? { extremeSpreadMm: extremeSpread, meanRadiusMm: meanRadius, source: 'manual' } : null,
  };
}
