import { toFps } from '../../chronograph/export-units';
import { listShownIn, unitOfList } from '../../chronograph/velocity-lists';
import { ownNote } from '../../records/app-notes';
import { type HeldGrains, readHeldGrains } from '../../records/charges/held-rounds';
import { powderDoubt } from '../../records/charges/words';
import { plausible } from '../../records/plausible/plausible';
import { groupDoubt, radiusDoubt } from '../../records/plausible/plausible-group';
import { roundTo } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { inWords } from '../../shared/words';
import { type Doubt, type FormOption, fieldProblem, type RecordField } from '../../ui/form/fields';
import { dateDoubt } from '../../ui/form/typed-date';
import { readingNote, readTypedCount, readTypedNumber } from '../../ui/form/typed-number';
import type {
  BoreState,
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentRunStatus,
  GroupMeasurements,
} from '../model/records/run-types';
import { angleDoubt, deviationDoubt, shotBeforeLoadedDoubt } from './impossible-results';
import { readRunTime, shownRunTime } from './run-times';

/** A field of a run: what it shows of it, and what a typed text makes of it. A text that is no value makes it empty. */
export interface RunField extends RecordField<DevelopmentRun> {
  /** Whoever takes or loads the rounds may go by what is written there: it is judged beside what is planned and published for them. */
  isWords?: boolean;
  /** The keys of all values that are read from the same display, and in its unit. */
  display?: readonly string[];
}

type Look = Partial<
  Pick<RunField, 'multiline' | 'placeholder' | 'fullName' | 'doubt' | 'isOnTarget' | 'display'>
>;

/** Reads and writes one member of a record. */
interface Reading<Value>
  extends Pick<RunField, 'keyboard' | 'unit' | 'note' | 'problem' | 'readings' | 'isWords'> {
  read(typed: string): Value;
  show(value: Value): string;
}

/** A keyboard leaves a space behind a word that it suggests. */
const text: Reading<string> = { read: (typed) => typed.trim(), show: (value) => value, isWords: true };

/** What the app noted of a file stays with that: nobody has to read it among their own words. */
const ownWords: Reading<string> = { ...text, show: ownNote };

/** Most rounds held what was planned, and say nothing of it. */
const nameIfOther: Reading<string | undefined> = { ...text, show: (name = '') => name };

const LEAST = -Infinity;

/** A number that may be left out. */
const number = (least = LEAST): Reading<number | null> => ({
  keyboard: 'decimal',
  note: readingNote,
  read(typed) {
    const value = readTypedNumber(typed);
    if (value === null && typed.trim()) throw new Error('Enter a number, such as 12.5, or leave it empty.');
    return value;
  },
  problem: (value) =>
    typeof value === 'number' && value < least ? `Enter ${least} or more, or leave it empty.` : undefined,
  show: textOf,
});

/** A charge that was found in rounds. */
const heldCharge: Reading<HeldGrains | null | undefined> = {
  ...number(0),
  isWords: true,
  read: (typed) => readHeldGrains(typed, () => number(0).read(typed)),
};

/** A speed, typed in the chosen unit. A text may say another one: "813.2 m/s". */
const speed: Reading<number | null> = {
  ...number(0),
  unit: 'fps',
  read(typed) {
    const value = number(0).read(listShownIn(typed, unitOfList(typed)));
    return value === null ? null : roundTo(toFps(value, unitOfList(typed)), 3);
  },
};

const celsius: Reading<number | null> = { ...number(), unit: '°C' };

const NO_TIME = 'Enter a day, such as 2026-08-21, or a day and a time: 2026-08-21 14:30.';

const time: Reading<string | null> = {
  read(typed) {
    const value = readRunTime(typed);
    if (value === null && typed.trim()) {
      throw new Error(time.readings?.(typed) ? dateDoubt(typed)?.message : NO_TIME);
    }
    return value;
  },
  readings(typed) {
    const { readings } = dateDoubt(typed) ?? {};
    return readings?.every(({ enters }) => readRunTime(enters) !== null) ? readings : undefined;
  },
  show: shownRunTime,
};

/** How many there were, where somebody says so. */
const countIfTold: Reading<number | null | undefined> = {
  keyboard: 'digits',
  read(typed) {
    const count = readTypedCount(typed);
    if (typed.trim() && !(count && count > 0 && Number.isInteger(count))) {
      throw new Error('Enter a whole number, such as 2, or leave it empty.');
    }
    return count;
  },
  show: textOf,
};

/** A count of shots: whatever is none counts as none. */
const shots: Reading<number> = {
  keyboard: 'digits',
  read: (typed) => Math.max(0, Math.trunc(readTypedCount(typed) ?? 0)),
  note(typed) {
    const count = shots.read(typed);
    return typed.trim() && typed.trim() !== String(count) ? `Counts as ${count}.` : undefined;
  },
  show: textOf,
};

type Members<Subject, Value> = {
  [Name in keyof Subject]-?: Subject[Name] extends Value
    ? Value extends Subject[Name]
      ? Name
      : never
    : never;
}[keyof Subject];

/** What the field makes of a text, for a place that must not hold one that can't be read. */
const storedValue = <Value>(reading: Reading<Value>, typed: string): Value =>
  reading.read(fieldProblem({ key: '', label: '', ...reading }, typed) ? '' : typed);

const detail = <Value>(
  key: Members<DevelopmentRun, Value>,
  label: string,
  { show, ...reading }: Reading<Value>,
  look?: Look,
): RunField => ({
  key,
  label,
  ...reading,
  ...look,
  load: (run) => show(run[key] as Value),
  enter: (run, typed) => ({ ...run, [key]: storedValue({ show, ...reading }, typed) }),
});

/** Stored codes as somebody reads them on a button. */
export const codeOptions = (codes: readonly string[]): FormOption[] =>
  codes.map((value) => ({ value, label: inWords(value) }));

const choice = <Value extends string>(
  key: 'status' | 'boreState',
  label: string,
  codes: readonly Value[],
): RunField => ({
  key,
  label,
  options: codeOptions(codes),
  read: (typed) => typed,
  load: (run) => run[key],
  enter: (run, typed) => ({ ...run, [key]: typed }),
});

const STATUSES: readonly DevelopmentRunStatus[] = [
  'planned',
  'loaded',
  'at_range',
  'partial',
  'complete',
  'stopped',
];
const BORE_STATES: readonly BoreState[] = ['clean', 'fouled', 'unknown'];

/** No run was loaded or shot before that. */
const EARLIEST = '2000';
const dayDoubt = (time: unknown): Doubt | undefined =>
  typeof time === 'string' ? dateDoubt(shownRunTime(time), undefined, EARLIEST) : undefined;

/** An example would look like a date that was entered. */
const DAY = { placeholder: 'YYYY-MM-DD', doubt: dayDoubt };

/** What is the same for the whole run, in the order in which it is asked. */
export const RUN_DETAILS = {
  label: detail('label', 'Run label', text),
  status: choice('status', 'STATUS', STATUSES),
  measured: [
    detail('loadedAt', 'Date loaded', time, DAY),
    detail('shotAt', 'Date shot', time, {
      ...DAY,
      doubt: (at, run) => dayDoubt(at) ?? shotBeforeLoadedDoubt(at, run),
    }),
    detail('distanceM', 'Distance (m)', { ...number(0), unit: 'm' }, plausible('distanceM')),
    detail('ambientTemperatureC', 'Ambient temp (°C)', celsius, plausible('temperatureC')),
    detail('ammunitionTemperatureC', 'Ammunition temp (°C)', celsius, plausible('temperatureC')),
    detail('shooter', 'Shooter', text),
    detail('wind', 'Wind / conditions', text),
    detail('muzzleDevice', 'Muzzle device / tuner', text),
  ],
  boreState: choice('boreState', 'BORE STATE', BORE_STATES),
  notes: detail('notes', 'Run notes', text, { multiline: true }),
} as const;

export const pointKey = (resultId: string, member: string): string => `point.${resultId}.${member}`;

export const velocitiesKey = (resultId: string): string => pointKey(resultId, 'velocities');

/** Whether the field of this key stands at the point. */
export const isAtPoint = (key: string, resultId: string): boolean => key.startsWith(pointKey(resultId, ''));

function pointField<Value>(
  { id, place }: { id: string; place: number },
  member: Members<DevelopmentPointResult, Value>,
  label: string,
  { show, ...reading }: Reading<Value>,
  look?: Look,
): RunField {
  return {
    key: pointKey(id, member),
    label,
    fullName: `Point ${place}, ${label}`,
    ...reading,
    ...look,
    load({ results }) {
      const result = results.find((each) => each.id === id);
      return result ? show(result[member] as Value) : '';
    },
    enter: (run, typed) => ({
      ...run,
      results: run.results.map((result) =>
        result.id === id ? { ...result, [member]: storedValue({ show, ...reading }, typed) } : result,
      ),
    }),
  };
}

/** What somebody has counted stays so when the rounds of a file go again. */
const countField = (at: { id: string; place: number }): RunField => {
  const field = pointField(at, 'actualShotsFired', 'Shots fired', shots);
  return {
    ...field,
    enter(run, typed) {
      const entered = field.enter(run, typed);
      const results = entered.results.map((result) =>
        result.id === at.id ? { ...result, countedShots: result.actualShotsFired } : result,
      );
      return { ...entered, results };
    },
  };
};

/** An angle is a size only at a known distance. */
const distanceDoubt = (sizeMoa: unknown, { distanceM }: DevelopmentRun): Doubt | undefined =>
  typeof sizeMoa !== 'number' || distanceM
    ? undefined
    : {
        message:
          'The distance is missing in the run’s details: without it, no analysis can count this group. Leave it so?',
      };

/** `place` counts from 1: the fields of thirty points must not sound alike. */
export function pointFields(id: string, place: number) {
  const at = { id, place };
  const measured = (member: keyof GroupMeasurements, label: string, least?: number, look?: Look) =>
    pointField(at, member, label, number(least), { isOnTarget: true, ...look });
  /** Judges a value beside the others of the point. */
  const beside =
    (judge: (value: unknown, result: DevelopmentPointResult, run: DevelopmentRun) => Doubt | undefined) =>
    (value: unknown, run: DevelopmentRun) => {
      const result = run.results.find((each) => each.id === id);
      return result && judge(value, result, run);
    };
  const display = ['summaryAverageVelocityFps', 'summaryEsFps', 'summarySdFps'].map((member) =>
    pointKey(id, member),
  );
  const groupSizeDoubt = (sizeMm: unknown, { distanceM, results }: DevelopmentRun) => {
    const others = results.flatMap((result) => (result.id === id ? [] : result.groupSizeMm));
    return groupDoubt(sizeMm, { distanceM, others });
  };
  return {
    shots: countField(at),
    groupSize: measured('groupSizeMm', 'Group size (mm)', 0, { doubt: groupSizeDoubt }),
    groups: pointField(at, 'groupsShot', 'Number of groups', countIfTold),
    group: [
      measured('groupSizeMoa', 'Group size (MOA)', 0, {
        doubt: beside((moa, result, run) => distanceDoubt(moa, run) ?? angleDoubt(moa, result, run)),
      }),
      measured('meanRadiusMm', 'Mean radius (mm)', 0, {
        doubt: beside(
          (radiusMm, { groupSizeMm }, { distanceM }) =>
            radiusDoubt(radiusMm, groupSizeMm) ?? groupDoubt(radiusMm, { distanceM }, 'radius'),
        ),
      }),
      measured('centroidXmm', 'Group centre X right (mm)'),
      measured('centroidYmm', 'Group centre Y high (mm)'),
    ],
    device: [
      pointField(at, 'summaryAverageVelocityFps', 'Summary average fps', speed, {
        display,
        ...plausible('muzzleVelocityFps'),
      }),
      pointField(at, 'summaryEsFps', 'Summary ES fps', speed, { display }),
      pointField(at, 'summarySdFps', 'Summary SD fps', speed, { display, doubt: beside(deviationDoubt) }),
    ],
    charge: pointField(
      at,
      'heldGrains',
      'Charge really in these rounds (gr)',
      heldCharge,
      plausible('powderChargeGrains'),
    ),
    ofSome: {
      ...pointField(
        at,
        'grainsOfSome',
        'Charge of some of these rounds (gr)',
        heldCharge,
        plausible('powderChargeGrains'),
      ),
      isOnlyAnswered: true,
    },
    powder: pointField<string | undefined>(at, 'heldPowder', 'Powder really in these rounds', nameIfOther, {
      doubt: (name) => (typeof name === 'string' ? powderDoubt(name) : undefined),
    }),
    notes: pointField(at, 'notes', 'Point notes', ownWords, { multiline: true }),
  };
}

/** Every field of a run, from the top down. */
export const fieldsOfRun = remembered(({ results }: DevelopmentRun): readonly RunField[] => [
  ...Object.values(RUN_DETAILS).flat(),
  ...results.flatMap(({ id }, i) => Object.values(pointFields(id, i + 1)).flat()),
]);
