/*
 * Runs the browser's printing against files in memory and replies made by hand, so that neither a
 * server nor a print dialog is needed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { memoryFiles } from '../testing/memory-files';
import * as fileModule from './files';
import { printing } from './printing.web';

// The store is made once for each test and every read of files gives the same one, so a test can
// read back what printing wrote.
beforeEach(() => void vi.spyOn(fileModule, 'files', 'get').mockReturnValue(memoryFiles()));
afterEach(() => void vi.restoreAllMocks());

const pages = { html: 'Target', widthPt: 612, heightPt: 792 };

test('the server’s printer makes the file that the app keeps', async () => {
  // The header is text; the page count has to come out as a number.
  const askServer = vi.fn(async () => new Response('%PDF', { headers: { 'Page-Count': '3' } }));
  const { uri, pageCount } = await printing.toPdf(pages, askServer);
  expect(askServer).toHaveBeenCalledWith(
    '/local/print',
    expect.objectContaining({ body: JSON.stringify(pages) }),
  );
  expect(pageCount).toBe(3);
  expect(await fileModule.files.readText(uri)).toBe('%PDF');
});

test('without a connection it says what is missing', async () => {
  const askServer = () => Promise.reject(new TypeError('Failed to fetch'));
  await expect(printing.toPdf(pages, askServer)).rejects.toThrow('the server makes PDF files');
});

// The 404 has a detail too, but the fixed sentence wins over it. The 502 body arrives as a quoted
// JSON string without a detail, so the general sentence is used.
test.each([
  [401, { detail: 'Sign in first.' }, 'Sign in first.'],
  [404, { detail: 'Not found.' }, 'This server makes no PDF files.'],
  [502, '<html>', 'The server could not make the PDF file.'],
])('a reply of %d says what to do', async (status, body, message) => {
  const askServer = async () => new Response(JSON.stringify(body), { status });
  await expect(printing.toPdf(pages, askServer)).rejects.toThrow(message);
});
