import type { Paper, RetainedTargetPdf } from '../../paper/paper';
import type { FixedPages } from '../../paper/ways-out';
import { getTargetPageSpec, type TargetPaperSize } from '../page-specs';
import { createPrintableTarget, type PrintableTarget, type PrintableTargetInput } from './printable-target';
import { createPrintableTargetHtml, type PrintableTargetOutputOptions } from './target-document';
import {
  PRINTABLE_TARGET_TEMPLATE_VERSION,
  type PrintableTargetTemplateIdentity,
  printableTargetTemplateIdentity,
} from './template';

export interface PrintableTargetOutputDocument extends FixedPages {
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

  const title = 'Share TallowVane target PDF';
  const current = paper.outputOf(savePrintableTargetPdf, title);
  return {
    savePrintableTargetPdf,
    saveRetainedPrintableTargetPdf,
    printPrintableTarget: current.print,
    printRetainedPrintableTarget: paper.outputOf(saveRetainedPrintableTargetPdf, title).print,
    exportPrintableTargetPdfToFiles: current.exportToFiles,
    sharePrintableTargetPdf: current.share,
  };
}

export type PrintableTargetOutput = ReturnType<typeof createPrintableTargetOutput>;
