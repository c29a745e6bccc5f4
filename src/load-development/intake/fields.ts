import { doubtOf } from '../../records/plausible';
import { stringDoubt } from '../../records/plausible-string';
import { textOf } from '../../shared/stored-values';
import type { RecordField } from '../../ui/form/fields';
import { readingNote, readTypedNumber } from '../../ui/form/typed-number';
import { parseVelocityList, velocityListTrouble } from '../run-editor/velocities';
import type { ControlledIntake, IntakeRow, IntakeValues } from './controlled-intake';
import { reviewDevelopmentIntakeRow, strangeVelocities } from './review';
import { unitDoubt } from './velocity-column';

/** A value that a row proposes. Whoever types there corrects the row. */
export type IntakeField = RecordField<ControlledIntake>;

const NO_SIZE = 'Enter a size of 0 or more, such as 12.5, or leave it empty.';

function readSize(typed: string): number | null {
  const size = readTypedNumber(typed);
  if (size === null ? typed.trim() : size < 0) throw new Error(NO_SIZE);
  return size;
}

function readVelocities(typed: string): readonly number[] {
  const trouble = velocityListTrouble(typed) ?? strangeVelocities(parseVelocityList(typed));
  if (trouble) throw new Error(trouble);
  return parseVelocityList(typed);
}

type Fields = {
  readonly [Name in keyof IntakeValues]: Omit<IntakeField, 'key' | 'fullName' | 'load' | 'enter'>;
};

const size = (label: string) => ({ label, keyboard: 'decimal', read: readSize, note: readingNote }) as const;

const FIELDS: Fields = {
  groupSizeMm: size('Group size mm'),
  groupSizeMoa: size('Group size MOA'),
  velocitiesFps: { label: 'Velocities fps', multiline: true, read: readVelocities },
  notes: { label: 'Notes', read: (typed) => typed },
};

/** What a text that can't be read leaves of the value: it must not stand there unseen. */
const BLANK: IntakeValues = { groupSizeMm: null, groupSizeMoa: null, velocitiesFps: [], notes: '' };

const readOrBlank = (member: keyof IntakeValues, typed: string): unknown => {
  try {
    return FIELDS[member].read(typed);
  } catch {
    return BLANK[member];
  }
};

export const intakeFieldKey = ({ id }: IntakeRow, member: keyof IntakeValues): string => `${id}.${member}`;

/** `place` counts from 1: the fields of many rows must not sound alike. */
export const intakeFields = (row: IntakeRow, place: number): IntakeField[] =>
  (Object.keys(FIELDS) as (keyof IntakeValues)[]).map((member) => ({
    ...FIELDS[member],
    key: intakeFieldKey(row, member),
    doubt(value) {
      if (member === 'groupSizeMm') return doubtOf('groupSizeMm', value);
      if (member !== 'velocitiesFps') return undefined;
      const velocities = value as IntakeValues['velocitiesFps'];
      return unitDoubt(velocities, row.warnings) ?? stringDoubt(velocities);
    },
    fullName: `Row ${place}, ${FIELDS[member].label}`,
    load({ rows }) {
      const value = rows.find(({ id }) => id === row.id)?.proposed[member];
      return Array.isArray(value) ? value.join(', ') : textOf(value);
    },
    enter: (intake, typed) =>
      reviewDevelopmentIntakeRow(intake, row.id, 'corrected', { [member]: readOrBlank(member, typed) }),
  }));
