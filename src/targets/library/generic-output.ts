import type { Paper } from '../../paper/paper';
import type { RetainedTargetPdf, RetainedTargetPdfExport } from '../../paper/retained-pdf';
import { getTargetPageSpec, type TargetPaperSize } from '../page-specs';
import { createGenericTargetHtml } from './generic-document';
import {
  createGenericTargetDocument,
  type GenericTargetInput,
  genericTargetPdfFileName,
  genericTargetPhysicalTargetCount,
} from './generic-target';

export interface GenericTargetPdf extends RetainedTargetPdf {
  readonly paperSize: TargetPaperSize;
  readonly physicalTargetCount: number;
}

export interface ExactScaleAcknowledgement {
  readonly actualSizeAcknowledged: boolean;
}

export function assertExactScalePrintConfirmation(acknowledgement?: ExactScaleAcknowledgement): void {
  if (acknowledgement?.actualSizeAcknowledged === true) return;
  throw new Error(
    'Confirm 100% / Actual size before opening the print dialog. Never use Fit to page for a calibrated target.',
  );
}

/** What the target library does with its pages. */
export function createGenericTargetOutput(paper: Paper) {
  async function renderGenericTargetPdf(input: GenericTargetInput): Promise<GenericTargetPdf> {
    const document = createGenericTargetDocument(input);
    const { widthPoints, heightPoints } = getTargetPageSpec(document.paperSize);
    const tallowVaneLogoDataUri = await paper.loadTallowVanePrintLogoDataUri();
    const retained = await paper.createRetainedFixedTargetPdf({
      html: createGenericTargetHtml(document, { tallowVaneLogoDataUri }),
      widthPoints,
      heightPoints,
      fileName: genericTargetPdfFileName(document),
    });
    return Object.freeze({
      ...retained,
      paperSize: document.paperSize,
      physicalTargetCount: genericTargetPhysicalTargetCount(document),
    });
  }

  return {
    saveGenericTargetPdf: renderGenericTargetPdf,

    /** Only after the user promised to print at actual size. */
    async printGenericTargetDocument(
      input: GenericTargetInput,
      acknowledgement?: ExactScaleAcknowledgement,
    ): Promise<void> {
      assertExactScalePrintConfirmation(acknowledgement);
      await paper.openRetainedTargetPrintDialog(await renderGenericTargetPdf(input));
    },

    async exportGenericTargetPdfToFiles(input: GenericTargetInput): Promise<RetainedTargetPdfExport> {
      return paper.exportRetainedTargetPdfToFiles(await renderGenericTargetPdf(input));
    },

    async shareGenericTargetPdf(input: GenericTargetInput): Promise<GenericTargetPdf> {
      const retained = await renderGenericTargetPdf(input);
      await paper.shareRetainedTargetPdf(retained, 'Share TallowVane generic targets');
      return retained;
    },
  };
}

export type GenericTargetOutput = ReturnType<typeof createGenericTargetOutput>;
