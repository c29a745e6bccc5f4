import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { loads } from '../../../records/document-parts';
import type { LoadProfile } from '../../../records/record-types';
import { nowIso } from '../../../shared/times';
import { createShooter } from '../../testing/outing';
import { withWordOnZero } from './word-on-zero';
import { zeroOfLoad } from './zero-of-load';

test('a word on the zero holds for a charge that was once recorded by mistake, and is loaded by now', () => {
  const { rifle, calculate, ...shooter } = createShooter();
  const { solution } = calculate(300);
  const edited = (load: LoadProfile, powderChargeGrains: number, isCorrected: boolean): LoadProfile => {
    const updatedAt = nowIso();
    const next = {
      ...load,
      powderChargeGrains,
      updatedAt,
      ...(isCorrected && { recipeCorrectedAt: updatedAt }),
    };
    return loads.edited!([load], [next])[0]!;
  };
  const corrected = edited(shooter.load, 43, true);
  const load = edited(corrected, shooter.load.powderChargeGrains, false);
  const document = withWordOnZero({ ...createDefaultData(), rifles: [rifle], loads: [load] }, solution, true);
  expect(zeroOfLoad(document, solution)?.state).toBe('hits');
});
