/*
 * Plays through what happens to a rifle's loads when it is saved with another caliber: which are
 * renamed, which questions come up and what each answer leads to. The helper saved does the work,
 * feeding scripted answers to the dialogs and returning the document afterwards, so its result can
 * be saved again to follow a rifle through several changes. Later tests look at what an answer
 * leaves behind on the rifle, for published maxima, for loads in Trash and for those that arrive
 * late.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest } from '../../platform/dialogs';
import { standingAnswer, withCartridgesHeard, withoutAnswer } from '../cartridges/renamed-cartridge';
import { isOneCartridge, otherNamesOf } from '../cartridges/same-cartridge';
import { isCartridgeInDoubt, isPublishedFor } from '../charges/published/counting-maxima';
import type { PublishedCharge } from '../charges/published/published-charges';
import type { LoadProfile, RifleProfile } from '../record-types';
import { settleLoads } from './settle-loads';

const TIME = '2031-01-01T00:00:00.000Z';

/**
 * All loads start with the same time, so a later one shows that a load was changed.
 */
const loadOf = (id: string, rifleId: string, cartridge: string): LoadProfile =>
  ({ id, rifleId, cartridge, bullet: 'Fielding', muzzleVelocityFps: 2700, updatedAt: TIME }) as LoadProfile;

/**
 * Only the first two loads are for the caliber that the rifle gives up. The other two are there to
 * stay untouched, one for another cartridge and one for another rifle.
 */
const recordOf = (caliber: string): LocalData => ({
  ...createDefaultData(),
  rifles: [{ id: 'krag', caliber, updatedAt: TIME } as RifleProfile],
  loads: [
    loadOf('first', 'krag', caliber),
    loadOf('second', 'krag', caliber),
    loadOf('of another barrel', 'krag', '.22 LR'),
    loadOf('of another rifle', 'other', caliber),
  ],
});

/** The record once the rifle is saved with another caliber; null while the owner goes on editing. */
function saved(document: LocalData, to: string, answers: string[] = []) {
  // Pressing a button may add the next question to this list, so the answer at each place belongs
  // to the question at that place.
  const asked: DialogRequest[] = [];
  let after: LocalData | null = null;
  settleLoads(
    { show: (request) => asked.push(request) },
    document,
    { id: 'krag', caliber: to },
    (settled) => {
      // The change is applied to the loads and rifles as they were, and only then does the rifle
      // get its new caliber.
      const { rifles, ...rest } = settled(document);
      after = { ...rest, rifles: rifles.map((rifle) => ({ ...rifle, caliber: to })) };
    },
  );
  for (const [i, answer] of answers.entries()) {
    const button = asked[i]?.buttons?.find(({ label }) => label === answer);
    // An answer fails if its question never came as well as if the question has no such button.
    if (!button) throw new Error(`“${asked[i]?.title}” can’t be answered with ${answer}.`);
    button.onPress?.();
  }
  // No question may stay unanswered: a test that passes no answers thereby also checks that nobody
  // was asked.
  expect(asked).toHaveLength(answers.length);
  // The callback sets this variable, which TypeScript doesn't follow, so without the cast it would
  // be taken for null.
  return { asked, after: after as LocalData | null };
}

const cartridges = (document: LocalData | null) =>
  document?.loads.filter(({ rifleId }) => rifleId === 'krag').map(({ cartridge }) => cartridge);

// The last column has the loads that take the new name. An empty list means that the rifle was
// saved and no load changed, null that it was not saved at all. From 6.5x55 to .308 the same
// answer has to be given twice before the first two loads are taken.
test.each<[from: string, to: string, answers: string[], taken: string[] | null]>([
  ['8x58R Danish Krag', '8x58 R Danish Krag', [], ['first', 'second']],
  ['.308 Win', '7.62x51', [], ['first', 'second']],
  ['Unknown caliber', '8x58R', [], ['first', 'second']],
  ['8x58R', '8 × 58R', [], []],
  ['8x57 IS', '8x57 JS', ['IT ALWAYS FIRED 8X57 JS'], ['first', 'second']],
  ['8x57 IS', '8x57 JS', ['IT WAS CHANGED'], []],
  ['8x57 IS', '8x57 JS', ['KEEP EDITING'], null],
  // No single press makes one of what can't be one.
  ['6.5x55', '.308', ['IT WAS CHANGED'], []],
  ['6.5x55', '6.5 Creedmoor', ['IT ALWAYS FIRED 6.5 CREEDMOOR', 'KEEP EDITING'], null],
  ['6.5x55', '.308', ['IT ALWAYS FIRED .308', 'IT ALWAYS FIRED .308'], ['first', 'second']],
])('a rifle for %s becomes one for %s (%s)', (from, to, answers, taken) => {
  const document = recordOf(from);
  const { asked, after } = saved(document, to, answers);
  if (answers.length > 0) expect(asked[0]?.message).toContain(`2 loads for “${from}”`);
  // Changed loads are found by identity and place, so this relies on untouched loads staying the
  // same objects in the same order.
  const changed = after?.loads.filter((load, i) => load !== document.loads[i]);
  expect(changed?.map(({ id }) => id) ?? null).toEqual(taken);
  for (const load of changed ?? []) {
    expect(load.cartridge).toBe(to);
    // Otherwise another phone's copy would take the name back.
    expect(load.updatedAt > TIME).toBe(true);
  }
  // Where the owner was asked, the rifle has to agree with its loads: both names are one cartridge
  // exactly when the loads were taken.
  if (after && answers.length > 0) expect(isOneCartridge(after.rifles[0]!, from, to)).toBe(taken!.length > 0);
});

test('whoever corrects a cartridge reads what is published for the former one', () => {
  const said = {
    planId: 'm',
    plan: '',
    rifleId: 'krag',
    cartridge: '6.5x55',
    isOfBook: true,
  } as PublishedCharge;
  const { asked } = saved({ ...recordOf('6.5x55'), publishedCharges: [said] }, '.308', ['KEEP EDITING']);
  expect(asked[0]?.message).toContain('has 2 loads and published maxima for “6.5x55”');
});

test('whoever says that a cartridge has two names isn’t asked again for which of them its maxima were looked up', () => {
  const said = {
    planId: 'm',
    rifleId: 'krag',
    cartridge: '6.5 Creedmoor',
    mostGrains: 42,
  } as PublishedCharge;
  // The maximum is for the former name and this rifle, so after the change it is only reached
  // through the names that the answer has joined.
  const document = { ...recordOf('6.5 Creedmoor'), publishedCharges: [said] };
  const isOpenAfter = (...answers: string[]) => {
    const { after } = saved(document, 'Sur 65', answers);
    // Both answers rename the loads alike. They differ only in whether the maximum remains in
    // doubt under the new name.
    expect(cartridges(after)).toEqual(['Sur 65', 'Sur 65', '.22 LR']);
    const { rifles } = after!;
    return isCartridgeInDoubt('krag', 'Sur 65')({ ...said, ...otherNamesOf(said, rifles) });
  };
  expect(isOpenAfter('ONE CARTRIDGE BY TWO NAMES')).toBe(false);
  expect(isOpenAfter('IT ALWAYS FIRED SUR 65')).toBe(true);
  // Two that surely are two get no such button.
  const { asked } = saved(document, '.308', ['KEEP EDITING']);
  expect(asked[0]!.buttons!.map(({ label }) => label)).not.toContain('ONE CARTRIDGE BY TWO NAMES');
});

test('a load whose bullet can’t be fired from the new cartridge was no slip', () => {
  const document = recordOf('6.5x55');
  // Unlike the plain name that loadOf gives, this one tells the diameter of the bullet.
  const loads = document.loads.map((load) => ({ ...load, bullet: 'Fielding 6.5 mm 140' }));
  expect(() => saved({ ...document, loads }, '.308', ['IT ALWAYS FIRED .308'])).toThrow();
});

test('loads that were called another cartridge’s by a slip come back whole', () => {
  const called = saved(recordOf('7x57'), '7x57R', ['IT ALWAYS FIRED 7X57R']).after!;
  expect(cartridges(called)).toEqual(['7x57R', '7x57R', '.22 LR']);
  const answer = standingAnswer(called.rifles[0]!)!;
  // Taking back the answer restores the old name on the two loads it had renamed and leaves the
  // rifle without a standing answer.
  const takenBack = withoutAnswer('krag', answer)(called);
  expect(cartridges(takenBack)).toEqual(['7x57', '7x57', '.22 LR']);
  expect(standingAnswer(takenBack.rifles[0]!)).toBeUndefined();

  // One that was made for the new barrel since stays with that.
  const since = { ...called, loads: [...called.loads, loadOf('since', 'krag', '7x57R')] };
  // The second question concerns the two loads that were renamed before: they go back to 7x57 or
  // stay with 7x57R. The load made since is for 7x57R with either answer.
  const back = saved(since, '7x57', ['IT WAS CHANGED', 'FOR 7X57']).after;
  expect(cartridges(back)).toEqual(['7x57', '7x57', '.22 LR', '7x57R']);
  expect(cartridges(saved(since, '7x57', ['IT WAS CHANGED', 'FOR 7X57R']).after)).toEqual(cartridges(since));
  // Whoever only corrects the name again is asked for no barrel.
  const corrected = saved(since, '7x57', ['IT ALWAYS FIRED 7X57']).after;
  // A corrected name holds for all that bore the wrong one, so the load made since is renamed too,
  // while the one for .22 LR is not.
  expect(cartridges(corrected)).toEqual(['7x57', '7x57', '.22 LR', '7x57']);
});

test('nobody is asked about loads in Trash, and no former answer lets them into another barrel', () => {
  const called = saved(recordOf('7x57'), '7x57R', ['IT ALWAYS FIRED 7X57R']).after!;
  const lifecycle = { state: 'trashed' } as LoadProfile['lifecycle'];
  const loads = called.loads.map((load) => ({ ...load, lifecycle }));
  // With each load in Trash the rifle is saved without a question, and the earlier word that 7x57
  // and 7x57R are one no longer holds.
  const after = saved({ ...called, loads }, '7x57').after!;
  expect(isOneCartridge(after.rifles[0]!, '7x57', '7x57R')).toBe(false);
});

test('what is published for a cartridge holds under its other name again once its owner has corrected an earlier word', () => {
  const barrel = { rifleId: 'krag', cartridge: '6.5 Creedmoor' };
  // Asks whether something published for 6.5 Creedmoor counts for 6.5x47 Lapua by the names that
  // the rifle's answers have joined.
  const isHeld = ({ rifles }: LocalData) =>
    isPublishedFor('krag', '6.5x47 Lapua')({ ...barrel, ...otherNamesOf(barrel, rifles) });
  const changed = saved(recordOf(barrel.cartridge), '6.5x47 Lapua', ['IT WAS CHANGED']).after!;
  expect(isHeld(changed)).toBe(false);
  // The loads kept their first cartridge when the barrel was changed, so going back to it raises
  // no question. The answers after that have to outweigh the earlier word that the rifle was
  // changed.
  const back = saved(changed, barrel.cartridge).after!;
  const always = 'IT ALWAYS FIRED 6.5X47 LAPUA';
  expect(isHeld(saved(back, '6.5x47 Lapua', [always, always]).after!)).toBe(true);
});

test('a load that another phone made meanwhile is for what its rifle always fired, unless that got another barrel', () => {
  const always = ['IT ALWAYS FIRED .308', 'IT ALWAYS FIRED .308'];
  const heard = [always, ['IT WAS CHANGED']].map((answers) => {
    // The late load joins only after the rifle was saved, still under the old name, so no question
    // ever covered it. What was answered then decides: it becomes .308 where the rifle always
    // fired that, and stays .30-06 where the barrel was changed.
    const { after } = saved(recordOf('.30-06'), '.308', answers);
    const late = loadOf('late', 'krag', '.30-06');
    return withCartridgesHeard({ ...after!, loads: [...after!.loads, late] }).loads.at(-1)!.cartridge;
  });
  expect(heard).toEqual(['.308', '.30-06']);
});
