import { checksum } from '../../shared/checksum';

const LONGEST_ID = 160;
const LAST_REVISION = 9999;

/** What the code on a worksheet says: a reader finds the template by making the payload of each one it knows. */
export function compactTemplatePayload(templateId: unknown, revision: number): string {
  const id = String(templateId ?? '').trim();
  if (!id || id.length > LONGEST_ID) {
    throw new Error('Worksheet template ID must be a non-empty opaque identifier up to 160 characters.');
  }
  if (!Number.isInteger(revision) || revision < 1 || revision > LAST_REVISION) {
    throw new Error('Worksheet template revision must be an integer from 1 to 9999.');
  }
  return `QNR1|${checksum(`QNR1|${id}|${revision}`)}|${revision.toString(36).toUpperCase()}`;
}
