/*
 * Measures the making of printable targets as markup: the QR code of one sheet, 50 copies of that
 * sheet, and 50 pages of generic targets. The target and its template identity are made once, and
 * both calibration cases use them.
 */
import { compactTemplateQrSvg } from '../../src/paper/qr/qr-svg';
import { createPrintableTarget } from '../../src/targets/calibration/printable-target';
import { createPrintableTargetHtml } from '../../src/targets/calibration/target-document';
import { printableTargetTemplateIdentity } from '../../src/targets/calibration/template';
import { createGenericTargetHtml } from '../../src/targets/library/generic-document';
import type { BenchCase } from '../harness';

/** As long as the app's own. */
const tallowVaneLogoDataUri = `data:image/png;base64,${'A'.repeat(53_892)}`;

/**
 * The fixed id keeps the sheet the same from one start of the benchmark to the next.
 */
const target = createPrintableTarget({
  targetId: 'QNT-0123456789AB',
  mode: 'trajectory-validation',
  paperSize: 'a4',
});
const template = printableTargetTemplateIdentity(target);

/**
 * Six targets on a page and 50 copies of it make 300 targets in the document.
 */
const library = {
  designId: 'trajectory-grid',
  paperSize: 'a4',
  numberUp: 6,
  physicalSizeMm: 50,
  pageCopies: 50,
} as const;

export const cases: BenchCase[] = [
  { name: 'targets: the code of one sheet', run: () => compactTemplateQrSvg(template.qrPayload) },
  {
    name: 'targets: 50 copies of a calibration sheet',
    run: () => createPrintableTargetHtml(target, { template, tallowVaneLogoDataUri, copies: 50 }),
  },
  {
    name: 'targets: 50 pages of 6 generic targets',
    run: () => createGenericTargetHtml(library, { tallowVaneLogoDataUri }),
  },
];
