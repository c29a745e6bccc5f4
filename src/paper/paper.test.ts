/*
 * Exercises the paper object from end to end, with in-memory files and mocked ports for the
 * printer, the share sheet and the logo. Each test opens its own phone, so neither files nor a
 * held logo pass from one test to the next. Documents go from the printer's cache file to a kept
 * copy, which is then printed, shared or exported; the tests look at the stored bytes as well as
 * at the results and errors.
 */
import { expect, test, vi } from 'vitest';
import { memoryFiles } from '../testing/memory-files';
import { createPaper } from './paper';

const RENDERED = 'file:///cache/Print/1.pdf';
const KEPT = 'file:///documents/sheet.pdf';
const pages = { html: 'New', widthPoints: 612, heightPoints: 792, fileName: 'sheet.pdf' };
/**
 * An absent file decodes to an empty text instead of throwing, so comparing with the expected
 * words also shows that the file exists.
 */
const text = (bytes?: Uint8Array) => new TextDecoder().decode(bytes);

/** A phone whose printer writes the HTML into the file in place of a PDF. */
function openPaper() {
  const files = memoryFiles();
  const printing = {
    toPdf: vi.fn(async ({ html }: { html: string }) => {
      await files.writeText(RENDERED, html);
      return { uri: RENDERED, pageCount: 1 };
    }),
    openDialog: vi.fn(async () => {}),
  };
  const sharing = {
    available: vi.fn(async () => true),
    file: vi.fn(async () => {}),
    text: async () => 'shared' as const,
  };
  // Names a path at which nothing is stored yet: loading the logo fails until a test writes that
  // file.
  const logoFile = vi.fn<() => Promise<string | null>>(async () => 'file:///cache/logo.png');
  const askServer = async () => new Response();
  const paper = createPaper({ files, printing, sharing, logoFile, askServer });
  return { files, printing, sharing, logoFile, paper };
}

test('the same document made again takes the last one’s place', async () => {
  const { files, printing, paper } = openPaper();
  await paper.createRetainedFixedTargetPdf({ ...pages, html: 'Old' });
  const retained = await paper.createRetainedFixedTargetPdf(pages);
  expect(retained).toEqual({ uri: KEPT, fileName: 'sheet.pdf', numberOfPages: 1 });
  expect(printing.toPdf.mock.lastCall?.[0]).toEqual({ html: 'New', widthPt: 612, heightPt: 792 });
  // Order counts here: the printer's file is stored before the kept one. The exact list also shows
  // that no working copy is left behind.
  expect([...files.contents.keys()]).toEqual([RENDERED, KEPT]);
  expect(text(files.contents.get(KEPT))).toBe('New');
});

test.each<[string, (phone: ReturnType<typeof openPaper>) => void]>([
  [
    'the printer writes nothing',
    ({ printing }) => printing.toPdf.mockResolvedValue({ uri: '', pageCount: 0 }),
  ],
  [
    'the printer names a resource of the app',
    ({ printing }) =>
      printing.toPdf.mockResolvedValue({ uri: 'FILE:///android_res/raw/1.pdf', pageCount: 1 }),
  ],
  [
    'the copy comes out empty',
    ({ files }) => {
      // Replaces the method on the same object that the paper was given, so the copy exists but
      // holds no bytes.
      files.copy = (_, to) => files.writeText(to, '');
    },
  ],
])('the last document stays when %s', async (_, breakIt) => {
  const phone = openPaper();
  await phone.files.writeText(KEPT, 'Old');
  // Comes after the old document is stored, so that only the new attempt fails.
  breakIt(phone);
  await expect(phone.paper.createRetainedFixedTargetPdf(pages)).rejects.toThrow(
    'TallowVane target output did not produce a readable local PDF.',
  );
  expect(text(phone.files.contents.get(KEPT))).toBe('Old');
  // Looks only at the documents folder, since the printer's own file may remain in the cache.
  expect([...phone.files.contents.keys()].filter((uri) => uri.includes('documents'))).toEqual([KEPT]);
});

test('a file that is gone is neither printed nor shared nor exported', async () => {
  const { paper, printing, sharing } = openPaper();
  const gone = { uri: KEPT, fileName: 'sheet.pdf' };
  await expect(paper.openRetainedTargetPrintDialog(gone)).rejects.toThrow('TallowVane target print did not');
  await expect(paper.shareRetainedTargetPdf(gone, 'Share')).rejects.toThrow(
    'TallowVane target share did not',
  );
  await expect(paper.exportRetainedTargetPdfToFiles(gone)).rejects.toThrow(
    'TallowVane target export did not',
  );
  expect(printing.openDialog).not.toHaveBeenCalled();
  expect(sharing.file).not.toHaveBeenCalled();
});

test('exports into the picked folder, and says when nothing arrived there', async () => {
  const { paper, files } = openPaper();
  const retained = await paper.createRetainedFixedTargetPdf(pages);
  expect(await paper.exportRetainedTargetPdfToFiles(retained)).toEqual({ status: 'cancelled', uri: null });

  // Until here the in-memory picker counts as cancelled. The size 3 matches the three bytes of
  // "New".
  const save = vi.spyOn(files, 'saveToPickedFolder').mockResolvedValue({ uri: 'content://1', size: 3 });
  expect(await paper.exportRetainedTargetPdfToFiles(retained)).toEqual({
    status: 'exported',
    uri: 'content://1',
  });
  expect(save).toHaveBeenCalledWith('sheet.pdf', 'application/pdf', btoa('New'));

  // A file with an address but no bytes must be reported as a failure, neither as exported nor as
  // cancelled.
  save.mockResolvedValue({ uri: 'content://1', size: 0 });
  await expect(paper.exportRetainedTargetPdfToFiles(retained)).rejects.toThrow(
    'could not verify the exported',
  );
});

test('without a share service nothing is shared', async () => {
  const { paper, sharing } = openPaper();
  sharing.available.mockResolvedValue(false);
  const retained = await paper.createRetainedFixedTargetPdf(pages);
  await expect(paper.shareRetainedTargetPdf(retained, 'Share')).rejects.toThrow('Sharing is not available');
  expect(sharing.file).not.toHaveBeenCalled();
});

test('the logo is loaded once for everybody, and again after a failure', async () => {
  const { paper, files, logoFile } = openPaper();
  const load = paper.loadTallowVanePrintLogoDataUri;
  await expect(load()).rejects.toThrow('could not read its approved print logo');
  logoFile.mockResolvedValueOnce('file:///android_res/drawable/logo.png');
  await expect(load()).rejects.toThrow('could not prepare its approved print logo');

  await files.writeText('file:///cache/logo.png', 'PNG');
  const uri = `data:image/png;base64,${btoa('PNG')}`;
  // Both calls start before either settles, so they wait for the same promise.
  expect(await Promise.all([load(), load()])).toEqual([uri, uri]);
  // One call for the unreadable file, one for the refused resource address and one shared by the
  // last two loads make three.
  expect(logoFile).toHaveBeenCalledTimes(3);
});
