import { VELOCITY_TEMPERATURE } from '../records/velocity/velocity-temperature';
import { type FormField, formValues, mayBeBlank } from '../ui/form/fields';
import { AS_DATE } from '../ui/form/typed-date';
import type { VelocityUnit } from './export-units';
import { inOtherUnit, listDoubt } from './velocity-doubts';
import { listTypedIn, typedVelocities, VELOCITY_LIST, velocityListProblem } from './velocity-lists';

// A notebook, or a chronograph that leaves no file, has its velocities only in writing.

export interface WrittenTexts {
  /** A list that isn't in feet per second says so: the chosen unit may change before it is saved. */
  velocities: string;
  firedOn: string;
  temperatureC: string;
}

export const NOTHING_WRITTEN: WrittenTexts = { velocities: '', firedOn: '', temperatureC: '' };

const FIRED_ON: FormField<'firedOn', string> = {
  key: 'firedOn',
  label: 'Date shot',
  placeholder: 'YYYY-MM-DD',
  required: true,
  read(typed) {
    // Without it, they would count for the barrel and the charge of today.
    if (!typed.trim()) throw new Error('Enter the day on which they were shot.');
    return AS_DATE.read(typed);
  },
  doubt: AS_DATE.doubt,
};

export const WHY_TEMPERATURE =
  'While they were shot. Warm powder is faster: on a much colder or warmer day, the app then says so.';

const TEMPERATURE = { ...mayBeBlank(VELOCITY_TEMPERATURE, null), hint: WHY_TEMPERATURE };

export function writtenLines(unit: VelocityUnit) {
  const velocities: FormField<'velocities', number[], WrittenTexts> = {
    key: 'velocities',
    label: `Velocities (${unit === 'mps' ? 'm/s' : 'fps'})`,
    hint: 'One for each round, with blanks between them. If only their mean was written down, enter that.',
    multiline: true,
    required: true,
    note: (typed) => VELOCITY_LIST.note(typed, unit),
    read(typed) {
      const list = listTypedIn(typed, unit);
      const problem = typed.trim() ? velocityListProblem(list) : 'Enter the velocities.';
      if (problem) throw new Error(problem);
      return typedVelocities(list);
    },
    readings(typed) {
      const meant = inOtherUnit(listTypedIn(typed, unit));
      return meant && [meant];
    },
    doubt(_, typed) {
      const list = listTypedIn(typed.velocities, unit);
      const message = listDoubt(list);
      return message ? { message, answer: inOtherUnit(list) } : undefined;
    },
  };
  return [velocities, FIRED_ON, TEMPERATURE] as const;
}

export const readWritten = (texts: WrittenTexts, unit: VelocityUnit) => formValues(writtenLines(unit), texts);
