/*
 * Checks what is told at a load whose charge, notes or name speak against the most that is
 * published, and what silences it. Each test builds its own document through `openLoad`, with one
 * load and one maximum of 47 gr, then varies the charge, the notes or the maximum. Answers are
 * made by the same functions that keep them for a saved load, then fed back to see which notices
 * remain.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { answerTo } from '../called-right';
import { firingCautions } from '../load-cautions';
import { asCompared, askedAtLoad, loadNotice } from './load-notices';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const RECIPE = {
  rifleId: 'rifle-1',
  cartridge: '6.5x55 Swedish',
  bullet: 'Fielding Match',
  bulletWeightGrains: 140,
  powder: 'Kestrel 15',
};

function openLoad(powderChargeGrains: number, notes = '') {
  const document = normalizeData({
    rifles: [
      { id: 'rifle-1', name: 'Elk', caliber: RECIPE.cartridge, ...TIMES },
      { id: 'rifle-2', name: 'Long', caliber: '6.5 PRC', ...TIMES },
    ],
    loads: [{ ...RECIPE, id: 'load-1', name: 'Autumn', powderChargeGrains, notes, ...TIMES }],
  });
  // It spreads the load's own recipe, so its 47 gr counts as that load's maximum and not as a
  // similar one.
  const published = { ...RECIPE, planId: 'plan-1', plan: 'Ladder', mostGrains: 47 };
  return { load: document.loads[0]!, document: { ...document, publishedCharges: [published] } };
}

test('whoever fires hears of a charge that looks like a slip until its owner has answered', () => {
  const { load, document } = openLoad(4.4);
  const slipsIn = (held: typeof document) =>
    firingCautions(load, held).filter(({ line }) => line.includes('looks like a slip'));
  expect(slipsIn(document)).toHaveLength(1);
  const [question] = askedAtLoad(load, document);
  // An answer is kept under the question's words together with the load's id.
  const answered = question!.answers!.flatMap(({ keeps }) => keeps.map((each) => answerTo(each, load.id)));
  expect(slipsIn({ ...document, confirmedChanges: answered })).toEqual([]);
});

test('a number that its owner has said to be no charge is warned of no more, unless its unit says that it is one', () => {
  // Without a stored load, `asCompared` takes this one as newly typed and keeps the key of its
  // written number.
  const told = (notes: string, isAnswered: boolean) => {
    const { load, document } = openLoad(46, notes);
    const { publishedCharges } = document;
    return loadNotice(isAnswered ? asCompared(load, undefined, publishedCharges) : load, publishedCharges);
  };
  expect([told('Groups of 48,5', false), told('Groups of 48,5', true)]).toEqual([
    expect.stringContaining('“48,5” is written here'),
    '',
  ]);
  expect(told('Up to 48.5 gr', true)).toContain('“48.5 gr” is written here');

  const { load, document } = openLoad(46, 'Groups of 48,5');
  const [published] = document.publishedCharges;
  const answered = asCompared(load, undefined, [published!]);
  // That key holds the number and the maximum, not the plan: another plan with 47 gr changes
  // nothing, but 46.5 gr makes a new key, and the notes are told of again.
  const ofPlan = (mostGrains: number) => [{ ...published!, planId: 'plan-2', mostGrains }];
  expect([loadNotice(answered, ofPlan(47)), loadNotice(answered, ofPlan(46.5))]).toEqual([
    '',
    expect.stringContaining('“48,5” is written here'),
  ]);
});

// Without a named powder the lower maximum counts, so 46.5 gr is above Harrier's 46. The 48 in the
// last row has no unit and is passed over.
test.each([
  ['Kestrel 15, 48 gr, CCI 200', 47],
  ['Harrier, 46.5 gr', 46],
  ['46.5 gr', 46],
  ['Kestrel 15, 46.5 gr', null],
  ['Harrier, 45.5 gr, groups of 48', null],
])('a load whose recipe stands only in its notes is held to that: %s', (notes, mostGrains) => {
  const { load, document } = openLoad(0, notes);
  const other = { ...document.publishedCharges[0]!, powder: 'Harrier', mostGrains: 46 };
  const notice = loadNotice({ ...load, powder: '' }, [...document.publishedCharges, other]);
  if (mostGrains) expect(notice).toContain(`and ${mostGrains} gr is the most that is published`);
  else expect(notice).toBe('');
});

// Half a grain on top of 46 gr makes 46.5: within 47, but beyond 46.2, though the charge itself is
// still below both.
test('a load’s notes on what came on top of its charge are read again once its maximum is lowered', () => {
  const { load, document } = openLoad(46, 'Two with half a grain more');
  const [published] = document.publishedCharges;
  const askedBeside = (mostGrains: number) =>
    askedAtLoad(load, { ...document, publishedCharges: [{ ...published!, mostGrains }] });
  expect(askedBeside(47)).toEqual([]);
  expect(askedBeside(46.2)).toMatchObject([{ words: load.notes, kept: 'THE CHARGE IS 46 GR' }]);
});
