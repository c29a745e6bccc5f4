/*
 * Checks which free notes on a powder part make a load above their number ask whether that number
 * is the most, and how an answer settles it. A case builds an account with one load and one powder
 * part, takes the first notice at that load, and puts the notice's own answers back into the
 * document before it looks again.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { answerTo, withConfirmed } from '../called-right';
import { notedBelowLoad } from './load-notices';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };

const accountWith = (notes: string, powderChargeGrains: number) =>
  normalizeData({
    rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: '.308 Winchester', ...TIMES }],
    components: [
      { id: 'part-1', categoryCode: 'powder', name: 'Kestrel N 150', notes, values: [], ...TIMES },
    ],
    loads: [
      {
        ...{ id: 'load-1', name: 'Winter', rifleId: 'rifle-1', cartridge: '.308 Winchester', ...TIMES },
        ...{ bullet: 'Fielding Match', bulletWeightGrains: 168, powder: 'Kestrel N 150', powderChargeGrains },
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
  // The defaults let a case without a notice fail at the expected message and not while it is
  // taken apart.
  const { words = '', message = '', answers = [] } = askedIn(document) ?? {};
  expect(message).toMatch(/ is noted at the part “Kestrel N 150”\. Is 45\.2 gr the most for these rounds\?$/);
  // The order counts: the first answer says that the number is the most, the second that it isn't.
  // What an answer keeps is stored with the words that were asked about.
  const [most, none] = answers.map(({ keeps }) =>
    normalizeData(withConfirmed(keeps.map((each) => answerTo(each, words)))(document)),
  );
  // After the first answer 45.2 gr is held against the load, so 45.8 gr can only be called right;
  // after the second nothing is left to ask.
  expect(askedIn(most!)?.kept).toBe('45.8 GR IS RIGHT, NOT 45.2 GR');
  expect(askedIn(most!)?.answers).toBeUndefined();
  expect(askedIn(none!)).toBeUndefined();
  expect(askedIn(accountWith(notes, 45))).toBeUndefined();
});

test.each([
  'Bought 2 x 1 lb at the gun show, lot 1234, R 850',
  '1.2 kg left, opened 2026-03-12',
  'meters badly below 30 gr',
  '45.90 EUR at the club, 8 lb keg',
  '308: 43.5, 6.5: 41.0',
  'Temperature stable, like H4350, use CCI 250 with it',
  'check weight 50 g, density 0.92, keep at 20 C',
])('“%s” at the powder asks nothing of a load', (notes) => {
  // 45.8 gr is above the 43.5, 41.0 and 30 in these notes, so silence there comes from how the
  // words are read, not from a low charge.
  expect(askedIn(accountWith(notes, 45.8))).toBeUndefined();
});
