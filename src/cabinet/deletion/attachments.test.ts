/*
 * Checks which files may be deleted together with a record, and what the deletion does with that
 * verdict. The first cases put an address into a batch and read the status that planning gives it;
 * others look at how addresses are collected and which roots are refused. The last group skips
 * planning and feeds handmade entries to the deletion with a mocked delete function, so no file is
 * touched.
 */
import { describe, expect, test, vi } from 'vitest';
import { own, workspace } from '../testing/workspace';
import {
  type AttachmentCleanupEntry,
  executePrivateAttachmentCleanup,
  planAppPrivateAttachmentCleanup,
} from './attachments';

/**
 * One root ends in a slash and the other doesn't; files are found inside both.
 */
const ROOTS = ['file:///app/files/', 'file:///app/cache'];
const PHOTO = 'file:///app/files/reload-photos/1.jpg';

/**
 * The status of the one address in the batch. What is passed as elsewhere is spread last, so it
 * can add other parts of the document or replace the list of batches itself.
 */
const statusOf = (uri: string, elsewhere: object = {}) => {
  const document = workspace({ reloadBatches: [{ id: 'reloadBatch', photoUri: uri }], ...elsewhere });
  return planAppPrivateAttachmentCleanup(document, own('reloadBatch'), ROOTS)[0]?.status;
};

// An address is judged after decoding, so %2e%2e is refused like a plain double dot, while %20 in
// a file name is fine. A root matches by whole folders: files-of-others begins with the same
// letters as files and is still outside.
test.each([
  [PHOTO, 'eligible_after_filesystem_revalidation'],
  ['FILE:///app//cache/photo%201.jpg', 'eligible_after_filesystem_revalidation'],
  ['content://media/1', 'blocked_invalid_uri'],
  ['/app/files/1.jpg', 'blocked_invalid_uri'],
  ['file://host/app/files/1.jpg', 'blocked_invalid_uri'],
  ['file:///app/files/../databases/1', 'blocked_invalid_uri'],
  ['file:///app/files/%2e%2e/databases/1', 'blocked_invalid_uri'],
  ['file:///app/files\\..\\1.jpg', 'blocked_invalid_uri'],
  ['file:///app/files/1.jpg?size=1', 'blocked_invalid_uri'],
  ['file:///app/files/1.jpg#top', 'blocked_invalid_uri'],
  ['file:///app/files/%E0%A4%A', 'blocked_invalid_uri'],
  ['file:///app/files/a%00.jpg', 'blocked_invalid_uri'],
  ['file:///sdcard/1.jpg', 'blocked_outside_private_roots'],
  ['file:///app/files-of-others/1.jpg', 'blocked_outside_private_roots'],
  // A folder is no attachment, the root least of all.
  ['file:///app/files/', 'blocked_outside_private_roots'],
  ['file:///app/files/reload-photos/', 'blocked_outside_private_roots'],
  // What the app itself keeps there.
  ['file:///app/files/SQLite/quenlark.db', 'blocked_outside_private_roots'],
  ['file:///app/files/load-development-target-photos/1.jpg', 'blocked_outside_private_roots'],
  ['file:///app/files/quenlark-load-development-sources/1', 'blocked_outside_private_roots'],
  ['file:///app/files/quenlark-connected-media/anna/1.jpg', 'blocked_outside_private_roots'],
  ['file:///app/files/tallowvane-load-targets-4up-1.pdf', 'blocked_outside_private_roots'],
])('the file %j of a record: %s', (uri, status) => {
  expect(statusOf(uri)).toBe(status);
});

// Use is recognized more loosely than deletion is allowed. A bare path, a query or a double dot
// would be refused as an address to delete, yet each still keeps the file that it points to.
describe('a file in use stays, however its address is written', () => {
  test.each([
    [PHOTO],
    ['file:///app/files//reload-photos/1.jpg'],
    ['FILE:///app/files/reload%2Dphotos/1.jpg'],
    ['file://localhost/app/files/reload-photos/1.jpg'],
    ['file:///app/files/other/../reload-photos/./1.jpg?reloaded=2'],
    [' /app/files/reload-photos/1.jpg '],
  ])('%j', (uri) => {
    const isKept = (elsewhere: object) => statusOf(PHOTO, elsewhere) === 'blocked_still_referenced';
    expect(isKept({ proposals: [{ id: 'p', imageUri: uri }] })).toBe(true);
    expect(isKept({ targetPhotoWorkspace: { photos: [{ original: { originalUri: uri } }] } })).toBe(true);
    // Both records are in one list. The batch's own address doesn't count as a use, so it is the
    // other record that keeps the file.
    const both = [
      { id: 'reloadBatch', photoUri: PHOTO },
      { id: 'other', references: [{ uri }] },
    ];
    expect(isKept({ reloadBatches: both })).toBe(true);
  });
});

test('finds the files of a record at any depth, each once', () => {
  // Of the texts here two files remain: the photo is trimmed and counted once, the blank address
  // is dropped, and neither a text directly in a list nor one under an unknown key is taken.
  const batch = {
    id: 'reloadBatch',
    photoUri: ` ${PHOTO} `,
    references: [{ uri: 'file:///app/files/a.jpg' }, { uri: PHOTO }, { uri: ' ' }],
    imageUri: ['file:///app/files/in-a-list.jpg'],
    link: 'file:///app/files/not-an-attachment.jpg',
  };
  const entries = planAppPrivateAttachmentCleanup(
    workspace({ reloadBatches: [batch] }),
    own('reloadBatch'),
    ROOTS,
  );
  // Sorted by address, and with the root written as the caller gave it, including its slash.
  expect(entries.map(({ uri, privateRoot }) => [uri, privateRoot])).toEqual([
    ['file:///app/files/a.jpg', 'file:///app/files/'],
    [PHOTO, 'file:///app/files/'],
  ]);
});

test.each([['file:///'], ['file:////'], ['content://app'], ['file:///app/../']])(
  'refuses to delete anything inside %j',
  (root) => {
    // The roots are checked before the record is read, so a bad root fails the call whatever the
    // record holds.
    expect(() => planAppPrivateAttachmentCleanup(workspace(), own('rifle'), [root])).toThrow(
      'An app-private cleanup root is invalid or dangerously broad.',
    );
  },
);

describe('deleting the files', () => {
  // Short names such as a and b will do as addresses, because the deletion passes them on without
  // parsing them.
  const entry = (uri: string, status: AttachmentCleanupEntry['status']): AttachmentCleanupEntry => ({
    uri,
    status,
    privateRoot: 'file:///app/files/',
    reason: '',
    requiresFilesystemRevalidation: true,
  });
  const eligible = (uri: string) => entry(uri, 'eligible_after_filesystem_revalidation');

  test('takes only what may go, and counts what became of each', async () => {
    const deleteFile = vi.fn(async (uri: string) => ({
      status: uri === 'b' ? ('missing' as const) : ('deleted' as const),
    }));
    const entries = [eligible('a'), entry('x', 'blocked_still_referenced'), eligible('b')];
    expect(await executePrivateAttachmentCleanup(entries, deleteFile)).toEqual({
      deleted: 1,
      alreadyMissing: 1,
      blockedUntouched: 1,
    });
    // The blocked x was not handed over at all, and each call names the root that the file must
    // lie in.
    expect(deleteFile.mock.calls).toEqual([
      ['a', 'file:///app/files/'],
      ['b', 'file:///app/files/'],
    ]);
  });

  test('stops at the first refusal', async () => {
    const deleteFile = vi.fn(async () => {
      throw new Error('Refused.');
    });
    await expect(executePrivateAttachmentCleanup([eligible('a'), eligible('b')], deleteFile)).rejects.toThrow(
      'Refused.',
    );
    // The second file is not tried after the first one failed.
    expect(deleteFile).toHaveBeenCalledTimes(1);
  });
});
