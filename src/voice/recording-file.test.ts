/*
 * Checks the file name and media type derived from a recording's address, and the byte count
 * derived from its Base64 text.
 */
import { expect, test } from 'vitest';
import { base64ByteLength, recordingUploadMetadata } from './recording-file';

test.each([
  ['file:///cache/my%20command.M4A?v=1#t=2', 'my command.M4A', 'audio/mp4'],
  ['file:///cache/voice-command.webm', 'voice-command.webm', 'audio/webm'],
  ['file:///cache/recording', 'recording', 'audio/mp4'],
  ['file:///cache/recording.flac', 'recording.flac', 'application/octet-stream'],
  ['file:///cache/', 'range-command.m4a', 'audio/mp4'],
])('%s is sent as %s, %s', (uri, fileName, mimeType) => {
  expect(recordingUploadMetadata(uri)).toEqual({ fileName, mimeType });
});

// Four characters carry three bytes, less the padding: 'QUI=' gives 3 - 1 = 2.
test.each([
  ['QUJD', 3],
  ['QUI=', 2],
  ['QQ==', 1],
  [' \n', 0],
])('%j stands for %d bytes', (base64, bytes) => {
  expect(base64ByteLength(base64)).toBe(bytes);
});
