/** What SQLite says, and the name of its result: the phone and Node hand over only the text. */
const RESULTS: [text: string, code: string][] = [
  ['database is locked', 'SQLITE_BUSY'],
  ['database table is locked', 'SQLITE_LOCKED'],
  ['database schema is locked', 'SQLITE_LOCKED'],
  ['constraint failed', 'SQLITE_CONSTRAINT'],
  ['unable to open database file', 'SQLITE_CANTOPEN'],
  ['Could not open', 'SQLITE_CANTOPEN'],
  ['file is not a database', 'SQLITE_NOTADB'],
  ['disk I/O error', 'SQLITE_IOERR'],
  ['disk image is malformed', 'SQLITE_CORRUPT'],
  ['database or disk is full', 'SQLITE_FULL'],
  ['attempt to write a readonly database', 'SQLITE_READONLY'],
  ['API misuse', 'SQLITE_MISUSE'],
];

/** The very same error, its `code` the name of SQLite's result when the message tells it. */
export function withSqliteCode(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  const result = RESULTS.find(([text]) => error.message.includes(text));
  return result ? Object.assign(error, { code: result[1] }) : error;
}
