/*
 * Checks what is read from an export beside the velocities: the day, the bullet weight, and
 * weights or notes that the owner has written. The texts are tiny files in the layouts of several
 * devices, where a value stands either beside its name or in the column beneath it.
 */
import { expect, test } from 'vitest';
import { readExport } from './import/read-export';
import { sessionFacts } from './session-facts';

// The unit is taken from the name of the field: 10 under "(GRAMS)" becomes 154.3 grains.
test.each([
  ['Shot ID;V0;Proj. Weight;Date;Time\n0001;2705;147;14-05-2026;09:40:12', '14-05-2026', 147],
  [
    '#,Speed (FPS)\n1,2700\nPROJECTILE WEIGHT (GRAINS),140.0\nDATE,"May 01, 2026 10:12"',
    'May 01, 2026 10:12',
    140,
  ],
  ['#,Speed (MPS)\n1,830\nPROJECTILE WEIGHT (GRAMS),10', '', 154.3],
  ['Shot;Speed;Date/Time\n1;2700;31.12.2026 09:20', '31.12.2026 09:20', null],
  ['Shot;Speed\n1;2700', '', null],
])('%j says when the rounds were fired, and with which bullets', (text, firedOn, weight) => {
  const facts = sessionFacts([{ fileName: 'session.csv', text }]);
  expect(facts.firedOn).toBe(firedOn);
  if (weight === null) expect(facts.bulletWeightGrains).toBeNull();
  else expect(facts.bulletWeightGrains).toBeCloseTo(weight, 1);
});

test('weights that the owner has written in a file’s name or notes are found', () => {
  const text = 'Shot;Speed;Note\n1;2700;all at 43.5 gr N150\n2;2710;';
  const read = (fileName: string) => sessionFacts([{ fileName, text }]).writtenGrains;
  // The weight in the file's name comes before those in the text, and the powder N150 is not taken
  // for one.
  expect([read('Summer 44gr.csv'), read('session.csv')]).toEqual([[44, 43.5], [43.5]]);
});

const LINES = ['1,2738,42.0,H4350', '2,2749,42.3,H4350'];

test.each([
  [
    ['Shot,Velocity (fps),Charge (gr),Powder', ...LINES],
    ['42.0 gr H4350', '42.3 gr H4350'],
  ],
  [['Shot,Velocity (fps),Powder,Charge', '1,2738,Norrsken 160,42 gr', '2,2749,?,'], ['Norrsken 160 42 gr']],
  [['Shot,Velocity (fps),Ladung (g),Note', '1,2738,2.74,flat primer'], ['2.74 g · flat primer']],
  [
    ['#,Speed (FPS),Shot Notes', '1,2738,47', '-,,', 'SESSION NOTE,"V 47,0"'],
    ['V 47,0', '47'],
  ],
] as const)('a chronograph’s file loses nothing that it says of its rounds: %j', (lines, notes) => {
  const { facts } = readExport('garmin', [{ fileName: 'session.csv', text: lines.join('\n') }], false);
  expect(facts.notes).toEqual(notes);
  // Only a note that begins with a number and "gr" gives a charge here, so just the first case
  // yields any: 42 and 42.3.
  const charges = notes.flatMap((note) => /^[\d.]+(?= gr)/.exec(note)?.map(Number) ?? []);
  expect(facts.writtenGrains).toEqual(expect.arrayContaining(charges));
});
