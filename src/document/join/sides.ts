export type Side = 'local' | 'remote';

/**
 * Who has changed something since both sides had it alike, told by the marks of the two copies; null when the marks
 * are the same.
 */
export type ChangedBy = (localMark: string, remoteMark: string) => Side | 'both' | null;

/** One part of the document as both sides have it. */
export interface Sides<Part> {
  local: Part;
  remote: Part;
  changedBy: ChangedBy;
  /** The phone has held none of the account's record before. */
  isNewPhone?: boolean;
}
