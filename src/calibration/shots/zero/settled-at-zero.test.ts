/*
 * Plays one story per table row: a shot goes 5 high at 100 m, something happens afterwards, and
 * the text that settledAtZero then gives for that first shot is matched against a pattern. A row
 * brings its later event as a function of the document and the shooter, and that function returns
 * the document to ask with. Such an event may fire more shots or change rifles, loads and words on
 * the zero, since both the returned document and the shooter’s ledger go into the question.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { createShooter } from '../../testing/outing';
import { settledAtZero } from './settled-at-zero';
import { withWordOnZero } from './word-on-zero';

type Shooter = ReturnType<typeof createShooter>;

/** What the photo of a shot that went high at the zero says once this has happened. */
function saidAfter(later: (document: LocalData, shooter: Shooter) => LocalData): string {
  const shooter = createShooter();
  // With a scope part of its own, the zero goes with the scope and not with the rifle. Without it,
  // a word given on another rifle could not reach this shot.
  const scope = { role: 'scope', componentId: 'own-scope', attachedAt: '' };
  shooter.rifle = { ...shooter.rifle, componentAttachments: [scope] };
  const shot = shooter.fire(100);
  shooter.enterResult(shot, { impactVertical: '+5' });
  const document = {
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [shooter.load],
    calibration: shooter.ledger,
  };
  const now = later(document, shooter);
  // The shooter’s ledger of now replaces the one that the document was built with, so that results
  // entered by the later event count.
  return settledAtZero({ ...now, calibration: shooter.ledger }, shot);
}

const zeroed = (isNew: boolean) => (document: LocalData, shooter: Shooter) =>
  withWordOnZero(document, shooter.calculate(100).solution, isNew);
const withRifle = (change: Partial<Shooter['rifle']>) => (document: LocalData) => ({
  ...document,
  rifles: document.rifles.map((rifle) => ({ ...rifle, ...change })),
});
const withLoad = (change: Partial<Shooter['load']>) => (document: LocalData) => ({
  ...document,
  loads: document.loads.map((load) => ({ ...load, ...change })),
});
/**
 * The document goes back unchanged, as the new result reaches the question through the shooter’s
 * ledger.
 */
const shotAgain = (distanceM: number, impactVertical: string) => (document: LocalData, shooter: Shooter) => {
  shooter.enterResult(shooter.fire(distanceM), { impactVertical });
  return document;
};

/** The same scope is on another rifle, and was zeroed there. */
const zeroedElsewhere = (document: LocalData, { calculate }: Shooter) => {
  const { solution } = calculate(100);
  // The copy keeps the attachments of the first rifle, so both carry the same scope while only
  // their ids differ.
  const other = { ...document.rifles[0]!, id: 'other' };
  const both = { ...document, rifles: [...document.rifles, other] };
  return withWordOnZero(both, { ...solution, rifleId: other.id }, true);
};

/** The scope was turned until another load hit. */
const zeroedWithOther = (document: LocalData, { calculate, load }: Shooter) =>
  withWordOnZero(
    { ...document, loads: [...document.loads, { ...load, id: 'other' }] },
    { ...calculate(100).solution, loadId: 'other' },
    true,
  );

// An empty text means that the correction still stands. 5 high at 100 m and 15 high at 300 m are
// the same angle, so the farther shot agrees with the miss and settles nothing. A 0 at 300 m
// contradicts it, which counts as a sign that the scope was turned.
test.each([
  ['nothing', (document: LocalData) => document, /^$/],
  ['a shot farther away that went as high', shotAgain(300, '+15'), /^$/],
  ['one there that hit', shotAgain(300, '0'), /may have been turned since/],
  ['the scope was zeroed', zeroed(true), /^Done: the scope was zeroed since/],
  ['the scope was zeroed with another load', zeroedWithOther, /but not with this load/],
  ['its scope was zeroed on another rifle', zeroedElsewhere, /on another rifle since/],
  ['the load was confirmed', zeroed(false), /^Done: this load hits/],
  ['another shot at the zero', shotAgain(100, '0'), /go by that result/],
  [
    'the load got more powder',
    withLoad({ powderChargeGrains: 45 }),
    /^Its rounds had .* The load has others/,
  ],
  ['another zero distance', withRifle({ zeroDistanceM: 200 }), /zero was changed since/],
])('what a photo asked for at the zero, after %s', (_, later, said) => {
  expect(saidAfter(later)).toMatch(said);
});
