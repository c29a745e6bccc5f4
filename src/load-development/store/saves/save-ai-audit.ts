import { hasReport } from '../../kinds/outcome-kinds';
import type { DevelopmentAiAudit } from '../../model/records/outcome-types';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { queueCommand } from '../queue/outbox';
import { outstandingIds, withdrawUnsent } from '../queue/outbox-states';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';
import { replaceRecord, storedRecord } from '../tables/record-rows';
import { assertPlace, saveAsDescribed } from './write-rules';

/**
 * The report takes the place of an audit that has none. The server gives every phone the same one, so what it sends of a report
 * that is here changes nothing: only the audit's state may have been another one when each phone asked.
 */
export async function saveAiAuditIn(
  transaction: StoreHandle,
  audit: DevelopmentAiAudit,
  options?: WriteOptions,
): Promise<boolean> {
  const stored = await storedRecord(transaction, 'audits', audit.id);
  const isHeld = stored?.record.accountId === transaction.accountId;
  const isMissingReport = isHeld && !hasReport(stored.record) && hasReport(audit);
  if (!isMissingReport) {
    return isHeld && isPulled(options) ? false : saveAsDescribed(transaction, 'audits', audit, options);
  }
  await assertPlace(transaction, 'audits', audit);
  const payload = canonicalDevelopmentJson(audit);
  await replaceRecord(transaction, 'audits', audit, payload);
  await withdrawUnsent(transaction, await outstandingIds(transaction, 'ai_audit', audit.id));
  await queueCommand(transaction, 'audits', audit, payload, { ...options, isNew: true });
  return true;
}
