/*
 * Checks when a miss at the zero raises the question about a calibration, and when it stays
 * silent. A simulated shooter fires, calibrates and reverts, and each result is judged by
 * comparing the document before it with the document after it. Two clocks are at work, the
 * shooter's own and the faked system date, and sleep moves both.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import { withWordOnZero } from '../shots/zero/word-on-zero';
import { createShooter } from '../testing/outing';
import { missAfterFit } from './miss-after-fit';

// Before the shooter's own clock begins.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T07:00:00.000Z') }));
afterEach(() => void vi.useRealTimers());

/** Somebody who has calibrated, and shoots at the zero afterwards. */
function calibrated() {
  let ms = Date.parse('2026-05-01T08:00:00.000Z');
  // Each call moves a minute on, so later records get later times and the order of zeroing, fit
  // and miss is certain.
  const now = () => {
    ms += 60_000;
    return new Date(ms).toISOString();
  };
  const shooter = createShooter({ now });
  // Kept outside the document because say replaces it, while each call of document builds a new
  // one from the shooter's current state.
  let { zeroings } = createDefaultData();
  const document = () => ({
    ...createDefaultData(),
    zeroings,
    rifles: [shooter.rifle],
    loads: [shooter.load],
    calibration: shooter.ledger,
  });
  const shootZero = (impactVertical: string) => {
    const shot = shooter.fire(100);
    // Taken after firing and before the result is entered, so the two documents differ by that
    // result alone.
    const before = document();
    shooter.enterResult(shot, { impactVertical });
    return missAfterFit(before, document(), shot.id);
  };
  const say = (isNew: boolean) => {
    ({ zeroings } = withWordOnZero(document(), shooter.calculate(100).solution, isNew));
  };
  const sleep = () => {
    ms += 24 * 3_600_000;
    vi.setSystemTime(ms);
  };
  return { shooter, shootZero, say, sleep };
}

test('the first miss at the zero on the day of a calibration asks whether that made up for it', () => {
  const { shooter, shootZero, say } = calibrated();
  say(false);
  shooter.calibrate();
  const question = shootZero('+4');
  expect(question?.message).toMatch(/ hit 4 cm high at 100 m\. [\s\S]* G7 BC [\d.]+ goes, 0\.3 comes back/);
  expect(question?.proposalId).toBe(shooter.card().proposal.id);
  // The first miss is now part of the earlier document, whose zero already reads as missed.
  expect(shootZero('+4'), 'it is asked once').toBeNull();
});

// Each row breaks one condition and leaves the same miss of +4 to follow. The order inside a row
// counts: the hit comes before the calibration, the new zero after it. The arrays merely hold two
// calls in one expression.
test.each<[string, (outing: ReturnType<typeof calibrated>) => void]>([
  ['that hit there on the same day', ({ shooter, shootZero }) => [shootZero('0'), shooter.calibrate()]],
  ['whose scope was zeroed since', ({ shooter, say }) => [shooter.calibrate(), say(true)]],
  ['that was calibrated on another day', ({ shooter, sleep }) => [shooter.calibrate(), sleep()]],
  ['whose calibration has ended', ({ shooter }) => [shooter.calibrate(), shooter.decide('revert')]],
])('a miss of a load %s tells nothing of its calibration', (_, prepare) => {
  const outing = calibrated();
  prepare(outing);
  expect(outing.shootZero('+4')).toBeNull();
});
