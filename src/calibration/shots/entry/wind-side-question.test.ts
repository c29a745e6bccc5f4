/*
 * Fires groups in a wind from either side, always dialled as if it came from the right, and checks
 * after which of them the shooter is asked about the side. Each row keeps one shooter throughout,
 * so a group is judged by those before it.
 */
import { expect, test } from 'vitest';
import type { Environment } from '../../../ballistics/environment/environment';
import { createDefaultData } from '../../../document/defaults';
import { sidedTextOf } from '../../../ui/form/sides';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter } from '../../testing/outing';
import { askedRad } from '../learned/read-sideways';
import { enteredHit } from './entered-hit';
import { windSideQuestion } from './wind-side-question';

/** A load that hits so far to the right at 100 m, whatever the wind. */
function createAside(rightCm: number) {
  // The shooter is given this very object, and `neededRad` changes it in place before calculating.
  const conditions: Partial<Environment> = {};
  const shooter = createShooter({ conditions, unmeasured: { examples: [], outdated: [] } });
  shooter.rifle = { ...shooter.rifle, clickUnit: 'mil', clickValue: 0.1 };
  const neededRad = (distanceM: number, windSpeedKmh: number, windFromClock: number) => {
    Object.assign(conditions, { windSpeedKmh, windFromClock });
    return askedRad(shooter.calculate(distanceM).solution, shooter.rifle.twistDirection);
  };
  /** Fires with the clicks for a wind from the right, where it may come from the left. */
  return (distanceM: number, windSpeedKmh: number, trueFromClock: 3 | 9) => {
    // The true wind is worked out first, because the second call leaves 3 o'clock in `conditions`,
    // the wind the shot is then fired under.
    const truly = neededRad(distanceM, windSpeedKmh, trueFromClock);
    const dialled = Math.round(neededRad(distanceM, windSpeedKmh, 3) * 10_000);
    const shot = shooter.fire(distanceM, undefined, `${dialled}`);
    // Radians times 1000 are mils, and a mil covers a tenth of the distance in metres as
    // centimetres. A load 1.8 cm to the right at 100 m is 0.18 mil off, so 9 cm at 500 m.
    const right = ((dialled / 10_000 - truly) * 1000 + rightCm / 10) * (distanceM / 10);
    const entries = {
      ...MEASURED,
      ...{ impactVertical: '0', impactHorizontal: sidedTextOf(right.toFixed(1)), shotCount: '5' },
    };
    const { rifle, load, ledger: calibration } = shooter;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load], calibration };
    // Asked before this result is entered, so the document holds only those of earlier groups.
    const asked = windSideQuestion(document, shot, enteredHit(shot, entries));
    shooter.enterResult(shot, entries);
    return asked?.confirm;
  };
}

const LEFT = 'IT CAME FROM THE LEFT';

// A group without a fourth value expects no question.
test.each<
  [told: string, rightCm: number, groups: [...Parameters<ReturnType<typeof createAside>>, asked?: string][]]
>([
  [
    'a load that hits a little to the right at the zero',
    1.8,
    [
      [100, 5, 3],
      [100, 5, 3],
      [300, 10, 3],
    ],
  ],
  [
    'the same in a wind from the other side',
    1.8,
    [
      [100, 5, 3],
      [100, 5, 3],
      [500, 20, 9, LEFT],
    ],
  ],
  [
    'a wind from the other side',
    0,
    [
      [100, 5, 9],
      [500, 20, 9, LEFT],
    ],
  ],
  [
    'the wind that was entered',
    0,
    [
      [100, 5, 3],
      [500, 20, 3],
    ],
  ],
])(
  'whoever shoots is asked about the side of the wind only where nothing else explains a miss: %s',
  (_, rightCm, groups) => {
    const askedAfter = createAside(rightCm);
    for (const [distanceM, windSpeedKmh, from, asked] of groups)
      expect(askedAfter(distanceM, windSpeedKmh, from)).toBe(asked);
  },
);
