import { expect, test } from 'vitest';
import type { ReloadCellPatch } from '../batch/cell';
import { updateReloadRecordCell } from '../batch/update-cells';
import { newBatch } from '../testing/batches';
import { createReloadBatchReportHtml } from './batch-report';

test('a place that couldn’t be read says so in the report', () => {
  const smudge = { confidence: 0, warnings: ['Nothing could be read here.'] };
  const place = { pageIndex: 1, rowIndex: 3, fieldKey: 'coal' };
  const html = createReloadBatchReportHtml(updateReloadRecordCell(newBatch(), place, smudge));
  expect(html).toMatch(/>-<\/span><sup>\* 0%<\/sup><small>Warning: Nothing could be read here\.</);
  expect(html.match(/<sup>/g)).toHaveLength(1);
});

test.each<[ReloadCellPatch, string]>([
  [{ raw: '41.5', review: 'corrected' }, 'Corrected. Misread as: 41.5'],
  [{ raw: '38.0', review: 'corrected' }, 'OCR: 38.0'],
  [{ raw: '38,0 gr', review: 'approved' }, 'OCR: 38,0 gr'],
])('beneath a value of 38 stands what became of the reading %j', (reading, told) => {
  const place = { pageIndex: 1, rowIndex: 3, fieldKey: 'coal' };
  const batch = updateReloadRecordCell(newBatch(), place, { ...reading, proposed: 38 });
  expect(createReloadBatchReportHtml(batch)).toContain(`>38</span><sup></sup><small>${told}</small>`);
});
