/*
 * Checks that a charge written in a file's name, title or unknown column raises a doubt when it
 * exceeds the published most, and that other numbers there don't.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { readExport } from './import/read-export';
import { roundsDoubts } from './session/apply-doubts';

/**
 * The power factors look like charges of 43.5 and 43.7 gr, but must not be told as such.
 */
const LINES = ['#,Speed (FPS),Power Factor', '1,2700,43.5', '2,2710,43.7'];
/**
 * Takes "column=charge" and puts that charge beside both rounds.
 */
const FINNISH = (charges: string) => [
  `Laukaus;Nopeus (m/s);${charges.split('=')[0]};Huom`,
  ...[1, 2].map((shot) => `${shot};75${shot},2;${charges.split('=')[1]};`),
];

// 2.76 g is about 42.6 gr, so it too is above 41. The last two rows hold a temperature, a clock
// time and a bullet weight, which must raise nothing.
test.each<[told: string, fileName: string, lines: string[]]>([
  ['“42.6”', 'session.csv', ['"RB150 42.6, 140.0gr",,', ...LINES]],
  ['“42.6”', 'RB150 42.6.csv', LINES],
  ['“42.6”', 'ladder 42_6.csv', LINES],
  ['“42.6”', '308_42.6.csv', LINES],
  ['“42,6”', 'session.csv', FINNISH('Annos=42,6')],
  ['“2,76”', 'session.csv', FINNISH('Annos (g)=2,76')],
  ['', 'session.csv', FINNISH('Lämpö (°C)=42')],
  ['', 'Session_42 2026-05-01 12.42.csv', ['"Rifle, 140.0gr",,', ...LINES]],
])('%s is told of rounds whose load takes 41 gr at most: %s %j', (told, fileName, lines) => {
  const load = { ...exampleLoad, powder: 'RB 150', bulletWeightGrains: 140, powderChargeGrains: 41 };
  const published = { ...load, planId: 'plan-1', plan: 'Winter', mostGrains: 41 };
  const { facts } = readExport('garmin', [{ fileName, text: lines.join('\n') }], false);
  const doubts = roundsDoubts({ facts }, load, { publishedCharges: [published], confirmedChanges: [] });
  // Where no text is expected, `&&` demands that there are no messages at all; `stringContaining`
  // would accept any there.
  expect(doubts.map(({ message }) => message).join()).toEqual(told && expect.stringContaining(told));
});
