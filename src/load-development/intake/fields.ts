/*
 * Turns a proposed row of an intake into form fields that show, check and correct its values. A
 * fixed definition for each value and velocity unit is joined to one row: `load` shows what the
 * row proposes, and `enter` sends what was typed through the review as a correction. Velocities
 * are kept in fps, and the unit only changes how they are shown and typed. Doubts about velocities
 * belong to the field itself, while a doubt about a size needs the run and the other rows, so it
 * is looked up separately by the field's key.
 */
import type { VelocityUnit } from '../../chronograph/export-units';
import {
  listTypedIn,
  parseVelocityList,
  typedVelocities,
  VELOCITY_LIST,
  velocityListProblem,
} from '../../chronograph/velocity-lists';
import { ownNote } from '../../records/app-notes';
import { groupDoubt } from '../../records/plausible/plausible-group';
import { stringDoubt } from '../../records/plausible/plausible-string';
import { roundTo } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { METRES_PER_FOOT } from '../../shared/units';
import type { FieldProblem, RecordField } from '../../ui/form/fields';
import { readingNote, readTypedNumber } from '../../ui/form/typed-number';
import type { ControlledIntake, IntakeRow, IntakeValues } from '../model/records/intake-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { angleDoubt } from '../run-editor/impossible-results';
import { isAccepted, isInRun, reviewDevelopmentIntakeRow } from './review';
import { unitDoubt } from './velocity-column';

/** A value that a row proposes. Whoever types there corrects the row. */
export type IntakeField = RecordField<ControlledIntake>;

const NO_SIZE = 'Enter a size of 0 or more, such as 12.5, or leave it empty.';

function readSize(typed: string): number | null {
  const size = readTypedNumber(typed);
  // An empty field gives null, so a size can be taken away again. Text that yields no number is
  // refused, as the trimmed text itself is the condition there. 0 passes, -1 doesn't.
  if (size === null ? typed.trim() : size < 0) throw new Error(NO_SIZE);
  return size;
}

function readVelocities(typed: string, unit: VelocityUnit): readonly number[] {
  const list = listTypedIn(typed, unit);
  const problem = velocityListProblem(list);
  if (problem) throw new Error(problem);
  return typedVelocities(list);
}

/** As they stand in a field for this unit. */
const listIn = (velocitiesFps: readonly number[], unit: VelocityUnit): string =>
  velocitiesFps.map((fps) => (unit === 'fps' ? fps : roundTo(fps * METRES_PER_FOOT, 2))).join(', ');

/**
 * Mapped over all values, so that a new one doesn't compile until it has a definition. The four
 * omitted members depend on the row, and `intakeFields` adds them.
 */
type Fields = {
  readonly [Name in keyof IntakeValues]: Omit<IntakeField, 'key' | 'fullName' | 'load' | 'enter'>;
};

const size = (label: string) => ({ label, keyboard: 'decimal', read: readSize, note: readingNote }) as const;

const fieldsIn = (unit: VelocityUnit): Fields => ({
  groupSizeMm: { ...size('Group size mm'), unit: 'mm', isOnTarget: true },
  groupSizeMoa: size('Group size MOA'),
  velocitiesFps: {
    label: `Velocities ${unit === 'fps' ? 'fps' : 'm/s'}`,
    multiline: true,
    note: (typed) => VELOCITY_LIST.note(typed, unit),
    read: (typed) => readVelocities(typed, unit),
  },
  notes: { label: 'Notes', read: (typed) => typed },
});

const FIELDS: Readonly<Record<VelocityUnit, Fields>> = { fps: fieldsIn('fps'), mps: fieldsIn('mps') };

/** What a text that can't be read leaves of the value: it must not stand there unseen. */
const BLANK: IntakeValues = { groupSizeMm: null, groupSizeMoa: null, velocitiesFps: [], notes: '' };

/**
 * `enter` must store something for whatever was typed, so the error ends here. With "abc" typed
 * over a size of 12.5, null is stored and not the old 12.5.
 */
function readOrBlank(member: keyof IntakeValues, typed: string, unit: VelocityUnit): unknown {
  try {
    return FIELDS[unit][member].read(typed);
  } catch {
    return BLANK[member];
  }
}

/**
 * `rowSizeDoubt` finds its row by building this key again, so both sides have to take it from
 * here.
 */
export const intakeFieldKey = ({ id }: IntakeRow, member: keyof IntakeValues): string => `${id}.${member}`;

/** `place` counts from 1: the fields of many rows must not sound alike. Velocities are typed in the chosen unit. */
export const intakeFields = (row: IntakeRow, place: number, unit: VelocityUnit = 'fps'): IntakeField[] =>
  (Object.keys(FIELDS[unit]) as (keyof IntakeValues)[]).map((member) => ({
    ...FIELDS[unit][member],
    key: intakeFieldKey(row, member),
    doubt(value) {
      if (member !== 'velocitiesFps') return undefined;
      const velocities = value as IntakeValues['velocitiesFps'];
      // What was typed in metres per second isn't asked whether it is in them.
      const read = unit === 'fps' ? velocities : parseVelocityList(row.raw.velocitiesFps);
      // In fps each value is among those read, so `unitDoubt` is always asked. In m/s, a single
      // value that isn't in the file's own text is enough to skip it.
      const ofUnit = velocities.every((fps) => read.includes(fps))
        ? unitDoubt(velocities, row.warnings, (converted) => listIn(converted, unit))
        : undefined;
      return ofUnit ?? stringDoubt(velocities);
    },
    fullName: `Row ${place}, ${FIELDS[unit][member].label}`,
    // Looked up by id in the intake that is passed in, since the captured `row` may be older than
    // the last correction.
    load({ rows }) {
      const value = rows.find(({ id }) => id === row.id)?.proposed[member];
      if (Array.isArray(value)) return listIn(value, unit);
      return member === 'notes' ? ownNote(textOf(value)) : textOf(value);
    },
    enter: (intake, typed) =>
      reviewDevelopmentIntakeRow(intake, row.id, 'corrected', { [member]: readOrBlank(member, typed, unit) }),
  }));

const SIZES = [
  ['groupSizeMm', 'mm'],
  ['groupSizeMoa', 'MOA'],
] as const;

/** Why the size of a row's group looks mistyped, at the run's distance and beside the other rows; or what it would replace. */
export function rowSizeDoubt(
  intake: ControlledIntake,
  key: string,
  run: DevelopmentRun,
): FieldProblem | undefined {
  const { rows } = intake;
  const { distanceM, results } = run;
  for (const [member, unit] of SIZES) {
    const row = rows.find((each) => intakeFieldKey(each, member) === key);
    const size = row?.proposed[member] ?? null;
    if (!row || size === null) continue;
    const others = rows.flatMap((each) => (each === row ? [] : each.proposed.groupSizeMm));
    const doubt =
      member === 'groupSizeMm'
        ? groupDoubt(size, { distanceM, others })
        : angleDoubt(size, row.proposed, run);
    const isOfPoint = ({ testPointId }: { testPointId: string }) => testPointId === row.testPointId;
    // The nearest earlier row that is accepted for this point but not yet in the run. Rows already
    // in it are passed over, so that the run's own result speaks for them.
    const before = rows
      .slice(0, rows.indexOf(row))
      .findLast(
        (each) =>
          isOfPoint(each) &&
          isAccepted(each) &&
          each.proposed[member] !== null &&
          !isInRun(run, intake, each),
      );
    // Falls back to the size itself, which means that nothing would be replaced. If the run holds
    // 11 mm and this row says 12.5, the question names 11; with an accepted row of 12 waiting
    // before it, it names 12.
    const held = before?.proposed[member] ?? results.find(isOfPoint)?.[member] ?? size;
    if (held === size) return doubt && { ...doubt, key, mayStand: true };
    const question = `${held} ${unit} stands at this test point already. Should ${size} ${unit} replace it?`;
    return {
      key,
      // Both are asked at once: an answer counts for all that was said.
      message: [doubt?.message, question].filter(Boolean).join(' '),
      instead: doubt?.instead,
      answer: { label: 'NO, IT STAYS', enters: '' },
      mayStand: true,
    };
  }
  // Reached when the key belongs to no size, or when that size is empty.
  return undefined;
}
