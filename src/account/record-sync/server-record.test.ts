import { expect, test, vi } from 'vitest';
import { ledgerOfYears } from '../../calibration/testing/ledger-of-years';
import { createDefaultData } from '../../document/defaults';
import { normalizePersonalItemData } from '../../document/normalize';
import { systemTimers } from '../../shared/timers';
import { openServerRecord } from './server-record';

test('a record that the phone has yet to prove is sent only if its history is whole', async () => {
  const { ledger } = ledgerOfYears(10);
  const stored = JSON.stringify({ ...createDefaultData(), calibration: ledger });
  const request = vi.fn();
  const server = openServerRecord({
    request,
    textBody: async (parts) => parts.join(''),
    token: 'token',
    held: createDefaultData,
    context: () => ({ accountId: 'owner', accountAliases: [] }),
    requireCurrent() {},
    timers: systemTimers,
    monotonicMs: () => performance.now(),
  });
  const base = { revision: 1, updatedAt: '', state: createDefaultData() };
  const write = (text: string) =>
    server.write(base, normalizePersonalItemData(JSON.parse(text), { provenLater: true }));
  const damaged = stored.replace('"elevationMoa":4', '"elevationMoa":5');
  await expect(write(damaged)).rejects.toThrow('snapshot fingerprint failed.');
  expect(request).not.toHaveBeenCalled();
  await write(stored).catch(() => {});
  expect(request).toHaveBeenCalledOnce();
});
