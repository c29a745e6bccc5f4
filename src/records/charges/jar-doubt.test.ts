/*
 * Checks when jarDoubt asks which powder is in new rounds. Documents are built by account, which
 * enters a maximum of 43 gr, and askedOf then tries 44 gr, so the charge is over that maximum in
 * these tests. An undefined result means that nothing is asked. The later tests confirm the
 * sentences that an answer or a rename keeps, then ask again of the changed document.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { textField } from '../../ui/form/fields';
import { withConfirmed } from '../called-right';
import { renamedPart } from '../parts/part-questions';
import { withPartCalled } from '../parts/renamed-part';
import { earlierRounds } from './earlier-rounds';
import { jarDoubt } from './jar-doubt';
import { knownInAccount } from './known-charge';
import { withMaximumOfBook } from './published/entered-maximum';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const LOAD = {
  ...{ id: 'l', name: 'Raven', rifleId: 'r', cartridge: '.308 Winchester', ...TIMES },
  ...{ bullet: 'Raven', bulletWeightGrains: 180, powder: 'Norrsken 140', powderChargeGrains: 44 },
};
const RIFLE = { id: 'r', name: 'Longbow', caliber: '.308 Winchester', ...TIMES };
const POWDER = textField('powder', 'Powder');

/** The account of somebody whose book gives 43 gr of Norrsken 140. */
function account(made: object = {}) {
  // `made` comes last and replaces whole lists: a case with its own loads must still put LOAD
  // first, as the maximum is entered for the first load and askedOf reads that one.
  const document = normalizeData({ rifles: [RIFLE], loads: [LOAD], ...made });
  // The maximum is written to statedMaxima, whereas jarAtHand reads publishedCharges, hence the
  // second pass through normalizeData.
  return normalizeData(withMaximumOfBook({ ...document.loads[0]!, powder: 'Norrsken 140' }, 43)(document));
}

/** What whoever loads 44 gr from there for the load is asked. */
function askedOf(powder: string, document: ReturnType<typeof account>) {
  const [load] = document.loads;
  const known = knownInAccount({ ...load!, powder }, document);
  // Without `earlier`, jarAtHand would return undefined for every powder.
  return jarDoubt(44, { ...known, earlier: () => earlierRounds(powder, document, load!.id) }, POWDER);
}

/**
 * At 45 gr this plan isn't exceeded by 44 gr: the question still rests on the 43 gr of the book.
 */
const PLANNED = { planId: 'p', plan: 'Winter', rifleId: 'r', cartridge: '.308 Winchester', mostGrains: 45 };

// The first case is over the maximum, too, but has no earlier record with that label.
test.each<[string, object, boolean]>([
  ['nothing else', {}, false],
  ['a batch', { reloadBatches: [{ id: 'b', loadId: 'l', powder: 'Red jar' }] }, true],
  [
    'a batch of which its owner has said what is in it',
    {
      reloadBatches: [
        { id: 'b', loadId: 'l', powder: 'H4895', loadSaid: { loadId: 'l', powder: 'Red jar' } },
      ],
    },
    true,
  ],
  ['another load', { loads: [LOAD, { ...LOAD, id: 'other', powder: 'red jar' }] }, true],
  ['a plan', { publishedCharges: [{ ...LOAD, ...PLANNED, powder: 'Red jar' }] }, true],
])('new rounds from a jar are asked about once its label stands at %s', (_, made, isAsked) => {
  expect(askedOf('Red jar', account(made)) !== undefined).toBe(isAsked);
});

test('that a jar holds the same as then is true until the next rounds are loaded from it', () => {
  const batch = { id: 'b', loadId: 'l', powder: 'Red jar' };
  const before = account({ reloadBatches: [batch] });
  const [same] = askedOf('Red jar', before)!.answers!;
  expect(same!.label).toBe('THE SAME AS THEN');
  const said = withConfirmed(same!.keeps)(before);
  expect(askedOf('Red jar', said)).toBeUndefined();
  // The kept sentence ends with what `earlier` tells, so a second batch changes it and the old
  // answer no longer matches.
  const next = normalizeData({ ...said, reloadBatches: [batch, { ...batch, id: 'next' }] });
  expect(askedOf('Red jar', next)).toBeDefined();
});

test('a powder that its owner calls by a name of their own is no jar', () => {
  const before = account({
    components: [{ id: 'c', categoryCode: 'powder', name: 'Norrsken 140', values: [], ...TIMES }],
    reloadBatches: [{ id: 'b', loadId: 'l', powder: 'Norrsken 140' }],
  });
  const { keeps = [] } = renamedPart(before, 'c', 'Kalles röda')!;
  // The part is renamed first, then the sentences of that rename are confirmed.
  const renamed = normalizeData(withConfirmed(keeps)(withPartCalled('c', 'Kalles röda')(before)));
  expect(renamed.reloadBatches).toMatchObject([{ powder: 'Kalles röda' }]);
  expect(askedOf('Kalles röda', renamed)).toBeUndefined();
  const beside = normalizeData({
    ...renamed,
    reloadBatches: [{ id: 'j', loadId: 'l', powder: 'Red jar' }],
  });
  // No maximum tells what this jar held, so the first answer is offered, and the powder appears by
  // its present name.
  expect(askedOf('Red jar', beside)!.answers!.map(({ label }) => label)).toEqual([
    'THE SAME AS THEN',
    'KALLES RÖDA',
    'ANOTHER ONE',
  ]);
});
