const COPY = '-copy-';

export const copyId = (id: string, mark: string): string => id + COPY + mark;

export const originalIdOf = (id: string): string => id.split(COPY, 1)[0]!;

const SHORT_MARK = 3;

/** What tells a copy from its original and from other copies, wherever it is named; empty for any other record. */
export function copyMark(id: string): string {
  const mark = id.slice(originalIdOf(id).length);
  return mark && `(copy ${mark.slice(-SHORT_MARK).toUpperCase()})`;
}
