import type { DevelopmentPointResult, DevelopmentRun } from '../records/run-types';
import { MEASURED } from './run-versions';

// A run as fields that two phones may change without touching each other's: its own members, and these of each test point.

const COUNTS = ['actualShotsFired', 'countedShots'] as const;

const MEMBERS = [
  ...COUNTS,
  ...MEASURED,
  'groupsShot',
  'heldGrains',
  'grainsOfSome',
  'heldPowder',
  'shots',
  'captures',
  'functionObservations',
] as const satisfies readonly (keyof DevelopmentPointResult)[];

const fieldOf = (member: (typeof MEMBERS)[number], { testPointId }: DevelopmentPointResult) =>
  `${testPointId} ${member}`;

export function saidByRun({ updatedAt, results, ...said }: DevelopmentRun): object {
  const ofPoints = results.flatMap((result) =>
    MEMBERS.map((member) => [fieldOf(member, result), result[member]]),
  );
  return { ...said, ...Object.fromEntries(ofPoints) };
}

/** The more that were fired, the later somebody has counted. */
export const isCountOfShots = (field: string): boolean => COUNTS.some((count) => field.endsWith(` ${count}`));

/** Of the run, or of one test point. */
export const isNoteOfRun = (field: string): boolean => field === 'notes' || field.endsWith(' notes');

/** The version with these values of fields. */
export function withFieldsOfRun(
  version: DevelopmentRun,
  values: Readonly<Record<string, unknown>>,
): DevelopmentRun {
  const own = Object.entries(values).filter(([field]) => !field.includes(' '));
  const results = version.results.map((result) => {
    const members = MEMBERS.filter((member) => fieldOf(member, result) in values);
    const said = members.map((member) => [member, values[fieldOf(member, result)]]);
    return { ...result, ...Object.fromEntries(said) };
  });
  return { ...version, ...Object.fromEntries(own), results };
}
