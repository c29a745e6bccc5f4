/*
 * Checks target sheets from the HTML that is built for them to the files that reach the printer,
 * and also which sheet is in use. Some tests call the HTML builders directly and look for text in
 * the result. Others go through `openTargets`, whose phone notes the pages in `printed` and the
 * files handed on in `sent`. The last two tests follow the sheet in use, first over a plain array
 * of printed sheets, then over a whole core with its documents. The sheets and identities at the
 * top are shared by the tests, so no test may change them.
 */
import { expect, test, vi } from 'vitest';
import { createCore } from '../core/core';
import { createDefaultData } from '../document/defaults';
import { createPaper } from '../paper/paper';
import { printingPhone } from '../paper/testing/printing-phone';
import type { Databases } from '../platform/database';
import { testPlatform } from '../testing/test-platform';
import { createPrintableTarget } from './calibration/printable-target';
import { createPrintableTargetHtml } from './calibration/target-document';
import { createPrintableTargetOutputDocument } from './calibration/target-output';
import { printableTargetTemplateIdentity } from './calibration/template';
import { createGenericTargetHtml } from './library/generic-document';
import { withPrintedTargets } from './photos/printed-targets';
import { createTargetPhotoTargetLink } from './photos/target-link';
import { createTargetSheets, createTargets } from './targets';

const LOGO = 'data:image/png;base64,AAAA';
/**
 * The fixed id makes the file name predictable, where it returns in lower case. The label holds a
 * tag, quotes and an ampersand, so that a missing escape shows up.
 */
const target = createPrintableTarget({
  targetId: 'QNT-0123456789AB',
  mode: 'zero-group',
  paperSize: 'a4',
  context: { loadLabel: '<b>"140" & more' },
});
const template = printableTargetTemplateIdentity(target);
/**
 * The same target under template version 1.0. Its checksum is also used further down, to spoil an
 * identity that is otherwise current.
 */
const legacy = printableTargetTemplateIdentity(target, '1.0');
/**
 * Six targets on a page and three pages make the 18 targets that are counted below.
 */
const generic = {
  designId: 'open-circle',
  paperSize: 'a4',
  numberUp: 6,
  physicalSizeMm: 40,
  pageCopies: 3,
} as const;

/** A phone that prints targets, with the app's logo. */
function openTargets() {
  const phone = printingPhone();
  const loadLogo = vi.fn(async () => LOGO);
  // The phone has no logo file, so the spy must come after the spread to take the place of the
  // paper's own loader. It also tells whether the logo was asked for at all.
  const paper = {
    ...createPaper({ ...phone, logoFile: async () => null }),
    loadTallowVanePrintLogoDataUri: loadLogo,
  };
  return { ...createTargetSheets({ paper, printedTargets: () => [] }), ...phone, paper, loadLogo };
}

/**
 * Splitting gives one piece more than there are matches: 'a-b-c' split at '-' gives 3 pieces, so 2
 * matches.
 */
const count = (html: string, part: string) => html.split(part).length - 1;

test('a calibration sheet is printed, shared and exported from its own file', async () => {
  const { sheets, printed, sent } = openTargets();
  const fileName = 'tallowvane-target-zero-group-a4-qnt-0123456789ab.pdf';
  await sheets.printPrintableTarget(target, { copies: 50 });
  expect(await sheets.sharePrintableTargetPdf(target)).toMatchObject({ fileName, targetId: target.targetId });
  // An export that is cancelled is a result with a null address, not an error. It also adds
  // nothing to `sent`, which holds two entries at the end.
  expect(await sheets.exportPrintableTargetPdfToFiles(target)).toEqual({ status: 'cancelled', uri: null });

  // A4 in points at 72 to the inch: 210 mm / 25.4 × 72 = 595.275591 and 297 mm / 25.4 × 72 =
  // 841.889764.
  expect(printed[0]).toMatchObject({ widthPt: 595.275591, heightPt: 841.889764 });
  expect(count(printed[0]!.html, '<section')).toBe(50);
  // Fifty sections share one embedded logo, so the image data doesn't grow with the copies.
  expect(count(printed[0]!.html, LOGO)).toBe(1);
  expect(sent).toEqual([`printer file:///documents/${fileName}`, `file:///documents/${fileName}`]);
});

// The first distance is 100 yards. There a click of 0.1 mrad moves the group 9.144 mm, so 10
// clicks make 91.4 mm, and 11 clicks, 100.6 mm, come closest to 100 mm. Ten clicks of 1/4 MOA make
// 66.5 mm. Without a distance the sheet reckons with 100 m.
test.each([
  [
    91.44,
    ['At 91.4 m', ': 11 of 0.1 mrad,', '91.4 mm with 0.1 mrad, 45.7 mm with 0.05 mrad, 66.5 mm with 1/4 MOA'],
  ],
  [undefined, ['At 100 m, 100 mm are 1 mrad', '97.0 mm in place of 100.0 mm']],
])('a tracking sheet for %s m says how far clicks take the group there', (distanceM, told) => {
  const tracking = createPrintableTarget({ mode: 'scope-tracking', paperSize: 'a4', context: { distanceM } });
  const identity = printableTargetTemplateIdentity(tracking);
  const html = createPrintableTargetHtml(tracking, { template: identity, tallowVaneLogoDataUri: LOGO });
  for (const text of told) expect(html).toContain(text);
});

test.each(['scope-tracking', 'trajectory-validation'] as const)(
  'whoever shoots a %s sheet away from the zero is told to dial the clicks for that first',
  (mode) => {
    const sheet = createPrintableTarget({ mode, paperSize: 'a4', context: { distanceM: 100 } });
    const identity = printableTargetTemplateIdentity(sheet);
    const html = createPrintableTargetHtml(sheet, { template: identity, tallowVaneLogoDataUri: LOGO });
    expect(html).toContain('First dial the clicks that TallowVane calculated for your distance');
  },
);

test('a sheet of the legacy template is printed as it was, without the logo', async () => {
  const { sheets, loadLogo, printed } = openTargets();
  // The identity that is passed in decides the template. The old one writes the name as text in
  // the drawing, so the logo must not even be loaded.
  await sheets.printRetainedPrintableTarget(target, legacy);
  expect(loadLogo).not.toHaveBeenCalled();
  expect(printed[0]!.html).toContain(legacy.qrPayload);
  expect(printed[0]!.html).toContain('>TALLOWVANE</text>');
});

test('what the shooter typed stands on the sheet as typed', () => {
  const { html } = createPrintableTargetOutputDocument(target, { template, tallowVaneLogoDataUri: LOGO });
  expect(html).toContain('LOAD: &lt;b&gt;&quot;140&quot; &amp; more<');
  // No profile was given, so the sheet leaves a line of 28 underscores. The closing `<` makes sure
  // that nothing follows them.
  expect(html).toContain(`PROFILE: ${'_'.repeat(28)}<`);
});

// Each row spoils one option and leaves the rest sound, so the message can only come from that
// option. For the copies, 51 is just past the limit, while 1.5 lies within it but is no integer.
test.each([
  [{ template: { ...template, templateChecksum: legacy.templateChecksum } }, 'registered frozen renderer'],
  [{ tallowVaneLogoDataUri: '' }, 'require the approved full TallowVane logo'],
  [
    { tallowVaneLogoDataUri: 'data:image/jpeg;base64,AAAA' },
    'require the approved embedded TallowVane PNG logo',
  ],
  [{ copies: 51 }, 'Target copies must be an integer from 1 to 50.'],
  [{ copies: 1.5 }, 'Target copies must be an integer from 1 to 50.'],
])('a sheet with %j is refused', (options, message) => {
  const sound = { template, tallowVaneLogoDataUri: LOGO };
  // The row's options are spread last, so they win over the sound ones.
  expect(() => createPrintableTargetHtml(target, { ...sound, ...options })).toThrow(message);
});

test('generic targets are printed only after the promise to print at actual size', async () => {
  const { library, printed, sent } = openTargets();
  // A string gets past the compiler through the cast. It is truthy, yet only the boolean `true`
  // counts as the promise.
  const promised = 'true' as unknown as boolean;
  await expect(library.printGenericTargetDocument(generic)).rejects.toThrow('Confirm 100% / Actual size');
  await expect(
    library.printGenericTargetDocument(generic, { actualSizeAcknowledged: promised }),
  ).rejects.toThrow('Confirm 100% / Actual size');
  // Both refusals must come before a page is made, not just before it is sent.
  expect(printed).toEqual([]);

  await library.printGenericTargetDocument(generic, { actualSizeAcknowledged: true });
  expect(sent).toHaveLength(1);
  // Sharing asks for no promise: this call passes none and still gets its file.
  expect(await library.shareGenericTargetPdf(generic)).toMatchObject({
    fileName: 'tallowvane-generic-target-open-circle-40mm-6up-a4.pdf',
    physicalTargetCount: 18,
  });
  expect(count(printed[0]!.html, 'data-purpose="generic-unlinked"')).toBe(18);
  expect(count(printed[0]!.html, LOGO)).toBe(1);
});

// The first has padding after a complete group of four characters, the second a character outside
// the standard Base64 alphabet, and the third is of another image type.
test.each(['data:image/png;base64,AAAA===', 'data:image/png;base64,A-A', 'data:image/jpeg;base64,AAAA'])(
  'generic targets refuse the logo %s',
  (tallowVaneLogoDataUri) => {
    expect(() => createGenericTargetHtml(generic, { tallowVaneLogoDataUri })).toThrow('PNG logo');
  },
);

test('a start takes up the sheet that was printed last, or begins a new one', () => {
  // The function below hands out this same array each time, so the later `pop` changes what the
  // next start finds.
  const printed = [target];
  const targets = createTargetSheets({ paper: openTargets().paper, printedTargets: () => printed });
  targets.takeUpLastSheet();
  expect(targets.inUse.getState().targetId).toBe(target.targetId);
  printed.pop();
  targets.takeUpLastSheet();
  expect(targets.inUse.getState()).toMatchObject({ mode: 'zero-group', paperSize: 'a4' });
  // The new sheet has the same mode and paper as the printed one, so only the id can tell them
  // apart.
  expect(targets.inUse.getState().targetId).not.toBe(target.targetId);
});

test('each record that is opened puts its last sheet on the frame, also one that arrives a little later', () => {
  // An empty object will do for the databases as long as nothing in this test reaches for one.
  const { platform } = testPlatform({ databases: {} as Databases, http: async () => new Response() });
  const { documents, subject } = createCore(platform);
  const { inUse, watch } = subject(createTargets);
  // Watching takes up a sheet at once, before any record is open. That is why `untouched` is read
  // only afterwards.
  watch();
  const untouched = inUse.getState();
  const open = (recordKey: string) =>
    documents.open({ document: createDefaultData(), recordKey, accountId: recordKey });
  open('first');
  // The record key has changed and the record has no printed sheets, so a fresh sheet is made.
  expect(inUse.getState().targetId).not.toBe(untouched.targetId);
  // The key stays the same here. The printed sheet is taken up because the one in use is still
  // untouched.
  documents.adopt(withPrintedTargets(documents.latest(), [createTargetPhotoTargetLink(target)]));
  expect(inUse.getState().targetId).toBe(target.targetId);

  const chosen = createPrintableTarget({ mode: 'scope-tracking', paperSize: 'a4' });
  // `true` replaces the whole state, so the store holds this very object and `toBe` can compare
  // identity.
  inUse.setState(chosen, true);
  // Same record, and a sheet that somebody chose: a change of the document must leave it alone.
  documents.adopt(createDefaultData());
  expect(inUse.getState()).toBe(chosen);
  // Another record outranks even a chosen sheet. The mode goes back from scope-tracking to that of
  // a new sheet.
  open('second');
  expect(inUse.getState().mode).toBe('zero-group');
});
