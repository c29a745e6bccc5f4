/*
 * Drives the question of what a newly entered maximum means from the choice of buttons to the
 * grains that a load is then held to. A small cabinet with two rifles goes through meantByMaximum
 * or meantBesidePlans, the way with the expected label is entered, and the result is normalized.
 * What comes out is read through knownCharge, the notices or the profile export. Documents are
 * passed on and not changed in place, so one of them can serve several expectations.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../../document/local-data';
import { normalizeData } from '../../../document/normalize';
import { personalProfileExport } from '../../profiles/profile-export';
import { maximumNotice, saidOfMaximum } from '../charge-doubts';
import { knownCharge } from '../known-charge';
import { NO_ROUNDS } from '../warned-rounds';
import { lowerOfOthers } from './entered-maximum';
import { leftWithout, withMaximumOfRifle, withoutMaximum } from './maximum-of-rifle';
import { meantBesidePlans, meantByMaximum } from './meant-maximum';
import { publishedWhereFired } from './rifle-maxima';
import { statementOf } from './statement-of';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const ROUNDS = { cartridge: '8x57', bullet: 'Ocho', bulletWeightGrains: 196, powder: 'Hierro' };
const rifle = (id: string, caliber = '8x57') => ({ id, name: id, caliber, ...TIMES });
/**
 * The charges lie around the 45 and 50 gr used below: New's 48 gr is above 45 but not above 50, so
 * lowering the book to 45 concerns New, while Old's 44 gr stays within both.
 */
const load = (rifleId: string, powderChargeGrains: number) => ({
  ...{ id: `of ${rifleId}`, name: `Of ${rifleId}`, rifleId, ...ROUNDS, powderChargeGrains, ...TIMES },
});
/**
 * A change replaces a whole list and isn't merged into it: whoever passes rifles must name all of
 * them, and the two loads stay unless loads are passed, too.
 */
const cabinet = (changes: object = {}): LocalData =>
  normalizeData({
    ...{ rifles: [rifle('Old'), rifle('New')], loads: [load('Old', 44), load('New', 48)] },
    ...changes,
  });

const loadOf = (document: LocalData, rifleId: string) =>
  document.loads.find((each) => each.rifleId === rifleId)!;
/**
 * The rifle needs a load in the document, since its recipe is what the number is entered for. With
 * no warned rounds, nothing counts as already known to the owner.
 */
const waysTo = (document: LocalData, rifleId: string, grains: number) =>
  meantByMaximum({ batches: NO_ROUNDS, runs: NO_ROUNDS }, grains, loadOf(document, rifleId), document).ways;
/** Enters it at a load of the rifle, and answers with this button. */
function entered(
  document: LocalData,
  rifleId: string,
  grains: number,
  answer = `IT IS ${grains} GR`,
): LocalData {
  // The label is an expectation, too: where no way has it, way is undefined and the test fails
  // here. Normalizing afterwards matters because the ways write statedMaxima and rifleMaxima,
  // whereas mostIn reads publishedCharges.
  const way = waysTo(document, rifleId, grains).find(({ label }) => label === answer);
  return normalizeData(way!.enter()(document));
}
/** What a load is held to in each of these rifles. */
const mostIn = ({ publishedCharges }: LocalData, ...rifleIds: string[]) =>
  rifleIds.map((rifleId) => knownCharge(load(rifleId, 0) as never, publishedCharges).published?.mostGrains);

const lowerFirst = () => entered(entered(cabinet(), 'Old', 45), 'New', 50, '50 GR FOR NEW, 45 GR FOR OTHERS');
/**
 * The same label as above comes from the other branch. 45 is less than the line's 50, and New's 48
 * gr would be above it, so meantAsLess offers to keep 50 for New and to lower the line to 45.
 */
const higherFirst = () =>
  entered(entered(cabinet(), 'New', 50), 'Old', 45, '50 GR FOR NEW, 45 GR FOR OTHERS');

test.each([
  ['lower', lowerFirst],
  ['higher', higherFirst],
])(
  'of two maxima that a book gives for two rifles, each holds for its own: the %s one was entered first',
  (_, both) => {
    const document = both();
    // Third and the empty id belong to no rifle of the cabinet, so they show what the line gives
    // where no rifle has a number of its own.
    expect(mostIn(document, 'Old', 'New', 'Third', '')).toEqual([45, 50, 45, 45]);
    // What is entered next at one of them says something of the other one only where its owner means both.
    const lowered = entered(document, 'Old', 44, '44 GR FOR ALL BUT NEW');
    // A number is compared with the line and not with the rifle's own maximum: 49 is less than
    // New's 50 but more than the line's 44, so this counts as more. As New is already apart, that
    // is the sole way offered.
    const corrected = entered(lowered, 'New', 49, '49 GR FOR NEW, 44 GR FOR OTHERS');
    expect(mostIn(corrected, 'Old', 'New', 'Third')).toEqual([44, 49, 44]);
    // This answer takes New's own 50 back before it lowers the line, otherwise New would keep it.
    expect(mostIn(entered(document, 'Old', 44, '44 GR FOR ALL RIFLES'), 'Old', 'New')).toEqual([44, 44]);
  },
);

test('more for all rifles takes no greater number away from one', () => {
  const rifles = [rifle('Old'), rifle('New'), rifle('Third')];
  const document = entered(
    entered(cabinet({ rifles }), 'Old', 42),
    'New',
    50,
    '50 GR FOR NEW, 42 GR FOR OTHERS',
  );
  // 45 is more than the line's 42, so Old could also have it alone. The answer for all raises the
  // line, and its label leaves out New, whose 50 is still more than 45.
  const corrected = entered(document, 'Old', 45, '45 GR FOR ALL BUT NEW');
  expect(mostIn(corrected, 'Old', 'New', 'Third')).toEqual([45, 50, 45]);
  // Nobody has more than 51, so the label names no exception, and New's former 50 doesn't hold it
  // below the line.
  expect(mostIn(entered(document, 'Old', 51, '51 GR FOR ALL RIFLES'), 'Old', 'New')).toEqual([51, 51]);
});

test('a rifle keeps its own maximum by another name, and its owner reads that one', () => {
  const document = lowerFirst();
  const rifles = document.rifles.map((each) => (each.id === 'New' ? { ...each, name: 'Newer' } : each));
  const renamed = normalizeData({ ...document, rifles });
  // Its own maximum is found by the rifle's id, which the new name leaves as it was.
  expect(mostIn(renamed, 'Old', 'New')).toEqual([45, 50]);
  const notice = maximumNotice(48, knownCharge(loadOf(renamed, 'Old'), renamed.publishedCharges));
  expect(notice).toMatch(/maximum of 45 gr .*, for all rifles but “Newer”\./);
});

test('an archived rifle is one of those that may have less: it comes back', () => {
  const archived = { ...rifle('Old'), lifecycle: { state: 'archived' } };
  const document = entered(cabinet({ rifles: [archived, rifle('New')] }), 'New', 45);
  // Old is put away but still in document.rifles, and the line holds for its cartridge, so New's
  // 50 may not be right for it.
  expect(waysTo(document, 'New', 50).map(({ label }) => label)).toContain('50 GR FOR NEW, 45 GR FOR OTHERS');
});

test('whoever loads reads for which rifle a maximum is, and can take it back', () => {
  const document = lowerFirst();
  const noticeAt = (rifleId: string) =>
    maximumNotice(51, knownCharge(loadOf(document, rifleId), document.publishedCharges));
  // 51 gr is above both maxima, so there is a notice at either load.
  expect(noticeAt('New')).toMatch(/maximum of 50 gr .*, for “New” alone\./);
  expect(noticeAt('Old')).toMatch(/maximum of 45 gr .*, for all rifles but “New”\./);
  expect(leftWithout(loadOf(document, 'New'), document)).toContain('“New” is held to 45 gr');
  expect(leftWithout(loadOf(document, 'Old'), document)).toContain('The 50 gr for “New” go with it.');
  const without = (rifleId: string) => normalizeData(withoutMaximum(loadOf(document, rifleId))(document));
  // New is apart, so its own number goes and the line stays: both are at 45. Old isn't, so taking
  // back its maximum removes the line, and New's 50 with it.
  expect(mostIn(without('New'), 'Old', 'New')).toEqual([45, 45]);
  expect(mostIn(without('Old'), 'Old', 'New')).toEqual([undefined, undefined]);
  // What was deleted may still be right for the other one.
  const again = entered(without('Old'), 'New', 50, '50 GR FOR NEW, 45 GR FOR OTHERS');
  // The deleted 45 is still offered as the number for others, and entering New's 50 puts the line
  // back with it. Old is held to 45 again without anything being entered there.
  expect(mostIn(again, 'Old', 'New')).toEqual([45, 50]);
});

// In the first case the line for 8x57 doesn't hold for Old's .308 Win, so no other rifle could
// need the 45. In the second, New's 44 gr are within the new 45 and it has no number of its own,
// so nothing hangs on the answer.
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
  expect(waysTo(document, 'New', 50).map(({ label }) => label)).toContain('50 GR FOR NEW, 45 GR FOR OTHERS');
});

test('a friend is held to what every rifle may have', () => {
  const document = { ...lowerFirst(), activeRifleId: 'New', activeLoadId: 'of New' };
  const sent = personalProfileExport(document).load.publishedCharge;
  expect(sent).toMatchObject({ mostGrains: 45 });
  // The rifle's id is blanked before the search, so that just the rest is checked for New's name
  // and its 50.
  expect(JSON.stringify({ ...sent, rifleId: '' })).not.toMatch(/"New"|:50[,}]/);
});

test('what a plan for another rifle gives leaves the number of this one alone', () => {
  const plan = { ...ROUNDS, planId: 'p', plan: 'Ladder', rifleId: 'Old', mostGrains: 45 };
  const planned = cabinet({ publishedCharges: [plan] });
  const way = besidePlans(planned, 'New', 50);
  // The book has no line yet, so the 45 for others is the least that the plans give.
  expect(way.label).toBe('50 GR FOR NEW, 45 GR FOR OTHERS');
  for (const both of [
    normalizeData(way.enter()(planned)),
    normalizeData({ ...lowerFirst(), publishedCharges: [plan] }),
  ]) {
    expect(mostIn(both, 'Old', 'New', 'Third')).toEqual([45, 50, 45]);
    // Once both numbers are in, 50 at New meets nothing lower that its owner would have to be
    // asked about again.
    expect(lowerOfOthers(50, loadOf(both, 'New'), both.publishedCharges)).toEqual([]);
  }
  // It goes on to hold for the others once that plan is gone, and a lower one is news for all.
  expect(mostIn(normalizeData({ ...way.enter()(planned), publishedCharges: [] }), 'Old')).toEqual([45]);
  // The plan now gives less than the 45 that stood beside New's 50, so that 50 no longer answers
  // it.
  const lowered = { ...lowerFirst(), publishedCharges: [{ ...plan, mostGrains: 44 }] };
  expect(mostIn(normalizeData(lowered), 'New')).toEqual([44]);
});

/** What a rifle's owner can say there of a number beside lower ones that only plans give. */
function besidePlans(document: LocalData, rifleId: string, grains: number) {
  const own = loadOf(document, rifleId);
  // The lower statements are found first and then handed to enter as what is overruled. Without
  // them, the number would be entered but the plan would go on to count.
  const lower = lowerOfOthers(grains, own, document.publishedCharges);
  const [{ enter }] = waysTo(document, rifleId, grains);
  const way = meantBesidePlans(lower, enter, grains, own, document)!;
  return { ...way, enter: () => way.enter(lower.map(statementOf)) };
}

test.each(['Old', 'New'])(
  'a line that counts beside a plan does so where that was said, though it was first entered at %s',
  (first) => {
    const plan = { ...ROUNDS, planId: 'p', plan: 'Ladder', rifleId: 'Old', mostGrains: 40 };
    const line = { ...entered(cabinet(), first, 45), publishedCharges: [plan] };
    const said = (document: LocalData, rifleId: string) =>
      normalizeData(besidePlans(document, rifleId, 45).enter()(document));
    const document = said(normalizeData(line), 'New');
    // Just New was said to have 45 in spite of the plan's 40. Old and Third stay at 40, also where
    // the line was first entered at Old.
    expect(mostIn(document, 'Old', 'New', 'Third')).toEqual([40, 45, 40]);
    // Who says it of another rifle, too, takes nothing back, and another number says nothing of the plan.
    const third = {
      ...document,
      loads: [...document.loads, load('Third', 44)],
      rifles: [...document.rifles, rifle('Third')],
    };
    expect(mostIn(said(normalizeData(third), 'Third'), 'Old', 'New', 'Third')).toEqual([40, 45, 45]);
    // 44 is entered without overruling anything, so New falls back to the plan's 40, too.
    expect(mostIn(entered(document, 'Old', 44), 'Old', 'New')).toEqual([40, 40]);
  },
);

test.each([
  ['the only one', [rifle('Old')], 45],
  ['one of two', [rifle('Old'), rifle('New')], 40],
])('what an earlier release kept with the line counts for its rifle where that is %s', (_, rifles, most) => {
  const plan = { ...ROUNDS, id: 'said', planId: 'p', plan: 'Ladder', rifleId: 'Old', mostGrains: 40 };
  // Here the line itself carries what it overrules, by the id of the plan's statement, and not a
  // record for one rifle.
  const line = { ...ROUNDS, id: 'm', rifleId: 'Old', mostGrains: 45, overrules: ['said'], ...TIMES };
  const document = cabinet({ rifles, statedMaxima: [line], publishedCharges: [plan] });
  expect(mostIn(document, 'Old', 'New')).toEqual([most, 40]);
});

test('what a plan overrules for its rifle goes on to hold where another one fires the rounds, and for a friend', () => {
  const document = entered(cabinet(), 'New', 45);
  const [line] = document.publishedCharges as [LocalData['publishedCharges'][0]];
  const plan = { ...ROUNDS, planId: 'p', plan: 'Ladder', rifleId: 'New', mostGrains: 50 };
  const publishedCharges = [line, { ...plan, overrules: [statementOf(line)] }];
  const planned = { ...document, publishedCharges, activeRifleId: 'New', activeLoadId: 'of New' };
  const mostFiredIn = (rifleId: string) =>
    mostIn({ ...planned, publishedCharges: publishedWhereFired(publishedCharges, rifleId) }, 'New');
  // The load stays New's while the rifle that fires it changes. The plan's 50 overrules the line
  // for New alone, so elsewhere the line's 45 holds again.
  expect([mostFiredIn('New'), mostFiredIn('Old'), mostFiredIn('Third')]).toEqual([[50], [45], [45]]);
  expect(personalProfileExport(planned).load.publishedCharge).toMatchObject({ mostGrains: 45 });
  // One that may have more of its own is held to that.
  const apart = withMaximumOfRifle(loadOf(document, 'Old'), 48)(document);
  const [own] = normalizeData(apart).publishedCharges;
  const inOld = publishedWhereFired([own!, { ...plan, overrules: [statementOf(own!)] }], 'Old');
  // Fired in Old, New's load is held to Old's own 48: neither to the plan's 50 nor to the 45 for
  // others.
  expect(mostIn({ ...planned, publishedCharges: inOld }, 'New', 'Old', 'Third')).toEqual([48, 48, 45]);
});

test('whoever loads for another rifle reads for which one a maximum was entered, until they have looked it up for that', () => {
  const document = entered(cabinet(), 'New', 50);
  const saidIn = (known: LocalData, rifleId: string) =>
    saidOfMaximum(44, knownCharge(loadOf(known, rifleId), known.publishedCharges));
  // 44 gr is within the maximum, so this is what is said of it and no warning. Entering the same
  // 50 at Old, as below, counts as having looked it up, and the last sentence goes.
  expect(saidIn(document, 'Old')).toMatch(/ You first entered that for “New”\.$/);
  for (const said of [saidIn(document, 'New'), saidIn(entered(document, 'Old', 50), 'Old')])
    expect(said).toMatch(/^Your book gives 50 gr .* in 8x57\.$/);
});
