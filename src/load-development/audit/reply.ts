import { isRecord, type Stored } from '../../shared/stored-values';

// The audit service answers with exactly what was agreed on. Whatever else comes is refused as a whole.

export function objectOf(value: unknown, label: string): Stored {
  if (isRecord(value)) return value;
  throw new Error(`${label} is not an object.`);
}

export function exactly(members: readonly string[], value: unknown, label: string): Stored {
  const record = objectOf(value, label);
  const names = Object.keys(record);
  if (names.length === members.length && members.every((name) => names.includes(name))) return record;
  throw new Error(`${label} returned an unexpected contract shape.`);
}

export function listOrFail(value: unknown, sentence: string): unknown[] {
  if (Array.isArray(value)) return value;
  throw new Error(sentence);
}

/** Digests are written in two ways, which mean the same. */
export const bareHash = (hash: unknown): string =>
  (typeof hash === 'string' ? hash : '').toLowerCase().replace(/^sha256:/, '');

/** All that is kept of one audit run on the server. */
export const auditDetail = (reply: unknown): Stored =>
  exactly(
    ['auditRun', 'manifest', 'output', 'reviewHistory', 'freshnessEvents', 'artifacts'],
    reply,
    'AI audit response',
  );
