const COPY = '-copy-';

export const copyId = (id: string, mark: string): string => id + COPY + mark;

export const originalIdOf = (id: string): string => id.split(COPY, 1)[0]!;

const SHORT_MARK = 3;

/** Keeps the files of a record's versions apart; empty for any other record. Nobody should have to read it. */
export const copyMark = (id: string): string =>
  id.slice(originalIdOf(id).length).slice(-SHORT_MARK).toUpperCase();

/** Older releases wrote the mark into the name of a batch that had none. */
export function withoutMark(name: string, id: string): string {
  const end = ` (copy ${copyMark(id)})`;
  return name.endsWith(end) ? name.slice(0, -end.length) : name;
}
