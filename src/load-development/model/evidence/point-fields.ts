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

/** The version with what the other one says in these fields. */
export function withFieldsOfRun(
  version: DevelopmentRun,
  other: DevelopmentRun,
  fields: readonly string[],
): DevelopmentRun {
  const own = fields.filter((field) => field in other);
  const changes = Object.fromEntries(own.map((field) => [field, other[field as keyof DevelopmentRun]]));
  const results = version.results.map((result) => {
    const counterpart = other.results.find(({ testPointId }) => testPointId === result.testPointId);
    const members = MEMBERS.filter((member) => fields.includes(fieldOf(member, result)));
    return { ...result, ...Object.fromEntries(members.map((member) => [member, counterpart?.[member]])) };
  });
  return { ...version, ...changes, results };
}
