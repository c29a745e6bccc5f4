import { expect, test } from 'vitest';
import { judgeField } from '../ui/form/fields';
import { readWritten, writtenLines } from './written-velocities';

test.each([
  ['771,2 774,8 769', [2530.184, 2541.995, 2522.966]],
  ['771.2 2774 769', undefined],
  ['2705 2711 1270 2702', undefined],
])(
  'whoever writes “%s” on a phone set to fps is offered metres per second where all of it makes sense so',
  (velocities, fps) => {
    const texts = { velocities, firedOn: '2026-06-12' };
    const [line] = writtenLines('fps');
    const enters = judgeField(line, velocities, texts, false)?.answer?.enters;
    expect(enters && readWritten({ ...texts, velocities: enters }, 'fps').velocities).toEqual(fps);
  },
);
