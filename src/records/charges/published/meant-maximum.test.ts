import { expect, test } from 'vitest';
import type { LocalData } from '../../../document/local-data';
import { normalizeData } from '../../../document/normalize';
import { personalProfileExport } from '../../profiles/profile-export';
import { maximumNotice } from '../charge-doubts';
import { knownCharge } from '../known-charge';
import { NO_ROUNDS } from '../warned-rounds';
import { lowerOfOthers } from './entered-maximum';
import { leftWithout, withoutMaximum } from './maximum-of-rifle';
import { meantBesidePlans, meantByMaximum } from './meant-maximum';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const ROUNDS = { cartridge: '8x57', bullet: 'Ocho', bulletWeightGrains: 196, powder: 'Hierro' };
const rifle = (id: string, caliber = '8x57') => ({ id, name: id, caliber, ...TIMES });
const load = (rifleId: string, powderChargeGrains: number) => ({
  ...{ id: `of ${rifleId}`, name: `Of ${rifleId}`, rifleId, ...ROUNDS, powderChargeGrains, ...TIMES },
});
const cabinet = (changes: object = {}): LocalData =>
  normalizeData({
    ...{ rifles: [rifle('Old'), rifle('New')], loads: [load('Old', 44), load('New', 48)] },
    ...changes,
  });

const loadOf = (document: LocalData, rifleId: string) =>
  document.loads.find((each) => each.rifleId === rifleId)!;
const waysTo = (document: LocalData, rifleId: string, grains: number) =>
  meantByMaximum({ batches: NO_ROUNDS, runs: NO_ROUNDS }, grains, loadOf(document, rifleId), document).ways;
/** Enters it at a load of the rifle, and answers with this button. */
function entered(
  document: LocalData,
  rifleId: string,
  grains: number,
  answer = `IT IS ${grains} GR`,
): LocalData {
  const way = waysTo(document, rifleId, grains).find(({ label }) => label === answer);
  return normalizeData(way!.enter()(document));
}
/** What a load is held to in each of these rifles. */
const mostIn = ({ publishedCharges }: LocalData, ...rifleIds: string[]) =>
  rifleIds.map((rifleId) => knownCharge(load(rifleId, 0) as never, publishedCharges).published?.mostGrains);

const lowerFirst = () => entered(entered(cabinet(), 'Old', 45), 'New', 50, '50 GR FOR NEW');
const higherFirst = () => entered(entered(cabinet(), 'New', 50), 'Old', 45, '50 GR STAYS FOR NEW');

test.each([
  ['lower', lowerFirst],
  ['higher', higherFirst],
])(
  'of two maxima that a book gives for two rifles, each holds for its own: the %s one was entered first',
  (_, both) => {
    const document = both();
    expect(mostIn(document, 'Old', 'New', 'Third', '')).toEqual([45, 50, 45, 45]);
    // What is entered next at either of them says nothing of the other one.
    const corrected = entered(entered(document, 'Old', 44), 'New', 49);
    expect(mostIn(corrected, 'Old', 'New', 'Third')).toEqual([44, 49, 44]);
  },
);

test('more for all rifles takes no greater number away from one', () => {
  const rifles = [rifle('Old'), rifle('New'), rifle('Third')];
  const document = entered(entered(cabinet({ rifles }), 'Old', 42), 'New', 50, '50 GR FOR NEW');
  const corrected = entered(document, 'Old', 45, '45 GR FOR ALL RIFLES');
  expect(mostIn(corrected, 'Old', 'New', 'Third')).toEqual([45, 50, 45]);
  expect(mostIn(entered(document, 'Old', 51, '51 GR FOR ALL RIFLES'), 'Old', 'New')).toEqual([51, 51]);
});

test('a rifle keeps its own maximum by another name, and its owner reads that one', () => {
  const document = lowerFirst();
  const rifles = document.rifles.map((each) => (each.id === 'New' ? { ...each, name: 'Newer' } : each));
  const renamed = normalizeData({ ...document, rifles });
  expect(mostIn(renamed, 'Old', 'New')).toEqual([45, 50]);
  const notice = maximumNotice(48, knownCharge(loadOf(renamed, 'Old'), renamed.publishedCharges));
  expect(notice).toMatch(/maximum of 45 gr .* Only “Newer” may have more\./);
});

test('an archived rifle is one of those that may have less: it comes back', () => {
  const archived = { ...rifle('Old'), lifecycle: { state: 'archived' } };
  const document = entered(cabinet({ rifles: [archived, rifle('New')] }), 'New', 45);
  expect(waysTo(document, 'New', 50).map(({ label }) => label)).toContain('50 GR FOR NEW');
});

test('whoever loads reads for which rifle a maximum is, and can take it back', () => {
  const document = lowerFirst();
  const noticeAt = (rifleId: string) =>
    maximumNotice(51, knownCharge(loadOf(document, rifleId), document.publishedCharges));
  expect(noticeAt('New')).toMatch(/maximum of 50 gr .* That is for “New” alone\./);
  expect(noticeAt('Old')).toMatch(/maximum of 45 gr .* Only “New” may have more\./);
  expect(leftWithout(loadOf(document, 'New'), document)).toContain('“New” is held to 45 gr');
  expect(leftWithout(loadOf(document, 'Old'), document)).toContain('The 50 gr for “New” go with it.');
  const without = (rifleId: string) => normalizeData(withoutMaximum(loadOf(document, rifleId))(document));
  expect(mostIn(without('New'), 'Old', 'New')).toEqual([45, 45]);
  expect(mostIn(without('Old'), 'Old', 'New')).toEqual([undefined, undefined]);
  // What was deleted may still be right for the other one.
  const again = entered(without('Old'), 'New', 50, '50 GR FOR NEW, 45 GR FOR OTHERS');
  expect(mostIn(again, 'Old', 'New')).toEqual([45, 50]);
});

test.each<[what: string, changes: object, at: string, before: number, now: number]>([
  ['has one rifle of the cartridge', { rifles: [rifle('New'), rifle('Old', '.308 Win')] }, 'New', 45, 50],
  ['lowers it where no other rifle has more', { loads: [load('Old', 44), load('New', 44)] }, 'Old', 50, 45],
])('nobody is asked for which rifle a maximum is who %s', (_, changes, at, before, now) => {
  const document = entered(cabinet(changes), at, before);
  expect(waysTo(document, at, now).map(({ label }) => label)).toEqual([`IT IS ${now} GR`]);
});

test('a rifle whose cartridge its owner calls otherwise is one of those that may have less', () => {
  const cartridgeAnswers = [{ names: ['8x57', 'Mauser'], isSame: true }];
  const rifles = [{ ...rifle('Old', 'Mauser'), cartridgeAnswers }, rifle('New')];
  const document = entered(cabinet({ rifles }), 'New', 45);
  expect(waysTo(document, 'New', 50).map(({ label }) => label)).toContain('50 GR FOR NEW');
});

test('a friend is held to what every rifle may have', () => {
  const document = { ...lowerFirst(), activeRifleId: 'New', activeLoadId: 'of New' };
  const sent = personalProfileExport(document).load.publishedCharge;
  expect(sent).toMatchObject({ mostGrains: 45 });
  expect(JSON.stringify(sent)).not.toMatch(/"New"|:50/);
});

test('what a plan for another rifle gives leaves the number of this one alone', () => {
  const plan = { ...ROUNDS, planId: 'p', plan: 'Ladder', rifleId: 'Old', mostGrains: 45 };
  const planned = cabinet({ publishedCharges: [plan] });
  const [own] = planned.loads.filter(({ rifleId }) => rifleId === 'New') as [LocalData['loads'][0]];
  const lower = lowerOfOthers(50, own, planned.publishedCharges);
  const way = meantBesidePlans(50, own, lower, planned)!;
  expect(way.label).toBe('50 GR FOR NEW');
  for (const both of [
    normalizeData(way.enter()(planned)),
    normalizeData({ ...lowerFirst(), publishedCharges: [plan] }),
  ]) {
    expect(mostIn(both, 'Old', 'New', 'Third')).toEqual([45, 50, 45]);
    expect(lowerOfOthers(50, own, both.publishedCharges)).toEqual([]);
  }
  // It goes on to hold for the others once that plan is gone, and a lower one is news for all.
  expect(mostIn(normalizeData({ ...way.enter()(planned), publishedCharges: [] }), 'Old')).toEqual([45]);
  const lowered = { ...lowerFirst(), publishedCharges: [{ ...plan, mostGrains: 44 }] };
  expect(mostIn(normalizeData(lowered), 'New')).toEqual([44]);
});
