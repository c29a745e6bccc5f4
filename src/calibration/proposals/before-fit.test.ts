import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { LocalData } from '../../document/local-data';
import { createShooter } from '../testing/outing';
import { openBeforeFit } from './before-fit';

test('whoever plans a day hears that nobody has measured the velocity, and nothing once somebody has', () => {
  const { rifle, load } = createShooter();
  const text = (sessions: object[]) => {
    const document = {
      ...createDefaultData(),
      rifles: [rifle],
      loads: [load],
      chronographSessions: sessions,
    };
    return openBeforeFit(document as LocalData, { rifle, load }, undefined).join('\n');
  };
  const session = { id: 's', loadId: load.id, source: 'manual', meanFps: load.muzzleVelocityFps };
  expect(text([])).toMatch(/^No chronograph session gave this load its 2700 fps\. Measure it before/m);
  expect(text([session])).not.toMatch(/chronograph|Measure/);
  expect(text([{ ...session, meanFps: 2767 }])).toMatch(
    /measured 2767 fps where this load says 2700 fps\. Settle which one is right before/,
  );
});
