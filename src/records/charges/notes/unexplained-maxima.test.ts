/*
 * Checks when a number noted at a powder or at a load makes the app ask whether it is the most for
 * these rounds, and what each answer leaves. An account is built with the note in one of the two
 * places, the first notice below its load is read, and an answer's kept keys are confirmed into
 * the account before it is read again. Numbers in a note that belong to something else must raise
 * no notice.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { answerTo, withConfirmed } from '../../called-right';
import { notedBelowLoad } from '../load-notices';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };

/**
 * The part and the load share one powder name, by which a note at the powder reaches the load.
 * `notes` goes to the part and `ofLoad` to the load itself.
 */
const accountWith = (notes: string, powderChargeGrains: number, ofLoad = '') =>
  normalizeData({
    rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: '.308 Winchester', ...TIMES }],
    components: [
      { id: 'part-1', categoryCode: 'powder', name: 'Kestrel N 150', notes, values: [], ...TIMES },
    ],
    loads: [
      {
        ...{ id: 'load-1', name: 'Winter', rifleId: 'rifle-1', cartridge: '.308 Winchester', ...TIMES },
        ...{ bullet: 'Fielding Match', bulletWeightGrains: 168, powder: 'Kestrel N 150', powderChargeGrains },
        notes: ofLoad,
      },
    ],
  });
const askedIn = (document: ReturnType<typeof accountWith>) => notedBelowLoad(document.loads[0]!, document)[0];

test.each([
  'moenie 45.2 gr verbygaan nie',
  'Lot 12, R 850\n45.2 gr is die meeste',
  'tot 45.2',
  'ei yli 45,2 gr',
])('whoever loads more than “%s” at the powder says once whether that is the most', (notes) => {
  const document = accountWith(notes, 45.8);
  // The defaults let a question that never came fail at the message below, and not while it is
  // taken apart.
  const { words = '', message = '', answers = [] } = askedIn(document) ?? {};
  expect(message).toMatch(/ is noted at the part “Kestrel N 150”\. Is 45\.2 gr the most for these rounds\?$/);
  // There are two answers, as 45.2 is the only number asked about: that it is the most, or that it
  // is something else.
  const [most, none] = answers.map(({ keeps }) =>
    normalizeData(withConfirmed(keeps.map((each) => answerTo(each, words)))(document)),
  );
  // With 45.2 as the most, 45.8 is still above it, so a remark stays, but without answers it asks
  // no more.
  expect(askedIn(most!)?.kept).toBe('45.8 GR IS RIGHT, NOT 45.2 GR');
  expect(askedIn(most!)?.answers).toBeUndefined();
  expect(askedIn(none!)).toBeUndefined();
  // 45 is below 45.2, so whether that is the most makes no difference.
  expect(askedIn(accountWith(notes, 45))).toBeUndefined();
});

// “Below 30 gr” has a unit and a word of limits, and 45.8 is far above it, but it tells how the
// powder meters.
test.each([
  'Bought 2 x 1 lb at the gun show, lot 1234, R 850',
  '1.2 kg left, opened 2026-03-12',
  'meters badly below 30 gr',
  '45.90 EUR at the club, 8 lb keg',
  '308: 43.5, 6.5: 41.0',
  'Temperature stable, like H4350, use CCI 250 with it',
  'check weight 50 g, density 0.92, keep at 20 C',
])('“%s” at the powder asks nothing of a load', (notes) => {
  expect(askedIn(accountWith(notes, 45.8))).toBeUndefined();
});

/** What is asked at the load that has such notes, and at another one. */
const askedBeside = (notes: string, grains: number, ...answers: string[]) => {
  const document = withConfirmed(answers)(accountWith('', grains, notes));
  const [load] = document.loads;
  // The copy has the same powder, bullet and charge but no note, so it shows what reaches other
  // loads.
  return [load!, { ...load!, id: 'load-2', notes: '' }].map((each) => notedBelowLoad(each, document)[0]);
};

// In the note with two lines, 42.2 is the charge of a group and must not be offered beside the
// three from the book.
test.each([
  ['Published 41.5', ['41.5 gr']],
  ['highest listed 41.5', ['41.5 gr']],
  ['41.5 gr = 62000 psi', ['41.5 gr']],
  ['Moenie 41.5 gr oorskry nie', ['41.5 gr']],
  ['Nie przekraczać 41,5 gr', ['41.5 gr']],
  ['Не превышать 41,5 гр', ['41.5 gr']],
  ['Load data 39.0-41.5 (2450-2600 fps)', ['39 gr', '41.5 gr']],
  ['start 39, end 41.5', ['39 gr', '41.5 gr']],
  ['39.0 start / 41.5 top', ['39 gr', '41.5 gr']],
  ['Hodgdon 38-42', ['38 gr', '42 gr']],
  ['Książka: 38 do 42', ['38 gr', '42 gr']],
  ['nie przekraczać 42', ['42 gr']],
  ['39.0 / 40.1 / 41.5', ['39 gr', '40.1 gr', '41.5 gr']],
  ['Harding 11 p. 400: 39.0 40.1 41.5\nBest group 42.2', ['39 gr', '40.1 gr', '41.5 gr']],
])('whoever loads more than any number in “%s” says once which is the most', (notes, numbers) => {
  // 43 is above every number offered here. The open question belongs only where the note stands,
  // so the copy has none.
  const [asked, beside] = askedBeside(notes, 43);
  const own = asked?.answers;
  expect(beside).toBeUndefined();
  // The last answer is that none is the most. A lone number is labelled “YES, NO MORE THAN 41.5
  // GR”, so only a part of each label is compared.
  expect(own!.slice(0, -1).map(({ label }) => label)).toEqual(
    numbers.map((each) => expect.stringContaining(each.toUpperCase())),
  );
  // Numbers are offered from low to high, so the last two answers are the highest one and none.
  const [most, none] = own!.slice(-2).map(({ keeps }) => keeps.map((each) => answerTo(each, notes)));
  // Once it is confirmed, the maximum holds for both loads.
  expect(askedBeside(notes, 43, ...most!).map((each) => each?.kept)).toEqual(
    Array(2).fill(`43 GR IS RIGHT, NOT ${numbers.at(-1)!.toUpperCase()}`),
  );
  expect(askedBeside(notes, 43, ...none!)).toEqual([undefined, undefined]);
  // 41.2 is more than 39 but not more than 41.5, and only a charge above all the numbers is asked
  // about.
  expect(askedBeside(notes, 41.2)).toEqual([undefined, undefined]);
});

test.each([
  'Ladder 41.0 - 42.8 in 0.3 steps, node 42.2',
  'Sold 42 to Jim',
  'Stand 42, Schießanlage Nord',
  'Was 41.5 last year, 43 is better',
  '41.2 shot well too',
  'Lot 12, CCI 250, 2 x fired brass, trimmed to 41.0 mm',
  'R 41.50 each, 41 % humidity, 22.5 C on 12.5.2026',
])('“%s” at a load asks nothing', (notes) => {
  expect(askedBeside(notes, 43)).toEqual([undefined, undefined]);
});
