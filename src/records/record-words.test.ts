/*
 * Passes records that have no charge of their own, such as settings, rifles, parts and sessions,
 * to recordNotice and checks which written amount it calls too much, and against which published
 * maximum. The tests share one set of published charges, rifles and equipment. Each test adds the
 * loads it needs, since the loads decide which powder and bullet a text is held to. An expected
 * pair is the amount as written and the maximum in grains; an empty list means that nothing is
 * told.
 */
import { expect, test } from 'vitest';
import type { PublishedCharge } from './charges/published/published-charges';
import { recordNotice } from './record-words';

/**
 * Bullet and weight are the same in each charge made here, so only rifle, powder and amount tell
 * them apart. A test that needs another weight overrides it afterwards.
 */
const of = (
  [rifleId, cartridge]: readonly [string, string],
  powder: string,
  mostGrains: number,
): PublishedCharge => ({
  ...{ planId: `${powder} ${mostGrains}`, plan: 'Winter', rifleId, cartridge },
  ...{ bullet: 'Fielding Match', bulletWeightGrains: 140, powder, mostGrains },
});
const PRC = ['prc', '6.5 PRC'] as const;
const publishedCharges = [
  // Lowered since.
  of(PRC, 'Osprey', 57),
  of(PRC, 'Osprey', 56),
  of(PRC, 'Merlin', 53),
  of(PRC, 'Harrier 26', 55),
  of(['ranch', '.223 Remington'], 'Kestrel', 25),
];
const rifles = [
  { id: 'prc', name: 'Tikka', caliber: '6.5 PRC' },
  { id: 'ranch', name: 'Ranch', caliber: '.223 Rem' },
  { id: 'magnum', name: 'Old Sako', caliber: '.300 Win Mag' },
];
const reloadingEquipment = [
  { id: 'measure', name: 'Thrower 57', category: 'Powder measure' },
  { id: 'die', name: 'Die', category: 'Die' },
];
const maxima = { publishedCharges, confirmedChanges: [] };
const document = { ...maxima, rifles, reloadingEquipment, loads: [] } as never;

/**
 * Takes the two quoted amounts out of the notice. An empty notice, or one worded otherwise, gives
 * an empty list, so a change of that wording breaks the tests that expect a pair.
 */
const told = (notice: string) => notice.match(/^“(.+?)” is written here, and (\S+) gr/)?.slice(1) ?? [];

// Osprey has 57 and then 56, and 56 is what counts: without a rifle 58.5 is told of, while 56
// itself is not above it. “Harrier 26 drop” with 56 is held to 55, the maximum of the powder in
// its title. A measure’s empty unit is read as grains, so “58.5” comes back as “58.5 gr”; the same
// title and value at a die say nothing.
test.each([
  ['measure', 'Ranch drop', '28.5', 'gr', 'ranch', ['28.5 gr', '25']],
  ['measure', 'Harrier 26 drop', '56', 'gr', 'prc', ['56 gr', '55']],
  ['measure', 'Powder charge', '58.5', '', '', ['58.5 gr', '56']],
  ['measure', 'Powder charge', '56', '', '', []],
  ['measure', 'Ruutipanos', '57,5', '', 'prc', ['57,5 gr', '56']],
  ['measure', 'Winter', '58', '', 'prc', ['58 gr', '56']],
  ['measure', 'Clicks', '58', '', '', []],
  ['measure', 'Program', '7', '', 'prc', []],
  ['die', 'Winter', '58', '', 'prc', []],
  ['die', 'Seating depth', '58.5', '', 'prc', []],
])('a setting of the %s: “%s” %s %s', (equipmentId, title, value, unit, rifleId, above) => {
  const setting = { equipmentId, title, value, unit, rifleId, notes: '' };
  expect(told(recordNotice('equipmentSetting', setting, document))).toEqual(above);
});

test('what a measure throws for a rifle is held to the powders of its loads, unless it names another', () => {
  const loads = [{ id: 'load-1', name: 'Winter', rifleId: 'prc', powder: 'Merlin' }];
  const toldOf = (title: string) => {
    const setting = { equipmentId: 'measure', title, value: '55.5', unit: 'gr', rifleId: 'prc' };
    return told(recordNotice('equipmentSetting', setting, { ...(document as object), loads } as never));
  };
  // 55.5 is above Merlin’s 53, the powder of the rifle’s only load, but below the 56 of Osprey,
  // which the second title names.
  expect(toldOf('Powder drop')).toEqual(['55.5 gr', '53']);
  expect(toldOf('Osprey drop')).toEqual([]);
});

test('notes on a rifle are held to the bullets of its loads, those on a bullet to its own weight', () => {
  // The same powder with a lighter bullet allows 55 instead of 53, so the 54 in the notes is too
  // much for 140 grains only.
  const lighter = { ...of(PRC, 'Merlin', 55), bulletWeightGrains: 120 };
  const loads = [
    { id: 'load-1', name: 'Winter', rifleId: 'prc', bullet: 'Fielding Match', bulletWeightGrains: 140 },
  ];
  const held = { ...(document as object), publishedCharges: [...publishedCharges, lighter] };
  const notes = 'Likes 54 gr Merlin';
  const atRifle = (loaded: object[]) =>
    told(recordNotice('rifle', { ...rifles[0], notes }, { ...held, loads: loaded } as never));
  // Without loads nothing says which bullet is meant, and 54 stays below the 55 for the lighter
  // one. A load with the 140 grain bullet brings it down to 53.
  expect([atRifle([]), atRifle(loads)]).toEqual([[], ['54 gr', '53']]);
  const atBullet = (value: number) => {
    const values = [{ label: 'Weight', fieldKey: 'projectile_weight_gr', value, unit: 'gr' }];
    const bullet = { name: 'Fielding Match', categoryCode: 'projectile', values, notes };
    return told(recordNotice('component', bullet, held as never));
  };
  expect([atBullet(120), atBullet(140)]).toEqual([[], ['54 gr', '53']]);
});

test('a tin of powder is held to a load that it names, also once that has another powder', () => {
  // The label names the load Fox, and the tin’s own name is no published powder. So the limit
  // comes from what Fox holds now: 54 is below Osprey’s 56 but above Merlin’s 53.
  const tin = { name: 'Powder 2', values: [{ label: 'Charge Fox', value: '54', unit: 'gr' }] };
  const toldOf = (load: object) => {
    const fox = { id: 'load-1', name: 'Fox', rifleId: 'prc', cartridge: '6.5 PRC', powder: 'Osprey' };
    const loads = [{ ...fox, bullet: 'Fielding Match', bulletWeightGrains: 140, ...load }];
    return told(recordNotice('component', tin, { ...(document as object), loads } as never));
  };
  expect(toldOf({})).toEqual([]);
  expect(toldOf({ powder: 'Merlin' })).toEqual(['54 gr', '53']);
});

// The last row has numbers above 56 too, but none of them is followed by gr.
test.each([
  ['best with 57.5 gr of Osprey', ['57.5 gr', '56']],
  ['best with 57.5 gr of Merlin', ['57.5 gr', '53']],
  ['torque: 60 in lb front, 58 rear, height over bore 58.5', []],
])('notes on a rifle: “%s”', (notes, above) => {
  expect(told(recordNotice('rifle', { ...rifles[0], notes }, document))).toEqual(above);
});

test.each([
  ['Osprey 57,5 gr.csv', 'Osprey', ['57,5 gr', '56']],
  ['Osprey 57,5.csv', 'Osprey', ['57,5', '56']],
  ['Osprey 55,5 gr.csv', 'Osprey', []],
  ['Shots 2026-05-01 10.15.csv', 'Osprey', []],
  // Its load has another powder by now.
  ['Ladder 55,5 gr.csv', 'Merlin', []],
])('the file “%s” of a session tells of too much once the maximum is known', (fileName, powder, above) => {
  const [rifleId, cartridge] = PRC;
  const recipe = { bullet: 'Fielding Match', bulletWeightGrains: 140, powderChargeGrains: 52 };
  const load = { id: 'load-1', rifleId, cartridge, ...recipe, powder };
  // The session is from May and this recipe held until June, so its rounds had Osprey. 55,5 is
  // below Osprey’s 56; held to the Merlin of today, with 53, it would be told of.
  const formerRecipes = [{ ...recipe, powder: 'Osprey', until: '2026-06-01T00:00:00.000Z' }];
  const session = { id: 'session-1', loadId: 'load-1', fileName, createdAt: '2026-05-01T10:00:00.000Z' };
  const loads = [powder === 'Osprey' ? load : { ...load, formerRecipes }];
  const notice = (held: object) =>
    told(recordNotice('chronographSession', session, { ...maxima, rifles, loads, ...held } as never));
  // The same session object is asked about twice. Answers are remembered beside the published
  // charges, so the second call must not repeat the empty answer of the first.
  expect(notice({ publishedCharges: [] })).toEqual([]);
  expect(notice({})).toEqual(above);
});
