import type { Core } from '../core/core';
import type { LogoFile } from '../platform/logo-file';
import { createPrintLogo } from './print-logo';
import { createRetainedPdfs, type RetainedPdfPorts } from './retained-pdf';

/** What every subject that prints uses; the app has one of it, so that the logo is loaded once. */
export const createPaper = (ports: RetainedPdfPorts & { logoFile: LogoFile }) => ({
  ...createRetainedPdfs(ports),
  loadTallowVanePrintLogoDataUri: createPrintLogo(ports),
});

export type Paper = ReturnType<typeof createPaper>;

/** The app's own. */
export const createAppPaper = ({ platform, askServer }: Core): Paper =>
  createPaper({ ...platform, askServer });
