import { expect, test } from 'vitest';
import type { PublishedCharge } from './charges/published/published-charges';
import { recordNotice } from './record-words';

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
const maxima = { publishedCharges, notedMaxima: [], confirmedChanges: [] };
const document = { ...maxima, rifles, reloadingEquipment, loads: [] } as never;

const told = (notice: string) => notice.match(/^“(.+?)” is written here, and (\S+) gr/)?.slice(1) ?? [];

test.each([
  ['measure', '.223 powder charge', '28.5', 'gr', ['28.5 gr', '25']],
  ['measure', 'Ranch', '25.4', '', ['25.4', '25']],
  ['measure', '6.5 PRC', '58.5', '', ['58.5', '56']],
  ['measure', 'Match ammo', '58.5', '', ['58.5', '56']],
  ['measure', 'PRC match', '56.8', 'gr', ['56.8 gr', '56']],
  ['measure', 'PRC match', '56', 'gr', []],
  ['measure', '.223', '24.5', '', []],
  // Nothing is published for it.
  ['measure', 'Old Sako', '62', '', []],
  ['measure', '7 PRC', '62', '', []],
  ['measure', 'Micrometer', '58.5', '', []],
  // It holds the charge, and may be called after that.
  ['measure', 'Insert', '58.5', '', ['58.5', '56']],
  ['measure', 'Volume', 'insert 58.5', '', ['58.5', '56']],
  ['measure', 'Drum', '58', '', []],
  ['measure', 'Clicks', '58', '', []],
  ['die', 'PRC seating', '58.5', '', []],
])('a general setting of the %s: “%s” %s %s', (equipmentId, title, value, unit, above) => {
  const setting = { equipmentId, title, value, unit, notes: '' };
  expect(told(recordNotice('equipmentSetting', setting, document))).toEqual(above);
});

const ofMeasure = (notes: string) =>
  told(recordNotice('equipment', { ...reloadingEquipment[0], notes }, document));
const ofRifle = (id: string, notes: string) =>
  told(recordNotice('rifle', { ...rifles.find((rifle) => rifle.id === id), notes }, document));

test.each([
  ['PRC: 58.5, 223: 24.5', ['58.5', '56']],
  ['PRC: 55, 223: 26', ['26', '25']],
  ['55 for the PRC, 26 for the 223', ['26', '25']],
  ['PRC: 56, 223: 25', []],
  ['drum 58.5 gr', ['58.5 gr', '56']],
  ['drum 58.5', ['58.5', '56']],
  ['insert 58.5', ['58.5', '56']],
  ['Trommel 58,5', ['58,5', '56']],
  ['Harrier 26: 223 24, PRC 58.5', ['58.5', '55']],
  ['drum 58, serial 58123, checked with 50 g', []],
])('notes on a powder measure: “%s”', (notes, above) => {
  expect(ofMeasure(notes)).toEqual(above);
});

test.each([
  ['prc', '58.5, 2.955 OAL', ['58.5', '56']],
  ['prc', 'New barrel: 58.5, 2.955', ['58.5', '56']],
  ['prc', 'best with 57.5 in winter', ['57.5', '56']],
  ['prc', '54, 2.955 OAL', []],
  ['ranch', 'wants 25.8', ['25.8', '25']],
  ['ranch', 'Harrier 26 is too slow here', []],
])('notes on the rifle “%s”: “%s”', (id, notes, above) => {
  expect(ofRifle(id, notes)).toEqual(above);
});

test.each([
  ['prc', 'torque: 60 in lb front, 58 rear'],
  ['prc', 'Muzzle brake torqued to 60'],
  ['prc', 'Round count: 58, cleaned at 57'],
  ['prc', 'S/N 58, scope 3-18x56, height over bore 58.5'],
  ['prc', 'Touching lands 57.9, CBTO 57.3 mm'],
  ['prc', 'Zeroed at 60 m, parallax 58, 57 clicks up from the bottom'],
  ['ranch', 'Barrel: 26 in'],
  ['ranch', '26.5 in, zeroed 26 May'],
])('what notes on the rifle “%s” tell of itself is no charge: “%s”', (id, notes) => {
  expect(ofRifle(id, notes)).toEqual([]);
});

test.each([
  ['Osprey 57,5 gr.csv', 'Osprey', ['57,5 gr', '56']],
  ['Osprey 55,5 gr.csv', 'Osprey', []],
  ['Shots 2026-05-01 10.15.csv', 'Osprey', []],
  // Its load has another powder by now.
  ['Ladder 55,5 gr.csv', 'Merlin', []],
])('the file “%s” of a session tells of too much once the maximum is known', (fileName, powder, above) => {
  const [rifleId, cartridge] = PRC;
  const recipe = { bullet: 'Fielding Match', bulletWeightGrains: 140, powderChargeGrains: 52 };
  const load = { id: 'load-1', rifleId, cartridge, ...recipe, powder };
  const formerRecipes = [{ ...recipe, powder: 'Osprey', until: '2026-06-01T00:00:00.000Z' }];
  const session = { id: 'session-1', loadId: 'load-1', fileName, createdAt: '2026-05-01T10:00:00.000Z' };
  const loads = [powder === 'Osprey' ? load : { ...load, formerRecipes }];
  const notice = (held: object) =>
    told(recordNotice('chronographSession', session, { ...maxima, rifles, loads, ...held } as never));
  expect(notice({ publishedCharges: [] })).toEqual([]);
  expect(notice({})).toEqual(above);
});
