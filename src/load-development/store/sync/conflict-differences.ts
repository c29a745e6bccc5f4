import { isSameContent } from '../../../shared/same-content';
import { isRecord } from '../../../shared/stored-values';

/** One place where two versions of a record say different things. `conflict-words.ts` tells it to the owner. */
export interface ConflictDifference {
  /** "results.notes", or "record" for the whole. */
  path: string;
  local: string;
  remote: string;
}

const DEEPEST = 4;
const LONGEST_TEXT = 80;

/** What the owner compares before choosing one of the versions. Lists are never opened. */
export function describeLoadDevelopmentConflictDifferences(
  local: unknown,
  remote: unknown,
  limit = 12,
): readonly ConflictDifference[] {
  const differences: ConflictDifference[] = [];
  const compare = (path: readonly string[], ours: unknown, theirs: unknown): void => {
    if (differences.length >= Math.max(1, limit) || isSameContent(ours, theirs)) return;
    if (path.length === DEEPEST || !isRecord(ours) || !isRecord(theirs)) {
      const difference = { path: path.join('.') || 'record', local: summary(ours), remote: summary(theirs) };
      differences.push(Object.freeze(difference));
      return;
    }
    const names = new Set([...Object.keys(ours), ...Object.keys(theirs)]);
    for (const name of [...names].sort()) compare([...path, name], ours[name], theirs[name]);
  };
  compare([], local, remote);
  return Object.freeze(differences);
}

function summary(value: unknown): string {
  if (value === undefined) return 'Not present';
  if (value === null) return 'None';
  if (Array.isArray(value)) return `${value.length} ${value.length === 1 ? 'item' : 'items'}`;
  if (typeof value === 'object') return 'Changed details';
  const text = String(value);
  return text.length > LONGEST_TEXT ? `${text.slice(0, LONGEST_TEXT - 3)}…` : text;
}
