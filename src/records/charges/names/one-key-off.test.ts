/*
 * Checks the question about a newly typed powder name that differs by one digit from one already
 * in use, and when past use or the owner's book makes it needless.
 */
import { expect, test } from 'vitest';
import { oneKeyOffDoubt } from './one-key-off';

// Without a third value no question is expected. Of several names one digit away the first used is
// offered, so “RL 16” gives “RL 17”; “N 510” differs from “N 150” in two digits.
test.each<[typed: string, used: string[], usual?: string]>([
  ['N 140', ['Kestrel N 150'], 'Kestrel N 150'],
  ['S355', ['Norvik S335 lot 7'], 'Norvik S335 lot 7'],
  ['RL 16', ['RL 17', 'RL 26'], 'RL 17'],
  // Whoever has used both knows them apart.
  ['N140', ['N 150', 'Kestrel N 140 lot 2']],
  ['N 150', ['Kestrel N 150']],
  ['N 510', ['N 150']],
  ['H4831', ['H4350']],
  ['Varget', ['N 150']],
])('“%s” beside %j', (typed, used, usual) => {
  const loads = used.map((powder) => ({ powder }));
  expect(oneKeyOffDoubt(typed, { components: [], loads })?.instead).toBe(usual);
});

test.each([
  ['N140', 'Vihtavuori N160', true],
  ['N141', 'Vihtavuori N140', false],
])('to keep “%s” beside %s is the main answer where both are sold: %s', (typed, powder, isSound) => {
  expect(oneKeyOffDoubt(typed, { components: [], loads: [{ powder }] })?.isSound).toBe(isSound);
});

test('whoever has looked up both powders in their book knows them apart', () => {
  const lines = ['Norrsken 160', 'Norrsken 140'].map((powder) => ({
    ...{ id: powder, planId: powder, plan: '', isOfBook: true, powder, mostGrains: 43 },
    ...{ bullet: 'Raven', bulletWeightGrains: 155 },
  }));
  const ask = (publishedCharges: typeof lines) =>
    oneKeyOffDoubt('Norrsken 160', {
      ...{ components: [], loads: [{ powder: 'Norrsken 140' }] },
      publishedCharges,
    });
  expect(ask(lines)).toBeUndefined();
  // One line alone settles nothing, whichever of the two powders it is for.
  for (const line of lines) expect(ask([line])?.instead).toBe('Norrsken 140');
});
