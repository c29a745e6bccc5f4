/*
 * Takes a workspace archive out to a file and back in, on the simulated phone of the testing
 * folder. The picker and the archive functions use the same `files`, so a test stages a pick by
 * putting something at `uri`. The first test covers the round trip; the second covers a phone that
 * can't share and a picked file over the limit.
 */
import { expect, test } from 'vitest';
import { printingPhone } from '../../paper/testing/printing-phone';
import { ACCOUNT } from '../store/testing/account';
import { wholeWorkspace } from '../store/testing/whole-workspace';
import { createDevelopmentPortableArchive } from './json-archive';
import { createJsonArchiveFiles } from './json-archive-files';

const snapshot = wholeWorkspace();
const archive = createDevelopmentPortableArchive({
  snapshot,
  accountId: ACCOUNT,
  rifleProjectileProfileId: snapshot.profiles[0]!.id,
});

/** The owner picks whatever lies in the picker's cache, if anything does. */
function phoneWithPicker() {
  const device = printingPhone();
  const { files } = device;
  const uri = `${files.cache}picked.json`;
  const pick = async () => {
    const { exists, size } = await files.info(uri);
    return exists ? [{ uri, name: 'picked.json', mediaType: null, size }] : null;
  };
  return { ...device, uri, archives: createJsonArchiveFiles({ ...device, documentPicker: { pick } }) };
}

test('an archive that was shared comes back when it is picked, and an earlier one stays as it was', async () => {
  const { archives, files, sent, uri } = phoneWithPicker();
  const saved = await archives.saveDevelopmentPortableArchive(archive, '!');
  const shared = await archives.shareDevelopmentPortableArchive(archive, '!');
  // Nothing of `!` can serve as a file name, so both fall back to `load-development`. With equal
  // names, the folder made for each save is what keeps the two URIs apart.
  expect([saved.fileName, shared.fileName]).toEqual(Array(2).fill('load-development.quenload.json'));
  expect(sent).toEqual([shared.uri]);
  expect(shared.uri).not.toBe(saved.uri);

  // Nothing lies at `uri` yet, so the picker gives null, and that comes back as null and not as an
  // error.
  expect(await archives.pickDevelopmentPortableArchive(ACCOUNT)).toBeNull();
  await files.copy(shared.uri, uri);
  expect(await archives.pickDevelopmentPortableArchive(ACCOUNT)).toEqual(archive);
  expect(files.contents.has(uri)).toBe(false);
});

test('a phone that can’t share keeps the file, and a file that is too large isn’t read', async () => {
  const { archives, files, phone, uri } = phoneWithPicker();
  phone.canShare = false;
  await expect(archives.shareDevelopmentPortableArchive(archive)).rejects.toThrow('Sharing is not available');
  const [kept] = files.contents.keys();
  expect(kept).toMatch(/\/tallowvane-load-development-.+\.quenload\.json$/);

  // This is one byte over the limit of 25,000,000. Since `readText` now fails with another
  // message, getting the size refusal shows that the length is checked before the content is read.
  files.contents.set(uri, new Uint8Array(25_000_001));
  files.readText = () => Promise.reject(new Error('It was read.'));
  await expect(archives.pickDevelopmentPortableArchive(ACCOUNT)).rejects.toThrow('25 MB controlled intake');
});
