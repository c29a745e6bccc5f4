import type { DatabaseConnection, Databases } from '../../platform/database';

// Load development keeps the records' file locked while it writes, which takes a phone seconds after a synchronisation. What
// has to be put down at any moment, such as a shot that was called out or a form's save, therefore has a file of its own.

const NOTES_DATABASE_NAME = 'quenlark-notes.db';

/** What the keys of all notes begin with: older releases kept them among the records, where other keys belong to those. */
const NOTE_PREFIXES = [
  'quenlark.early-entries.',
  'quenlark.unsaved-forms.',
  'quenlark.range-captures.',
  'quenlark.server-record.',
  'quenlark.former-documents.',
  'quenlark.right-time.',
];

const CREATE_TABLE =
  'CREATE TABLE IF NOT EXISTS notes (key TEXT PRIMARY KEY NOT NULL, value TEXT NOT NULL, updated_at TEXT NOT NULL);';
const READ = 'SELECT value FROM notes WHERE key = ?';
const WRITE = 'INSERT OR REPLACE INTO notes (key, value, updated_at) VALUES (?, ?, ?)';
const FORGET = 'DELETE FROM notes WHERE key = ?';

export function createNotes(databases: Databases, now: () => string) {
  let connection: DatabaseConnection | null = null;

  function database(): DatabaseConnection {
    if (connection) return connection;
    const opened = databases.open(NOTES_DATABASE_NAME);
    opened.exec(CREATE_TABLE);
    connection = opened;
    return opened;
  }

  return {
    read(key: string): string | null {
      const value = database().first(READ, [key])?.value;
      return typeof value === 'string' ? value : null;
    },
    write(key: string, value: string): void {
      if (!NOTE_PREFIXES.some((prefix) => key.startsWith(prefix))) {
        throw new Error(`"${key}" is no key of a note.`);
      }
      database().run(WRITE, [key, value, now()]);
    },
    forget: (key: string) => void database().run(FORGET, [key]),
  };
}
