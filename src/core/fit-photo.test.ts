/*
 * Runs fitPhoto on files in memory with a scripted redrawPhoto, then checks the photo's content,
 * the answer whether it was replaced, and that no drawing is left behind.
 */
import { expect, test } from 'vitest';
import { memoryFiles } from '../testing/memory-files';
import { fitPhoto } from './fit-photo';

/**
 * "ten bytes." is exactly this long and still fits; "eleven byte" is one over.
 */
const MOST_BYTES = 10;

// The third column is what successive redraws write. With none left the redraw throws, and an
// empty string is an empty file, which is under the limit but must not replace the photo.
test.each([
  ['that is small enough stays as it was taken', 'ten bytes.', [], 'ten bytes.'],
  ['that is too large becomes smaller', 'eleven byte', ['small'], 'small'],
  ['gives away no more quality than it must', 'eleven byte', ['still too large', 'smaller'], 'smaller'],
  ['that never gets small enough is not lost', 'eleven byte', ['still large', 'still large'], 'eleven byte'],
  ['that this phone can’t read is not lost', 'eleven byte', [], 'eleven byte'],
  ['is not lost on a full phone', 'eleven byte', ['', ''], 'eleven byte'],
])('a photo %s', async (_, taken, drawings, kept) => {
  const files = memoryFiles();
  const uri = `${files.cache}photo`;
  await files.writeText(uri, taken);
  const waiting = [...drawings];
  const isRedrawn = await fitPhoto(
    {
      files,
      async redrawPhoto(_, { quality }) {
        const drawing = waiting.shift();
        if (drawing === undefined) throw new Error('This is no photo.');
        // Named by quality, so tries at different qualities are separate files.
        await files.writeText(`${files.cache}${quality}`, drawing);
        return `${files.cache}${quality}`;
      },
    },
    uri,
    MOST_BYTES,
  );
  expect(await files.readText(uri)).toBe(kept);
  expect(isRedrawn).toBe(kept !== taken);
  // Each scripted drawing must have been asked for: one that is too large or empty leads to
  // another try.
  expect(waiting).toEqual([]);
  expect([...files.contents.keys()]).toEqual([uri]);
});
