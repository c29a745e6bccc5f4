import { expect, test } from 'vitest';
import { chargeAbove } from './charge-words';

const POWDER = 'H4350';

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
  // Numbers in words are as harmless as in digits.
  ['fifty rounds, forty-five yards', 41],
  ['box of forty-two', 41],
  ['fünfundvierzig Schuss', 41],
  ['one hundred and forty-five grain bullets', 41],
  ['hold 0.9 over', 41],
  ['forty to fifty shots', 41],
  ['forty fire formed cases', 41],
  // How far a ladder goes each time is added to no charge.
  ['Work up in half-grain steps.', 41],
  ['Work up in 0.5 gr steps, stop at 40.8 gr.', 41],
  ['Go up by 0.5 gr each time.', 41],
  ['Trim cases to 42.5', 41],
  ['Gruppe 42,5 på 200', 41],
  // Counted, numbered and addressed in whole numbers.
  ['brass, 43 fired', 41.5],
  ['7 fired, 43 left', 41.5],
  ['44 rounds, 43 fired', 41.5],
  ['brass 43/50 good', 41.5],
  ['Nationals, relay 43', 41.5],
  ['flyer was shot 43', 41.5],
  ['scope at 43', 41.5],
  ['Startnr 47', 45.5],
  ['Regal 46', 45.5],
  ['rack 42, feuille 42', 41],
  ['Scheibe 42', 41],
  ['Kimme 47 links', 45.5],
  ['phone 082 555 43 42', 41.5],
  ['torque 45 in-lb', 41.5],
  ['45 Nm', 41.5],
  ['Preis 47 Kr', 45.5],
  ['42-46 C hot day', 41.5],
  ['42 to 45 degrees', 41.5],
  ['Case capacity 52.5 gr', 45.5],
  ['scale checked with 50 g', 41.5],
  // Nothing around them speaks of powder, of loading so much, or of a maximum.
  ['Hülsen von Los 41, 3x geladen', 40],
  ['Primer Los 42', 41.5],
  ['39 von 40 gut', 38.5],
  ['Stand 40', 38.5],
  ['2026-47', 41.5],
  ['lot 2026-47', 41.5],
  ['Winter 43, marked 43', 41],
  ['44 in this box', 41],
  ['41 right, 43 left', 41.5],
  ['hunting forty-two', 41],
  // Inches, and the maximum itself in grams.
  ['41.2 H4350 2.80', 41.5],
  ['H4350 2.80 COAL', 41.5],
  ['Ladung 2,69 g', 41.5],
  // At the maximum and below it.
  ['0.4 at max', 41.5],
  ['1 gr lavere enn maks', 41.5],
  ['in 0.5 gr steps to max', 41.5],
  ['never going over max', 41.5],
  // How exact a charge is, at a maximum or beside it.
  ['max spread 0,3', 41.5],
  ['max variation 0.2 gr', 41.5],
  ['max load weighed to 0.1', 41.5],
  ['max plus minus 0.1', 41.5],
  ['thrown within 0.5 of max', 41.5],
  ['manual says 0.1 steps', 41.5],
  ['41.4 gr +0.2/-0.2', 41.5],
])('“%s” beside a maximum of %s gr is no charge', (words, most) => {
  const powder = words.startsWith('RL16') ? 'RL16' : POWDER;
  expect(chargeAbove(words, most, { powder, bulletGrains: 140, loaded: most - 0.2 })).toBeUndefined();
});

test.each([
  ['46.1', 41.6, '46.1'],
  // Nobody counts or numbers anything by tenths.
  ['Batch 43.5', 41, '43.5'],
  ['New tin: 43,5', 41, '43,5'],
  ['43.5 rounds, 50 of 50', 41, '43.5'],
  ['CCI 43.5', 41, '43.5'],
  ['43.5H4350', 41, '43.5'],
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
  ['loaded 43', 41, '43'],
  ['the last five with 43.', 41, '43'],
  // However somebody says it.
  ['Went to 43 for the last ten', 41, '43'],
  ['the last 5 are 43', 41, '43'],
  ['43 instead of 41', 41, '43'],
  ['letzte fünf 43, Verschluss schwer', 41, '43'],
  ['43 may be too much', 41, '43'],
  ['Scheibe 43,5', 41, '43,5'],
  ['best group 43,5', 41, '43,5'],
  ['best speed 42.4', 41.5, '42.4'],
  ['autotrickler 42.4', 41.5, '42.4'],
  // What looks like a count or a measure until one reads on.
  ['42.4 min 2750', 41.5, '42.4'],
  ['42.4 S 341', 41.5, '42.4'],
  ['43 H 4350', 41.5, '43'],
  ['43H4350', 41.5, '43'],
  ['die 43er', 41.5, '43'],
  ['2.98', 45, '2.98'],
  ['40 to 43 fired', 41.5, '43'],
  // So many grams are grains, and so few grains are grams.
  ['42.4g', 41.5, '42.4g'],
  ['Ladung 3,05', 45.5, '3,05'],
  ['jetzt 3,05', 45.5, '3,05'],
  ['H4350 3.05', 45.5, '3.05'],
  ['2,69 + 0,1 g', 41.5, '2,69 + 0,1 g'],
  // More than the maximum, in any language.
  ['1 gr yfir max', 41.5, '1 gr yfir max'],
  ['max yfir 0,5', 41.5, 'max yfir 0,5'],
  ['ett korn upp från maks', 41.5, '1 korn upp från maks'],
  ['1,5 gr meir enn boka', 41.5, '1,5 gr meir enn boka'],
  // In words, as somebody wrote them.
  ['førtifire grain', 41, 'førtifire grain'],
  ['førtifire', 41, 'førtifire'],
  ['fireogførti', 41, 'fireogførti'],
  ['førtito', 41, 'førtito'],
  ['last ten at forty two', 41, 'forty two'],
  ['measure was set to forty two', 41, 'forty two'],
  ['Fifty-five', 54, 'Fifty-five'],
  ['fifty five and a half', 54, 'fifty five and a half'],
  ['cuarenta y dos coma seis', 42, 'cuarenta y dos coma seis'],
  ['zweiundvierzigeinhalb', 42, 'zweiundvierzigeinhalb'],
  ['tweeënveertig', 41, 'tweeënveertig'],
  ['Vijfenveertig grein', 42.5, 'Vijfenveertig grein'],
  ['twee-en-veertig', 41, 'twee-en-veertig'],
  ['fyrtiotvå komma fem', 42, 'fyrtiotvå komma fem'],
  ['quarante et un', 40, 'quarante et un'],
  ['veintiséis', 25, 'veintiséis'],
  ['forty-something grains', 41, 'forty-something grains'],
  ['fortyish grains', 39, 'fortyish grains'],
  ['forty-two and three quarter grains', 42.5, '42.75 grains'],
  // With its unit, much more counts.
  ['49 gr de H4350', 41, '49 gr'],
  ['H4350 56 gr', 41, '56 gr'],
  ['agua 56 gr, H4350 43 gr', 41, '43 gr'],
])('“%s” is more than %s gr', (words, most, charge) => {
  expect(chargeAbove(words, most, { powder: POWDER, bulletGrains: 140 })).toBe(charge);
});

test('where words may be about anything, a number beside the name of the powder is a charge all the same', () => {
  const told = (words: string) => chargeAbove(words, 41, { powder: POWDER, onlyWithUnit: true });
  expect(['H4350 43,5 va muy bien', '43 de H4350', 'cargadas con 43', 'Ladung 43'].map(told)).toEqual([
    '43,5',
    '43',
    '43',
    '43',
  ]);
  expect(['43,5', 'con 43', 'H4350, 5 cajas de 43 tiros', 'RL15 43,5'].map(told)).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
});

test.each([
  ['thrown 0.9 heavy', '0.9 heavy'],
  ['thrown .9 over', '.9 over'],
  ['9 tenths heavy', '0.9 heavy'],
  ['nine tenths heavy', '0.9 heavy'],
  ['thrown 0.9 gr heavy', '0.9 gr heavy'],
  ['one over book', 'one over book'],
  ['max plus one', 'max plus one'],
  ['quedaron 0,9 arriba', '0,9 arriba'],
  ['0,3 arriba del máximo', '0,3 arriba del máximo'],
  ['0,5 por encima del maximo', '0,5 por encima del maximo'],
  ['40,8 +0,4', '40,8 +0,4'],
  ['went up 0.9 gr', 'up 0.9 gr'],
  ['2.75 instead of 2.62', '2.75'],
  ['nueve décimas arriba', '0.9 arriba'],
  // What goes both ways tells of more all the same where it says which way.
  ['±0.5 gr over max', '0.5 gr over max'],
  ['±0,5 gr yfir max', '0,5 gr yfir max'],
  ['+/- 0.9 heavy', '0.9 heavy'],
  ['± 42 gr', '42 gr'],
  ['spread 0.3, max + 0.5', 'max + 0.5'],
  ['±0.1 gr', undefined],
  ['40,5 +0,4', undefined],
  ['thrown 0.1 heavy', undefined],
  ['wind 0.9 heavy', undefined],
])('“%s” on rounds with 40.5 gr, where 41 gr is the most', (words, more) => {
  expect(chargeAbove(words, 41, { powder: POWDER, bulletGrains: 140, loaded: 40.5 })).toBe(more);
});

test('a number in words alone on a label is as sure as one in digits', () => {
  const told = (label: string) => chargeAbove(label, 54, { powder: POWDER, onlySure: true });
  expect(['55', 'Fifty-five', 'Load fifty-five'].map(told)).toEqual(['55', 'Fifty-five', undefined]);
});
