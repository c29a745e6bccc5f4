import type { Paper } from '../../paper/paper';
import type { FixedTargetPages, RetainedTargetPdf, RetainedTargetPdfExport } from '../../paper/retained-pdf';
import { getTargetPageSpec, type TargetPaperSize } from '../page-specs';
import { createPrintableTarget, type PrintableTarget, type PrintableTargetInput } from './printable-target';
import { createPrintableTargetHtml, type PrintableTargetOutputOptions } from './target-document';
import {
  PRINTABLE_TARGET_TEMPLATE_VERSION,
  type PrintableTargetTemplateIdentity,
  printableTargetTemplateIdentity,
} from './template';

export interface PrintableTargetOutputDocument extends FixedTargetPages {
  readonly target: PrintableTarget;
}

export interface SavedPrintableTargetPdf extends RetainedTargetPdf {
  readonly targetId: string;
  readonly paperSize: TargetPaperSize;
}

/** The template and the logo are always the app's own. */
type Copies = Pick<PrintableTargetOutputOptions, 'copies'>;

export function printableTargetPdfFileName(input: PrintableTargetInput): string {
  const { mode, paperSize, targetId } = createPrintableTarget(input);
  return `tallowvane-target-${mode}-${paperSize}-${targetId.toLowerCase()}.pdf`;
}

export function createPrintableTargetOutputDocument(
  input: PrintableTargetInput,
  options: PrintableTargetOutputOptions,
): PrintableTargetOutputDocument {
  const target = createPrintableTarget(input);
  const { widthPoints, heightPoints } = getTargetPageSpec(target.paperSize);
  return Object.freeze({
    target,
    html: createPrintableTargetHtml(target, options),
    widthPoints,
    heightPoints,
    fileName: printableTargetPdfFileName(target),
  });
}

/** Everything that can be done with a printed calibration sheet. */
export function createPrintableTargetOutput(paper: Paper) {
  /** Under the identity that the sheet was first planned or printed with, so that its code stays the same. */
  async function saveRetainedPrintableTargetPdf(
    target: PrintableTargetInput,
    template: PrintableTargetTemplateIdentity,
    { copies }: Copies = {},
  ): Promise<SavedPrintableTargetPdf> {
    const isCurrent = template.templateVersion === PRINTABLE_TARGET_TEMPLATE_VERSION;
    const tallowVaneLogoDataUri = isCurrent ? await paper.loadTallowVanePrintLogoDataUri() : undefined;
    const options = { copies, template, tallowVaneLogoDataUri };
    const document = createPrintableTargetOutputDocument(target, options);
    const { targetId, paperSize } = document.target;
    return Object.freeze({ ...(await paper.createRetainedFixedTargetPdf(document)), targetId, paperSize });
  }

  async function savePrintableTargetPdf(
    input: PrintableTargetInput,
    options?: Copies,
  ): Promise<SavedPrintableTargetPdf> {
    const target = createPrintableTarget(input);
    return saveRetainedPrintableTargetPdf(target, printableTargetTemplateIdentity(target), options);
  }

  return {
    savePrintableTargetPdf,
    saveRetainedPrintableTargetPdf,

    async printPrintableTarget(target: PrintableTargetInput, options?: Copies): Promise<void> {
      await paper.openRetainedTargetPrintDialog(await savePrintableTargetPdf(target, options));
    },

    async printRetainedPrintableTarget(
      target: PrintableTargetInput,
      template: PrintableTargetTemplateIdentity,
      options?: Copies,
    ): Promise<void> {
      const saved = await saveRetainedPrintableTargetPdf(target, template, options);
      await paper.openRetainedTargetPrintDialog(saved);
    },

    async exportPrintableTargetPdfToFiles(
      target: PrintableTargetInput,
      options?: Copies,
    ): Promise<RetainedTargetPdfExport> {
      return paper.exportRetainedTargetPdfToFiles(await savePrintableTargetPdf(target, options));
    },

    async sharePrintableTargetPdf(
      target: PrintableTargetInput,
      options?: Copies,
    ): Promise<SavedPrintableTargetPdf> {
      const saved = await savePrintableTargetPdf(target, options);
      await paper.shareRetainedTargetPdf(saved, 'Share TallowVane target PDF');
      return saved;
    },
  };
}

export type PrintableTargetOutput = ReturnType<typeof createPrintableTargetOutput>;
