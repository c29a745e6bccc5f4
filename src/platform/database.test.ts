/*
 * Runs one set of checks against two ways of opening a SQLite database, on disk in a temporary
 * folder and on in-memory files through the browser's module, so that both behave alike. The tests
 * in the shared block each open a numbered file of their own through two connections, and often
 * judge what one did by what the other sees. The last test copies a database in the middle of a
 * write, has the change undone and expects the old rows back.
 */
import { cpSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, test } from 'vitest';
import { MemoryFile } from './browser-database/memory-file';
import { createSqlite, loadSqlite } from './browser-database/sqlite';
import { nodeDatabases, openAlone, undoHalfWritten } from './database.node';
import { createConnection, type DatabaseConnection, type Statements } from './database-connection';

const folder = mkdtempSync(join(tmpdir(), 'databases-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Files are kept by name, so a second connection to the same name gets the same `MemoryFile` and
 * sees what the first one wrote.
 */
async function browserForm() {
  const files = new Map<string, MemoryFile>();
  const openNative = createSqlite(await loadSqlite(), {
    canStore: true,
    named(name) {
      const file = files.get(name) ?? new MemoryFile(new Uint8Array(), () => {});
      files.set(name, file);
      return file;
    },
  });
  return (name: string) => createConnection(name, () => openNative(name));
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

const forms: [string, (fileName: string) => DatabaseConnection][] = [
  ['Node', nodeDatabases(folder).open],
  ['the browser', await browserForm()],
];

describe.each(forms)('the database in %s', (_form, open) => {
  // Counts up with each call, so no test meets the table or the rows of an earlier one.
  let lastFile = 0;

  function openNotes() {
    lastFile += 1;
    const fileName = `${lastFile}.db`;
    const notes = open(fileName);
    notes.exec("CREATE TABLE notes (id INTEGER PRIMARY KEY, text); INSERT INTO notes VALUES (1, 'first')");
    // Opened only after the script has run, so both connections find the table with its one note.
    return { notes, other: open(fileName) };
  }

  const textIn = (connection: DatabaseConnection) =>
    connection.first('SELECT text FROM notes WHERE id = 1')?.text;
  const setText = 'UPDATE notes SET text = ? WHERE id = 1';

  // The time needs more than 32 bits, the emoji is two UTF-16 units, and 100,000 euro signs take
  // 300,000 bytes in UTF-8, far more than one database page. The bytes include a zero, which must
  // not end the value early.
  test.each([
    ['nothing', null],
    ['a fraction', -1.5],
    ['a time', 1_700_000_000_000],
    ['an empty text', ''],
    ['a text', "it's 5 µm – 🎯"],
    ['a long text', '€'.repeat(100_000)],
    ['bytes', new Uint8Array([0, 255])],
  ])('keeps %s as it is', (_what, value) => {
    const { notes } = openNotes();
    expect(notes.run(setText, [value])).toEqual({ changes: 1 });
    expect(textIn(notes)).toEqual(value);
    expect(notes.all('SELECT text FROM notes')).toEqual([{ text: value }]);
    expect(notes.first('SELECT text FROM notes WHERE id = 2')).toBeNull();
  });

  test('ends one connection without disturbing another', async () => {
    const { notes, other } = openNotes();
    other.run(setText, ['second']);
    other.close();
    expect(textIn(notes)).toBe('second');
    expect(() => textIn(other)).toThrow();
    // The failure has to arrive as a rejected promise: an error thrown by the call itself would
    // end the test before `expect` got anything.
    await expect(other.later.first('SELECT 1')).rejects.toThrow();
  });

  test('refuses what breaks a constraint, foreign keys included, and names the result', async () => {
    const { notes } = openNotes();
    notes.exec('CREATE TABLE tags (note INTEGER REFERENCES notes (id))');
    const refused = expect.objectContaining({ code: 'SQLITE_CONSTRAINT' });
    // No note has the id 7. SQLite can be set to ignore foreign keys, so this also shows that the
    // check is switched on, for the immediate form and the later one alike.
    expect(() => notes.run('INSERT INTO tags VALUES (7)')).toThrow(refused);
    await expect(notes.later.run('INSERT INTO tags VALUES (7)')).rejects.toThrow(refused);
  });

  test('undoes an explicit transaction', () => {
    const { notes } = openNotes();
    notes.exec('BEGIN IMMEDIATE;');
    notes.run(setText, ['never']);
    notes.exec('ROLLBACK;');
    expect(textIn(notes)).toBe('first');
  });

  test('keeps everybody else out of an exclusive transaction', async () => {
    const { notes, other } = openNotes();
    const order: string[] = [];
    // Not awaited yet, so that the read below is asked for while the transaction is still under
    // way.
    const transaction = notes.later.exclusive(async ({ run }) => {
      await run(setText, ['half done']);
      // Even the connection that started the transaction stands outside it: its immediate calls
      // read the last committed text and may not write.
      for (const connection of [notes, other]) {
        expect(textIn(connection)).toBe('first');
        expect(() => connection.run(setText, ['lost'])).toThrow(
          expect.objectContaining({ code: 'SQLITE_BUSY' }),
        );
      }
      // Gives the waiting read time to slip in if nothing held it back. It would then return
      // 'first' and come before 'transaction' in the order.
      await wait(5);
      await run(setText, ['done']);
      order.push('transaction');
      return 'its result';
    });
    const read = other.later.first('SELECT text FROM notes').then((row) => {
      order.push('read');
      return row;
    });
    expect(await transaction).toBe('its result');
    expect(await read).toEqual({ text: 'done' });
    expect(order).toEqual(['transaction', 'read']);
  });

  test('undoes a failed transaction whole, and passes its error on', async () => {
    const { notes } = openNotes();
    const failure = new Error('no');
    let late: Promise<unknown> | undefined;
    const transaction = notes.later.exclusive(async ({ run }) => {
      await run(setText, ['half done']);
      // Left unawaited on purpose: the statement may still be pending when the callback throws,
      // and must be undone with the rest.
      void run('INSERT INTO notes VALUES (2, 3)');
      // Comes about 5 ms after the failure, when the transaction is over. It has to be refused, or
      // the note would be written outside of any transaction.
      late = wait(5).then(() => run('INSERT INTO notes VALUES (3, 4)'));
      throw failure;
    });
    await expect(transaction).rejects.toBe(failure);
    await expect(late).rejects.toThrow('ended');
    expect(notes.all('SELECT text FROM notes')).toEqual([{ text: 'first' }]);
    // A further transaction can only succeed if the failed one has let go of the database.
    await notes.later.exclusive(({ run }) => run(setText, ['next']));
    expect(textIn(notes)).toBe('next');
  });

  test('finishes a transaction whose connection is closed meanwhile', async () => {
    const { notes, other } = openNotes();
    const transaction = notes.later.exclusive(async ({ run }) => {
      // Closed before the first write, so the result has to be read through the other connection.
      notes.close();
      await run(setText, ['finished']);
    });
    await transaction;
    expect(textIn(other)).toBe('finished');
  });
});

/** A file as a process leaves it that is killed while it changes every note. */
function killedWhileWriting(fileName: string, open: (path: string) => Statements): string {
  const notes = open(join(folder, fileName));
  // With room for only five pages in memory, SQLite must write changed pages out before the
  // commit. The 100 notes of 1,000 characters each are far more than that.
  notes.exec('PRAGMA cache_size = 5; CREATE TABLE notes (text); BEGIN');
  for (let i = 0; i < 100; i += 1) notes.run('INSERT INTO notes VALUES (?)', ['whole'.repeat(200)]);
  // The second transaction is neither committed nor rolled back, and the connection stays open, so
  // the copy below catches the files in mid-change.
  notes.exec("COMMIT; BEGIN; UPDATE notes SET text = replace(text, 'whole', 'half')");
  const left = mkdtempSync(join(folder, 'left-'));
  for (const name of readdirSync(folder)) {
    // Takes along whatever lies beside the database under a name that starts the same, such as a
    // journal, because undoing the change depends on it.
    if (name.startsWith(fileName)) cpSync(join(folder, name), join(left, name), { recursive: true });
  }
  return join(left, fileName);
}

test.each([
  ['alone.db', openAlone],
  ['shared.db', nodeDatabases(folder).open],
])('a killed process leaves no half-written change in %s', async (fileName, open) => {
  const left = killedWhileWriting(fileName, open);
  await undoHalfWritten(left);
  const notes = openAlone(left);
  // One distinct text means that not a single one of the 100 notes kept the shorter 'half' form.
  expect(notes.all('SELECT DISTINCT text FROM notes')).toEqual([{ text: 'whole'.repeat(200) }]);
  notes.exec('DELETE FROM notes');
});
