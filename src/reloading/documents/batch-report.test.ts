import { expect, test } from 'vitest';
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
