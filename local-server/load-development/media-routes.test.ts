/*
 * Sends a file through the media routes and reads it back, at the largest size allowed. The
 * refused uploads come before the good one, so the file that is read at the end can only stem from
 * an upload that passed the checks.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { createDevelopmentId } from '../../src/load-development/model/values/ids';
import { startServerWithOwner } from '../testing';
import { openBarePhone } from './testing';

const LARGEST = 8 * 1024 * 1024;

test('a file comes back byte for byte, and only to its owner', async () => {
  const server = await startServerWithOwner();
  const phone = await openBarePhone(server, server.owner);
  const friend = await openBarePhone(server, await server.addMember('friend@example.com'));
  const profileId = phone.scope.rifleProjectileProfileId;
  const recordId = createDevelopmentId('evidence');
  const path = `/v1/load-development/profiles/${profileId}/media/evidence/${recordId}/content`;
  const upload = (bytes: Buffer, members: object = {}) => {
    const contentHash = createHash('sha256').update(bytes).digest('hex');
    const contentBase64 = bytes.toString('base64');
    const body = { contentHash, mimeType: 'image/jpeg', byteSize: bytes.length, contentBase64, ...members };
    return phone.api(path, { method: 'POST', headers: { 'Idempotency-Key': recordId }, body });
  };

  // The phone can tell a file that was never sent from an unknown workspace by this code, as both
  // have status 404.
  await expect(phone.api(path)).rejects.toMatchObject({ status: 404, code: 'media_unknown' });
  // The fill repeats seven bytes, two of them above 127, which would change if the content were
  // ever handled as UTF-8 text.
  const photo = Buffer.alloc(LARGEST, 'ümlaut');
  await expect(upload(photo, { byteSize: 1 })).rejects.toMatchObject({ status: 422 });
  await expect(upload(photo, { contentHash: 'a'.repeat(64) })).rejects.toMatchObject({ status: 422 });
  // One byte more leaves the Base64 at 11,184,812 characters, so only the decoded length gives it
  // away.
  await expect(upload(Buffer.alloc(LARGEST + 1))).rejects.toMatchObject({ status: 413 });
  await upload(photo);
  // Sending the same file twice must succeed, for a phone repeats an upload whose reply it missed.
  await upload(photo);

  expect(await phone.api(path)).toEqual({
    profileId,
    recordType: 'evidence',
    recordId,
    contentHash: createHash('sha256').update(photo).digest('hex'),
    mimeType: 'image/jpeg',
    byteSize: LARGEST,
    contentBase64: photo.toString('base64'),
  });
  await expect(friend.api(path)).rejects.toMatchObject({ status: 404 });
});
