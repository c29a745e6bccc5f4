import { namedVelocityUnit, type VelocityUnit } from './export-units';

// What a table of any chronograph says beside its velocities, in columns of their own.

const plain = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z]+/g, ' ')
    .trim();

const NOT_COUNTED = /^(?:ignored?|excluded?|rejected?|left out|skip(?:ped)?)$/;
const YES = /^(?:yes|y|true|1|x|ja|oui|✓|✔)$/i;
const UNIT = /^(?:(?:velocity|speed) )?units?$/;

/** Reads the lines below these headers: whether somebody has said that a shot doesn't count, and in which unit its velocity is. */
export function besideVelocities(header: readonly string[]) {
  const names = header.map(plain);
  const notCountedAt = names.findIndex((name) => NOT_COUNTED.test(name));
  // Some chronographs name no column but those with numbers.
  const mayNameUnit = (column: number) => !names[column] || UNIT.test(names[column]);
  return {
    isLeftOut: (cells: readonly string[]): boolean => YES.test(cells[notCountedAt]?.trim() ?? ''),
    unitOf: (cells: readonly string[]): VelocityUnit | null =>
      cells.map((cell, column) => (mayNameUnit(column) ? namedVelocityUnit(cell) : null)).find(Boolean) ??
      null,
  };
}
