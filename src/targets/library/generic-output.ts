/*
 * Turns a generic target into a retained PDF and offers to save, export, share or print it. The
 * paper passed in does the platform's work, and its outputOf gets the same save function for all
 * three other ways out. Printing alone asks for the promise of actual size first.
 */
import type { Paper, RetainedTargetPdf } from '../../paper/paper';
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

/**
 * LibraryChoices has this field too, so the user's choices can be passed as they are.
 */
export interface ExactScaleAcknowledgement {
  readonly actualSizeAcknowledged: boolean;
}

export function assertExactScalePrintConfirmation(acknowledgement?: ExactScaleAcknowledgement): void {
  // Only a literal true counts; a missing acknowledgement is refused like a false one.
  if (acknowledgement?.actualSizeAcknowledged === true) return;
  throw new Error(
    'Confirm 100% / Actual size before opening the print dialog. Never use Fit to page for a calibrated target.',
  );
}

/** What the target library does with its pages. */
export function createGenericTargetOutput(paper: Paper) {
  async function saveGenericTargetPdf(input: GenericTargetInput): Promise<GenericTargetPdf> {
    // Checked before anything is asked of the paper, so refused input rejects without loading the
    // logo or making a PDF. Page size, file name and count all come from this checked document.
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
  const targets = paper.outputOf(saveGenericTargetPdf, 'Share TallowVane generic targets');

  return {
    saveGenericTargetPdf,
    exportGenericTargetPdfToFiles: targets.exportToFiles,
    shareGenericTargetPdf: targets.share,

    /** Only after the user promised to print at actual size. */
    async printGenericTargetDocument(
      input: GenericTargetInput,
      acknowledgement?: ExactScaleAcknowledgement,
    ): Promise<void> {
      // Must stay ahead of the print call: a throw here rejects the promise before any print
      // starts.
      assertExactScalePrintConfirmation(acknowledgement);
      await targets.print(input);
    },
  };
}

export type GenericTargetOutput = ReturnType<typeof createGenericTargetOutput>;
