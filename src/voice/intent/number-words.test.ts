/*
 * Runs spokenNumberValue over runs of words and digits that must give one exact value, and over
 * runs that must give null rather than a guess.
 */
import { expect, test } from 'vitest';
import { spokenNumberValue } from './number-words';

// "six fifty" names no scale and isn't all digits, so hundredsLeftOut reads it as 6 * 100 + 50.
test.each([
  ['twenty five', 25],
  ['vyf en twintig', 25],
  ['vyf-en-twintig', 25],
  ['vyfentwintig', 25],
  ['six hundred', 600],
  ['6 hundred', 600],
  ['hundred and five', 105],
  ['ses honderd en vyftig', 650],
  ['seshonderd-en-vyftig', 650],
  ['twelve hundred', 1200],
  ['agtien honderd', 1800],
  ['one thousand two hundred and thirty four', 1234],
  ['duisend twee honderd vier-en-dertig', 1234],
  // As on the radio, and as shooters say it.
  ['six five zero', 650],
  ['six oh five', 605],
  ['six fifty', 650],
  ['twelve twenty five', 1225],
  ['ten thirteen', 1013],
  // What a recogniser writes.
  ['1 200', 1200],
  ['1,200', 1200],
  ['612,5', 612.5],
  ['29 point 05', 29.05],
  ['twenty nine point nine two', 29.92],
  ['twenty nine point ninety two', 29.92],
  ['nege-en-twintig komma twee en negentig', 29.92],
  ['point five', 0.5],
  ['minus five', -5],
  ['min vyf', -5],
  ['negatief 5', -5],
])('%j is %d', (run, value) => {
  expect(spokenNumberValue(run)).toBe(value);
});

// "three six hundred" fails because "three six" is no number below a hundred. "five and twenty"
// fails because the reversed order is read only with "en" between Afrikaans words.
test.each([
  'and',
  'minus',
  'five minus',
  'minus minus five',
  'five and twenty',
  'ses vyftig', // 56 or 650
  'three six hundred',
  '6 50',
  '20 minus 25',
  '5 en 20',
  'few hundred',
  '1.2.3',
  '1.200', // twelve hundred, or a little over a metre
  'point',
])('%j is no clear number', (run) => {
  expect(spokenNumberValue(run)).toBeNull();
});
