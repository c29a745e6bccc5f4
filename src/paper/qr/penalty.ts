/*
 * Adds up points for what makes a symbol hard to scan; qrModules keeps the candidate with the
 * fewest. Rows and columns become strings, so that the same patterns serve both directions.
 */
import { at, DARK, type Modules, SIZE } from './modules';

const INDICES = Array.from({ length: SIZE }, (_, index) => index);

/** How hard a symbol is to read: long runs, blocks, what looks like a corner square, and much more of one colour. */
export function penalty(modules: Modules): number {
  const lines = [
    ...INDICES.map((row) => INDICES.map((column) => modules[at(row, column)]).join('')),
    ...INDICES.map((column) => INDICES.map((row) => modules[at(row, column)]).join('')),
  ];
  let points = 0;
  for (const line of lines) {
    // Five alike give 3 points, seven give 5.
    for (const [run] of line.matchAll(/0{5,}|1{5,}/g)) points += run.length - 2;
    // The lookahead takes up no characters, so matches that overlap are counted too.
    points += 40 * [...line.matchAll(/(?=10111010000|00001011101)/g)].length;
  }
  return points + 3 * blocks(modules) + 10 * Math.floor(Math.abs(darkShare(modules) - 50) / 5);
}

/**
 * Blocks may overlap: 3 by 3 of one colour count as four.
 */
function blocks(modules: Modules): number {
  const isBlock = (row: number, column: number) => {
    const color = modules[at(row, column)];
    return [at(row, column + 1), at(row + 1, column), at(row + 1, column + 1)].every(
      (place) => modules[place] === color,
    );
  };
  // Without the last index, column + 1 can't slip into the next row.
  const corners = INDICES.slice(0, -1);
  return corners.flatMap((row) => corners.filter((column) => isBlock(row, column))).length;
}

const darkShare = (modules: Modules) =>
  (modules.filter((module) => module === DARK).length * 100) / modules.length;
