/*
 * Checks which number in free words chargeAbove takes for a charge above a maximum, and which it
 * leaves alone. One table has numbers that belong to something else, the other has charges said in
 * many ways and languages, and the last test asks the same where words may be about anything. The
 * rows work in pairs across the tables, so a change that mends one may well break its counterpart.
 */
import { expect, test } from 'vitest';
import { chargeAbove } from './charge-words';

/**
 * The name has digits of its own, which must not be read as a charge where it stands in the words.
 */
const POWDER = 'H4350';

// Each row has a number above its maximum, so only what stands around it, or its size, can rule it
// out. A unit doesn't settle it either: “60 gr de agua” is a weight of water.
test.each([
  // Measures of something else, and numbers for which there is no room in the case.
  ['recortadas a 48,6', 41],
  ['humedad 45,5', 41],
  ['45,5 % humedad', 41],
  ['coste 45,90 euros', 41],
  ['temperatura 62,5', 54],
  ['longitud 63,4', 54],
  ['recocido 65,5 s', 54],
  ['agua 66,5 gr', 54],
  ['agua: 60 gr', 54],
  ['60 gr de agua', 54],
  ['caja con 43 cartuchos', 41],
  ['lote 43, 43 tiros', 41],
  ['H4350, caja de 50', 42.5],
  ['trimmed to 43,2', 41],
  ['box of 43, 43 of 50 hit', 41],
  ['loaded 26 March, 26 °C, 26 C', 24.5],
  ['SD 8, ES 25', 24.5],
  ['eske 44, 45 skudd, hylser trimmet til 46,1', 42.5],
  // Codes of lots.
  ['RL16-50-A', 42.5],
  ['RL16 #50', 42.5],
  ['RL16 50', 42.5],
  ['RL16-45-A', 42.5],
  ['RL16 #45', 42.5],
])('“%s” beside a maximum of %s gr is no charge', (words, most) => {
  // The rows with codes of lots need their own powder, as the point is a number right behind the
  // name of the powder that is asked about.
  const powder = words.startsWith('RL16') ? 'RL16' : POWDER;
  expect(chargeAbove(words, most, { powder, bulletGrains: 140 })).toBeUndefined();
});

// Counterparts of the rows above: “caja con 43 cartuchos” counts cartridges, while “resto de la
// caja con 43” tells of a charge. Of 40 and 42 only the one above 41 gr is returned.
test.each([
  ['46.1', 41.6, '46.1'],
  ['Sommer 46,1', 41.6, '46,1'],
  ['H4350 46.1 va bien', 41.6, '46.1'],
  ['5 con 40 y 5 con 42 de H4350', 41, '42'],
  ['43 de H4350', 41, '43'],
  ['43 of the H4350', 41, '43'],
  ['H4350 43 va muy bien', 41, '43'],
  ['resto de la caja con 43', 41, '43'],
  ['cargadas con 43', 41, '43'],
  ['cargadas a 43, van bien', 41, '43'],
  ['geladen mit 43', 41, '43'],
  ['loaded to 43', 41, '43'],
  ['the last five with 43.', 41, '43'],
  // However somebody says it.
  ['Went to 43 for the last ten', 41, '43'],
  ['the last 5 are 43', 41, '43'],
  ['43 instead of 41', 41, '43'],
  ['letzte fünf 43, Verschluss schwer', 41, '43'],
  ['Winter 43', 41, '43'],
  ['43 groups best', 41, '43'],
  ['43 may be too much', 41, '43'],
  ['marked 43', 41, '43'],
  ['los 43 van bien', 41, '43'],
  ['førtifire grain', 41, 'førtifire grain'],
  // With its unit, much more counts.
  ['49 gr de H4350', 41, '49 gr'],
  ['H4350 56 gr', 41, '56 gr'],
  ['agua 56 gr, H4350 43 gr', 41, '43 gr'],
])('“%s” is more than %s gr', (words, most, charge) => {
  // The result is the text as it was written, with its comma, its unit or its number in words, so
  // that it can be quoted.
  expect(chargeAbove(words, most, { powder: POWDER, bulletGrains: 140 })).toBe(charge);
});

test('where words may be about anything, a number beside the name of the powder is a charge all the same', () => {
  // onlyWithUnit stands for words with no known subject. A bare number then needs the powder's
  // name or a word for loading beside it.
  const told = (words: string) => chargeAbove(words, 41, { powder: POWDER, onlyWithUnit: true });
  expect(['H4350 43,5 va muy bien', '43 de H4350', 'cargadas con 43'].map(told)).toEqual([
    '43,5',
    '43',
    '43',
  ]);
  // Neither a bare number nor a plain “con” is enough here, a count of shots stays a count, and
  // the name of another powder tells nothing about H4350.
  expect(['43,5', 'con 43', 'H4350, 5 cajas de 43 tiros', 'RL15 43,5'].map(told)).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
});
