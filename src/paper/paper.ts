import type { Core } from '../core/core';
import type { LogoFile } from '../platform/logo-file';
import { createPrintLogo } from './print-logo';
import { createWaysOut, type DocumentExport, type KeptPdf, type WaysOutPorts } from './ways-out';

export type RetainedTargetPdf = KeptPdf;
export type RetainedTargetPdfExport = DocumentExport;

/** What everybody who prints targets uses; the app has one of it, so that the logo is loaded once. */
export function createPaper(ports: WaysOutPorts & { logoFile: LogoFile }) {
  const waysOut = createWaysOut(ports, 'target');
  return {
    ...waysOut,
    createRetainedFixedTargetPdf: waysOut.keepPages,
    openRetainedTargetPrintDialog: waysOut.print,
    shareRetainedTargetPdf: waysOut.share,
    exportRetainedTargetPdfToFiles: waysOut.exportToFiles,
    loadTallowVanePrintLogoDataUri: createPrintLogo(ports),
  };
}

export type Paper = ReturnType<typeof createPaper>;

/** The app's own. */
export const createAppPaper = ({ platform, askServer }: Core): Paper =>
  createPaper({ ...platform, askServer });
