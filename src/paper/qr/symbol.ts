import { dataCodewords, ecc } from './codewords';
import { at, DARK, LIGHT, type Modules, SIZE } from './modules';
import { penalty } from './penalty';

const FREE = 2;

/** The square in a corner, with its light edge as far as it falls inside the symbol. */
function setFinder(modules: Modules, top: number, left: number): void {
  for (let row = Math.max(0, top - 1); row <= Math.min(SIZE - 1, top + 7); row += 1) {
    for (let column = Math.max(0, left - 1); column <= Math.min(SIZE - 1, left + 7); column += 1) {
      const ring = Math.max(Math.abs(row - top - 3), Math.abs(column - left - 3));
      modules[at(row, column)] = ring === 2 || ring === 4 ? LIGHT : DARK;
    }
  }
}

/** Where each of the 15 format bits stands, the least significant first; every bit stands in two places. */
const FORMAT_PLACES = Array.from({ length: 15 }, (_, bit) => {
  const besideTopLeft = bit < 6 ? at(bit, 8) : [at(7, 8), at(8, 8), at(8, 7)][bit - 6];
  return [besideTopLeft ?? at(8, 14 - bit), bit < 8 ? at(8, SIZE - 1 - bit) : at(6 + bit, 8)];
});

const ALWAYS_DARK = at(13, 8);

/** All that is the same in every symbol; what is free belongs to the data. */
const PATTERNS = (() => {
  const modules = new Uint8Array(SIZE * SIZE).fill(FREE);
  setFinder(modules, 0, 0);
  setFinder(modules, 0, 14);
  setFinder(modules, 14, 0);
  for (let index = 8; index <= 12; index += 1) {
    modules[at(6, index)] = modules[at(index, 6)] = index % 2 === 0 ? DARK : LIGHT;
  }
  for (const place of FORMAT_PLACES.flat()) modules[place] = LIGHT;
  modules[ALWAYS_DARK] = DARK;
  return modules;
})();

/** The free modules in the order of the data: pairs of columns from the right, upwards and downwards in turn. */
const DATA_PLACES = [20, 18, 16, 14, 12, 10, 8, 5, 3, 1].flatMap((right, pair) =>
  Array.from({ length: SIZE }, (_, step) => (pair % 2 === 0 ? SIZE - 1 - step : step))
    .flatMap((row) => [at(row, right), at(row, right - 1)])
    .filter((place) => PATTERNS[place] === FREE),
);

/** Each mask inverts the data where its condition holds. */
const MASKS: ((row: number, column: number) => boolean)[] = [
  (row, column) => (row + column) % 2 === 0,
  (row) => row % 2 === 0,
  (_, column) => column % 3 === 0,
  (row, column) => (row + column) % 3 === 0,
  (row, column) => (Math.floor(row / 2) + Math.floor(column / 3)) % 2 === 0,
  (row, column) => ((row * column) % 2) + ((row * column) % 3) === 0,
  (row, column) => (((row * column) % 2) + ((row * column) % 3)) % 2 === 0,
  (row, column) => (((row * column) % 3) + ((row + column) % 2)) % 2 === 0,
];

const LOWEST_LEVEL = 0b01;
const FORMAT_GENERATOR = 0b10100110111;
const FORMAT_MASK = 0b101010000010010;

function formatBits(mask: number): number {
  const data = ((LOWEST_LEVEL << 3) | mask) << 10;
  let remainder = data;
  for (let bit = 14; bit >= 10; bit -= 1) {
    if (remainder & (1 << bit)) remainder ^= FORMAT_GENERATOR << (bit - 10);
  }
  return (data | remainder) ^ FORMAT_MASK;
}

function masked(codewords: readonly number[], mask: number): Modules {
  const modules = PATTERNS.slice();
  DATA_PLACES.forEach((place, index) => {
    const bit = (codewords[index >> 3]! >> (7 - (index & 7))) & 1;
    const inverted = MASKS[mask]!(Math.floor(place / SIZE), place % SIZE);
    modules[place] = inverted ? 1 - bit : bit;
  });
  const format = formatBits(mask);
  FORMAT_PLACES.forEach((places, bit) => {
    for (const place of places) modules[place] = (format >> bit) & 1;
  });
  return modules;
}

/** The symbol under the mask that readers find easiest; of equals the first. */
export function qrModules(payload: string): Modules {
  const data = dataCodewords(payload);
  const codewords = [...data, ...ecc(data)];
  const candidates = MASKS.map((_, mask) => masked(codewords, mask));
  const penalties = candidates.map(penalty);
  return candidates[penalties.indexOf(Math.min(...penalties))]!;
}
