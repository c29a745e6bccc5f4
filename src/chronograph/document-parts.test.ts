import { expect, test } from 'vitest';
import type { ChronographSession } from '../records/chronograph-session';
import { chronographSessions } from './document-parts';
import { importTab } from './testing/import-tab';

test('a session trashed on one phone and applied on another is trashed, with the apply in its log', async () => {
  const tab = importTab();
  await tab.choose('labradar-report.csv');
  await tab.importChronograph('labradar');
  tab.saveChronographImport('record_only');
  const saved = tab.sessions()[0]!;
  tab.confirmApplySavedChronographCalibration(saved.id, 'mean_v0');
  tab.press('APPLY');
  const applied = tab.sessions()[0]!;
  const trashed: ChronographSession = { ...saved, trashedAt: saved.updatedAt };
  for (const [local, remote] of [
    [[applied], [trashed]],
    [[trashed], [applied]],
  ] as const) {
    const sides = { local: [...local], remote: [...remote], newer: [...local], ground: null };
    const [joined] = chronographSessions.join(sides);
    expect(joined).toMatchObject({
      lifecycle: { state: 'trashed' },
      calibrationEvents: [{ type: 'applied' }],
    });
  }
});
