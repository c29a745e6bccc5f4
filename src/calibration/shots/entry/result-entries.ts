import { TURRET_SIDES } from '../../../ballistics/dial-text';
import type { Question } from '../../../core/asking';
import type { SeenWords } from '../../../records/charges/written-charges';
import { doubtOf } from '../../../records/plausible/plausible';
import { groupDoubt, radiusDoubt } from '../../../records/plausible/plausible-group';
import { roundTo } from '../../../shared/numbers';
import {
  type Doubt,
  type FormField,
  type FormLine,
  type FormOption,
  formValues,
  mayBeBlank,
  numberField,
} from '../../../ui/form/fields';
import { type Sides, toldWithSide, withSides } from '../../../ui/form/sides';
import { readTypedNumber } from '../../../ui/form/typed-number';
import { inUnit } from '../../../ui/form/typed-unit';
import type { DopeObservation, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import type { ActualDial } from './actual-dial';
import { DIALLED, type DialledEntries, NOTHING_DIALLED, readDials, turnedClicks } from './dialled-entries';
import { type NamedLoad, roundsBlock } from './named-load';
import type { ObservationInput, ObservedGroupInput } from './observation';
import { impactInMm, type ObservedEvidence } from './observed-evidence';
import { NOTES, OF_ITS_LOAD, type RoundsEntries } from './other-rounds';
import {
  farHitDoubt,
  isOffAsBefore,
  offPaperDoubt,
  reticleDoubt,
  type SeenShot,
  strayHitDoubt,
} from './result-doubts';

/** A result as it is entered; numbers are texts, as typed. */
export interface ResultEntries extends DialledEntries, RoundsEntries {
  inspectionState: 'observed' | 'dead_centre' | 'not_inspected';
  method: 'measured' | 'dialled';
  impactVertical: string;
  impactHorizontal: string;
  /** A photo tells millimetres; who corrects what it told goes on in them. */
  impactUnit: 'cm' | 'mm';
  centreVertical: string;
  centreHorizontal: string;
  extremeSpread: string;
  meanRadius: string;
  shotCount: string;
  confidence: DopeObservation['confidence']['level'];
  notes: string;
  /** Said when the result is saved; whoever corrects one is asked again. */
  wasCalm?: boolean;
}

export const VERTICAL_SIDES = ['HIGH', 'LOW'] as const;
export const HORIZONTAL_SIDES = ['RIGHT', 'LEFT'] as const;

/** Each shot begins with these: whoever dialled the last one to the centre may have a hole to measure now. */
export const FIRST_ENTRIES: ResultEntries = {
  inspectionState: 'observed',
  method: 'measured',
  impactVertical: '0',
  impactHorizontal: '0',
  impactUnit: 'cm',
  ...NOTHING_DIALLED,
  centreVertical: '',
  centreHorizontal: '',
  extremeSpread: '',
  meanRadius: '',
  // Nobody but the shooter knows how many were fired, and how sure the result is: what is learned from it hangs on both.
  shotCount: '',
  confidence: 'medium',
  notes: '',
  ...OF_ITS_LOAD,
};

/** Whether anything was entered. */
export function isBegun(entries: ResultEntries): boolean {
  const keys = Object.keys(FIRST_ENTRIES) as (keyof ResultEntries)[];
  return keys.some((key) => entries[key] !== FIRST_ENTRIES[key]);
}

/** Whether anything was entered of where the shot went, and not only of how it was fired. */
export function tellsOfHit(entries: ResultEntries): boolean {
  const { method, notes, shotCount, confidence } = FIRST_ENTRIES;
  return isBegun({ ...entries, ...OF_ITS_LOAD, method, notes, shotCount, confidence });
}

const choice = <Key extends keyof ResultEntries>(
  key: Key,
  label: string,
  options: readonly (FormOption & { value: ResultEntries[Key] })[],
): FormField<Key, ResultEntries[Key]> => ({
  key,
  label,
  options,
  read: (value) => value as ResultEntries[Key],
});

const millimetres = <Key extends keyof ResultEntries>(key: Key, label: string) =>
  mayBeBlank(
    numberField(key, label, { suffix: 'mm', isOnTarget: true, placeholder: 'optional', min: 0 }),
    null,
  );

const STATE = choice('inspectionState', 'Inspection state', [
  { value: 'observed', label: 'OBSERVED' },
  { value: 'dead_centre', label: 'DEAD CENTRE' },
  { value: 'not_inspected', label: 'NOT INSPECTED' },
]);

const METHOD = choice('method', 'DOPE method', [
  { value: 'measured', label: 'MEASURED IMPACT' },
  { value: 'dialled', label: 'DIALLED TO CENTRE' },
]);

function impactFields(unit: ResultEntries['impactUnit']) {
  const measure = unit === 'mm' ? 'impactMm' : 'impactCm';
  const field = <Key extends string>(key: Key, label: string) => {
    const size = numberField(key, label, { suffix: unit, isOnTarget: true, min: 0 });
    // Earlier releases kept the unit with what was typed.
    return { ...size, read: (typed: string) => size.read(inUnit(typed, unit)) };
  };
  const doubtAlong = (side: 'heightMm' | 'widthMm') => (size: number, seen: SeenResult) => {
    if (unit === 'mm') return doubtOf(measure, size);
    const turret = side === 'heightMm' ? 'elevationClicks' : 'windClicks';
    return (
      (isOffAsBefore(size, seen, turret) ? undefined : doubtOf(measure, size)) ??
      offPaperDoubt(size, seen, side) ??
      farHitDoubt(size, seen, turret) ??
      reticleDoubt(size, seen)
    );
  };
  const size = { ...field('impactVertical', 'Impact vertical'), doubt: doubtAlong('heightMm') };
  const vertical = withSides(size, VERTICAL_SIDES);
  const horizontal = { ...field('impactHorizontal', 'Impact horizontal'), doubt: doubtAlong('widthMm') };
  return [
    {
      ...vertical,
      doubt: (up: number, seen: SeenResult) =>
        vertical.doubt?.(up, seen) ?? (unit === 'cm' ? strayHitDoubt(up, seen) : undefined),
    },
    withSides(horizontal, HORIZONTAL_SIDES),
  ] as const satisfies readonly FormLine[];
}

const IMPACT = impactFields('cm');
const IMPACT_ON_PHOTO = impactFields('mm');

/** What the entries are judged beside. */
export interface SeenResult extends ResultEntries, SeenWords, SeenShot {
  shotCount: string;
  extremeSpread: string;
  meanRadius: string;
  distanceM?: number;
}

interface TypedLength {
  /** As it would have been typed in the unit of its field. */
  text: string;
  mm: number | null;
}

/** What was measured on a target, as it is compared with the rest. */
export function typedLength(typed: string, unit: ResultEntries['impactUnit']): TypedLength {
  const text = inUnit(typed, unit);
  const size = readTypedNumber(text);
  return { text, mm: size && impactInMm(size, unit) };
}

const asMillimetres = (cm: number) => String(roundTo(impactInMm(cm, 'cm'), 2));

/** The impact above is in centimetres, and the group's centre is the same place: one number in both is the same measurement. */
const centre = <Key extends keyof ResultEntries>(
  key: Key,
  label: string,
  sides: Sides,
  impactKey: 'impactVertical' | 'impactHorizontal',
  turret: keyof ActualDial,
) => {
  const field = withSides(
    {
      ...millimetres(key, label),
      doubt(mm: number | null, seen: SeenResult): Doubt | undefined {
        const { inspectionState, method, impactUnit } = seen;
        const isInCm = inspectionState === 'observed' && method === 'measured' && impactUnit !== 'mm';
        const { mm: impactMm } = typedLength(seen[impactKey], seen.impactUnit);
        if (!mm || !isInCm || !impactMm || Math.abs(impactMm) !== impactInMm(mm, 'cm')) return undefined;
        return {
          message: `${mm} mm? The impact above is ${mm} cm.`,
          instead: asMillimetres(mm),
          isBeside: true,
        };
      },
    },
    sides,
  );
  return {
    ...field,
    doubt: (mm: number | null, seen: SeenResult) =>
      field.doubt?.(mm, seen) ??
      notCentredDoubt(mm, seen) ??
      turnedAwayDoubt(mm, seen, sides, turret) ??
      elsewhereDoubt(mm, seen, typedLength(seen[impactKey], seen.impactUnit), sides),
  };
};

/** Whoever measures one place twice is off by less. */
export const SAME_PLACE_MM = 10;

function elsewhereDoubt(
  mm: number | null,
  { inspectionState, method, impactUnit }: SeenResult,
  impact: TypedLength,
  sides: Sides,
): Doubt | undefined {
  if (mm === null || impact.mm === null || inspectionState !== 'observed' || method !== 'measured')
    return undefined;
  if (Math.abs(impact.mm - mm) <= SAME_PLACE_MM) return undefined;
  return {
    isBeside: true,
    message: `The impact above is ${toldWithSide(impact.text, sides).replace(' ', ` ${impactUnit} `)}, and the group’s centre is the same place. Is this correct?`,
  };
}

/** Where a group was dead centre, its centre is nowhere else: the clicks would learn from the one, and the history would tell the other. */
function notCentredDoubt(mm: number | null, seen: SeenResult): Doubt | undefined {
  if (seen.inspectionState !== 'dead_centre' || Math.abs(mm ?? 0) <= SAME_PLACE_MM) return undefined;
  const { centreVertical, centreHorizontal, impactUnit } = seen;
  const [vertical, horizontal] = impactLines(impactUnit);
  const [up, right] = GEOMETRY;
  const inMm = (size: string) => `${size || '0'} mm`;
  return {
    message: 'DEAD CENTRE is chosen above, and this is beside the centre. Which one is right?',
    mayStand: false,
    isFault: true,
    answers: [
      {
        label: 'IT HIT HERE',
        keeps: [],
        into: [
          { field: STATE, text: 'observed' },
          { field: METHOD, text: 'measured' },
          { field: vertical, text: inMm(centreVertical) },
          { field: horizontal, text: inMm(centreHorizontal) },
        ],
      },
      {
        label: 'IT WAS DEAD CENTRE',
        keeps: [],
        into: [
          { field: up, text: '0' },
          { field: right, text: '0' },
        ],
      },
    ],
  };
}

/** UP for DOWN is a slip that the group's own place shows. */
function turnedAwayDoubt(
  mm: number | null,
  seen: SeenResult,
  sides: Sides,
  turret: keyof ActualDial,
): Doubt | undefined {
  if (seen.inspectionState !== 'observed' || seen.method !== 'dialled' || !mm) return undefined;
  const turned = turnedClicks(seen, seen.fired, turret);
  if (Math.abs(mm) <= SAME_PLACE_MM || Math.sign(mm) !== Math.sign(turned)) return undefined;
  const [side, way] = [sides, TURRET_SIDES[turret]].map((names) => names[mm > 0 ? 0 : 1]);
  return {
    isBeside: true,
    message: `The turret was turned ${way}, which doesn’t centre a group that is ${side}. Is this correct?`,
  };
}

const GEOMETRY = [
  centre('centreVertical', 'Group centre vertical', VERTICAL_SIDES, 'impactVertical', 'elevationClicks'),
  centre('centreHorizontal', 'Group centre horizontal', HORIZONTAL_SIDES, 'impactHorizontal', 'windClicks'),
  [
    {
      ...millimetres('extremeSpread', 'Extreme spread'),
      doubt: (mm: number | null, { distanceM, shotCount }: SeenResult) =>
        groupDoubt(mm, { distanceM, shotCount: readTypedNumber(shotCount) }),
    },
    {
      ...millimetres('meanRadius', 'Mean radius'),
      doubt: (mm: number | null, { distanceM, extremeSpread }: SeenResult) =>
        radiusDoubt(mm, readTypedNumber(extremeSpread)) ?? groupDoubt(mm, { distanceM }, 'radius'),
    },
  ],
] as const satisfies readonly FormLine[];

const COUNT = numberField('shotCount', 'Shot count', { whole: true, min: 1 });
const SHOT_COUNT = {
  ...COUNT,
  read(typed: string) {
    if (typed.trim() === '') throw new Error('Enter how many shots were fired.');
    return COUNT.read(typed);
  },
};

const GROUP = [...GEOMETRY, SHOT_COUNT] as const satisfies readonly FormLine[];

/** Fields that belong together, and what is said above them. */
export interface EntryBlock {
  /** Few need them: they show once this is pressed. */
  addLabel?: string;
  /** Where that press says something by itself: whether it was said, and what takes it back. */
  said?: {
    isSo: boolean;
    says: Partial<ResultEntries>;
    takeBack: { label: string; says: Partial<ResultEntries> };
  };
  note?: string;
  /** What nobody has to read for it. */
  quiet?: string;
  lines: readonly FormLine[];
}

const BLOCKS = {
  state: { lines: [STATE] },
  method: { lines: [METHOD] },
  dialled: {
    note: 'Enter what the turrets read once the group was centred, or how far you turned them. One of the two is enough.',
    quiet:
      'Initial absolute dials are locked from I USED THIS SOLUTION. Enter a positive magnitude with an explicit direction and/or the final absolute dial.',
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
  notes: { lines: [NOTES] },
} as const satisfies Readonly<Record<string, EntryBlock>>;

/** The clicks of a result are those that its shot was fired with; `formerClick` tells them where the rifle has others by now. */
const dialledBlock = (formerClick: string): EntryBlock => {
  const { note, ...block } = BLOCKS.dialled;
  return { ...block, note: formerClick ? `${note} One click is ${formerClick} here, as on that day.` : note };
};

/** What is asked about a shot, after what was answered so far; `others` are the other loads that it may have been fired with. */
export function entryBlocks(
  entries: ResultEntries,
  formerClick = '',
  others: readonly NamedLoad[] = [],
): readonly EntryBlock[] {
  const { inspectionState, method, impactUnit } = entries;
  const { state, group, geometry, notes } = BLOCKS;
  const otherRounds: EntryBlock = roundsBlock(entries, others);
  if (inspectionState === 'not_inspected') return [state, notes];
  if (inspectionState === 'dead_centre') return [state, group, geometry, otherRounds, notes];
  const found =
    method === 'measured' ? { note: ANY_UNIT, lines: impactLines(impactUnit) } : dialledBlock(formerClick);
  return [state, BLOCKS.method, found, group, geometry, otherRounds, notes];
}

const ANY_UNIT = 'You can also write it as your reticle or turret tells it: “0.6 mil” or “5 clicks”.';

const impactLines = (unit: ResultEntries['impactUnit']) => (unit === 'mm' ? IMPACT_ON_PHOTO : IMPACT);

/** Asked when a result says that the group was dead centre, though perhaps nobody has entered its impact yet. */
export function deadCentreQuestion(entries: ResultEntries): Question | null {
  if (entries.inspectionState !== 'observed' || entries.method !== 'measured') return null;
  const { impactVertical, impactHorizontal } = formValues(impactLines(entries.impactUnit), entries);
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
  if (entries.inspectionState === 'not_inspected') return { evidence: { method: 'not_inspected' } };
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
  const { impactVertical, impactHorizontal } = formValues(impactLines(entries.impactUnit), entries);
  return {
    method: 'measured_impact',
    inspectionState: 'observed',
    vertical: offset(impactVertical, entries.impactUnit, 'HIGH', 'LOW'),
    horizontal: offset(impactHorizontal, entries.impactUnit, 'RIGHT', 'LEFT'),
  };
}

function offset<Positive, Negative>(
  signed: number,
  unit: ResultEntries['impactUnit'],
  positive: Positive,
  negative: Negative,
) {
  return { magnitude: Math.abs(signed), unit, direction: signed < 0 ? negative : positive };
}

function readGroup(entries: ResultEntries): ObservedGroupInput {
  const { centreVertical, centreHorizontal, extremeSpread, meanRadius, shotCount } = formValues(
    GROUP,
    entries,
  );
  if ((centreVertical === null) !== (centreHorizontal === null)) {
    throw new Error('Enter both group-centre axes in mm, or leave both blank.');
  }
  const isMeasured = extremeSpread !== null || meanRadius !== null;
  return {
    shotCount,
    ...(centreVertical !== null &&
      centreHorizontal !== null && {
        centre: { verticalMm: centreVertical, horizontalMm: centreHorizontal, source: 'manual' },
      }),
    size: isMeasured ? { extremeSpreadMm: extremeSpread, meanRadiusMm: meanRadius, source: 'manual' } : null,
  };
}
