import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { calibratedBcG7 } from '../profiles/calibrated-values';
import { saveShotResult } from '../shots/entry/save-result';
import { MEASURED } from '../testing/measured-entries';
import { createShooter } from '../testing/outing';
import { doubtfulG7, settleDoubtfulG7 } from './taken-over-g7';

/** A new lot of the same bullet, whose G7 was found on a Range Day with the first one. */
function nextLot() {
  const shooter = createShooter();
  shooter.calibrate();
  const records = { rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger };
  const found = calibratedBcG7(records, shooter.load)!;
  // The lot has the rounded G7 in use but remembers the exact one, so the two must still be
  // recognised as the same. `insteadOf` is the 0.3 that a later answer brings back.
  const lot: LoadProfile = {
    ...shooter.load,
    id: 'next-lot',
    name: 'Next lot',
    bcG7: Number(found.toFixed(4)),
    takenOverG7: { bcG7: found, loadId: shooter.load.id, insteadOf: 0.3 },
  };
  let document: LocalData = { ...createDefaultData(), ...records, loads: [shooter.load, lot] };
  // Taken afresh at each call; otherwise changes that a test makes to the shooter would go
  // unnoticed.
  const latest = () => ({ ...document, rifles: [shooter.rifle], calibration: shooter.ledger });
  const lotNow = () => document.loads[1]!;
  return {
    shooter,
    lotNow,
    text: (change: Partial<LoadProfile> = {}) => doubtfulG7(latest(), { ...lotNow(), ...change })?.text,
    answer(wanted: RegExp) {
      const documents = {
        latest,
        update: (change: (now: LocalData) => LocalData) => {
          document = change(latest());
        },
      };
      const dialogs = {
        // Presses the matching button at once. A label that matches no button makes the test fail
        // here.
        show: ({ buttons = [] }: { buttons?: readonly { label: string; onPress?(): void }[] }) =>
          buttons.find(({ label }) => wanted.test(label))!.onPress?.(),
      };
      settleDoubtfulG7(
        { documents, dialogs } as unknown as Parameters<typeof settleDoubtfulG7>[0],
        'next-lot',
      );
    },
  };
}

test('a G7 that another load’s calibration gave is in doubt once that was found with a slip, or has ended', () => {
  const { shooter, text } = nextLot();
  // The borrowed G7 is beyond doubt as long as its calibration stands.
  expect(text()).toBeUndefined();
  const { shotEventId, id } = shooter.ledger.dopeObservations[1]!;
  const entries = { ...MEASURED, impactVertical: '-14.5' };
  shooter.take(saveShotResult(shooter.ledger, shotEventId, entries, shooter.now(), id));
  expect(text()).toMatch(
    /^The G7 0\.\d+ of “Next lot” comes .* “Match load”, which rests on a result at 400 m/,
  );
  // The slip is still there, but an ended calibration is named first.
  shooter.decide('revert');
  expect(text()).toMatch(/“Match load”, which has ended since\.$/);
  expect(text({ bcG7: 0.31 })).toBeUndefined();
});

test('a corrected click tells of another G7 there, too, and that is offered', () => {
  const { shooter, text, answer, lotNow } = nextLot();
  const before = lotNow().bcG7;
  // The proposal keeps its stored values; only what its results would give by now has moved.
  shooter.rifle = { ...shooter.rifle, clickValue: 0.245 };
  expect(text()).toMatch(/“Match load”, whose results say another one since/);
  answer(/^USE/);
  expect(lotNow().bcG7).toBeGreaterThan(before + 0.005);
  expect(text()).toBeUndefined();
});

test.each([
  [/^USE 0\.300$/, 0.3],
  [/^KEEP/, undefined],
])('its owner answers %s once', (label, bcG7) => {
  const { shooter, text, answer, lotNow } = nextLot();
  // With the calibration ended, the source has no calibrated G7 to offer, so the lot's former 0.3
  // is.
  shooter.decide('revert');
  const before = lotNow().bcG7;
  answer(label);
  expect(lotNow().bcG7).toBe(bcG7 ?? before);
  expect(text()).toBeUndefined();
});
