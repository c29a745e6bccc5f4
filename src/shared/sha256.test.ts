import { createHash } from 'node:crypto';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { Sha256Digest, sha256Base64, sha256Bytes, sha256Text, utf8Bytes } from './sha256';

const expected = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

test('digests bytes of any length, whole or in pieces', () => {
  const pieces = fc.array(fc.uint8Array({ maxLength: 150 }), { maxLength: 4 });
  fc.assert(
    fc.property(pieces, (parts) => {
      const whole = Buffer.concat(parts);
      const digest = new Sha256Digest();
      for (const part of parts) digest.update(part);
      expect(digest.hex()).toBe(expected(whole));
      expect(sha256Bytes(whole)).toBe(expected(whole));
    }),
  );
});

test.each([55, 56, 63, 64])('pads a message of %d bytes', (length) => {
  const bytes = new Uint8Array(length).fill(7);
  expect(sha256Bytes(bytes)).toBe(expected(bytes));
});

test('encodes texts as UTF-8, keeping unpaired surrogates', () => {
  fc.assert(
    fc.property(fc.string({ unit: 'binary' }), (text) => {
      expect(utf8Bytes(text)).toEqual(new Uint8Array(Buffer.from(text)));
    }),
  );
  expect([...utf8Bytes('\udc00\ud83d')]).toEqual([0xed, 0xb0, 0x80, 0xed, 0xa0, 0xbd]);
  expect(sha256Text('abc')).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad');
});

test('digests the bytes behind Base64, also in a data URL broken into lines', () => {
  fc.assert(
    fc.property(fc.uint8Array({ minLength: 1, maxLength: 500 }), (bytes) => {
      const base64 = Buffer.from(bytes).toString('base64');
      expect(sha256Base64(base64)).toBe(expected(bytes));
      const lines = base64.replace(/.{76}/g, '$&\r\n');
      expect(sha256Base64(`data:image/jpeg;base64,${lines}\u00a0`)).toBe(expected(bytes));
    }),
  );
  expect(sha256Base64('QR==')).toBe(sha256Base64('QQ=='));
});

const NOT_PADDED = 'Photo data is not valid padded base64.';
const WRONG_CHARACTER = 'Photo data is not valid base64.';
const WRONG_PADDING = 'Photo data has invalid base64 padding.';

test.each([
  [undefined, NOT_PADDED],
  [' \n', NOT_PADDED],
  ['QUJ', NOT_PADDED],
  ['QU-_', WRONG_CHARACTER],
  ['QUJ\u0141', WRONG_CHARACTER],
  ['=QQ=', WRONG_CHARACTER],
  ['Q*==', WRONG_CHARACTER],
  ['QU*=', WRONG_CHARACTER],
  ['QQ==QUJD', WRONG_PADDING],
  ['QU*=QUJD', WRONG_PADDING],
  ['QQ=A', WRONG_PADDING],
  [' data:xy,QUJD', WRONG_CHARACTER],
])('refuses %j: %s', (text, message) => {
  expect(() => sha256Base64(text)).toThrow(message);
});
