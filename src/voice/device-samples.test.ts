/*
 * Stores BLE captures into a full document and checks what is kept and what is sent.
 */
import { expect, test } from 'vitest';
import { captureBleSample } from './device-samples';
import { atTheRange, settled } from './testing/voice-range';

test('the latest 500 samples are kept, and sent while the server can be reached, whatever it answers', async () => {
  const older = Array.from({ length: 500 }, (_, id) => ({
    id: `ble-${id}`,
    capturedAt: '2026-01-01T00:00:00.000Z',
  }));
  const { core, answers, asked, latest } = atTheRange({ document: { deviceCaptures: older } });
  // Each call makes the same sample, so the two captures differ only in whether the server has
  // been heard and how it answers.
  const capture = () =>
    captureBleSample(core, { id: 'meter-1', name: null }, 'service', 'characteristic', 'AQID');
  capture();
  expect(asked).toEqual([]);
  core.session.happened({ type: 'serverHeard' });
  answers['/beta/devices/capture'] = { status: 500 };
  capture();
  await settled();
  // One request for two captures: the one made before the server was heard is not sent later.
  expect(asked).toMatchObject([
    { body: { deviceId: 'meter-1', status: 'capturing', sample: { valueBase64: 'AQID' } } },
  ]);
  // 500 old and two new samples make 502, so the two oldest have gone.
  expect(latest().deviceCaptures).toHaveLength(500);
  expect(latest().deviceCaptures.slice(-2)).toMatchObject([{ deviceId: 'meter-1' }, { deviceId: 'meter-1' }]);
  expect(latest().pendingSync).toBe(true);
});
