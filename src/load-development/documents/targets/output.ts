import type { Paper, RetainedTargetPdf } from '../../../paper/paper';
import { getTargetPageSpec } from '../../../targets/page-specs';
import { createDevelopmentId } from '../../model/values/ids';
import { createOfflinePlanTargetHtml } from './offline-document';
import type { OfflinePlanTargetSet } from './offline-set';
import type { DevelopmentTargetPack } from './pack';
import { createDevelopmentTargetHtml } from './pack-document';

export const developmentTargetPdfFileName = ({ density, printBatchId }: DevelopmentTargetPack): string =>
  `tallowvane-load-targets-${density}up-${printBatchId.toLowerCase()}.pdf`;

export const offlinePlanTargetPdfFileName = (set: OfflinePlanTargetSet): string =>
  `tallowvane-offline-plan-targets-rev-${set.revisionNumber}-step-${set.stepOrder + 1}-${set.density}up.pdf`;

type TargetHtml = (logo: { tallowVaneLogoDataUri: string }) => string;

/** Makes the PDF files of printed sets; `documents` is the folder that they are kept in. */
export function createDevelopmentTargetOutput(paper: Paper, documents: string) {
  async function save(html: TargetHtml, fileName: string, folder?: string): Promise<RetainedTargetPdf> {
    const { widthPoints, heightPoints } = getTargetPageSpec('a4');
    const tallowVaneLogoDataUri = await paper.loadTallowVanePrintLogoDataUri();
    return paper.createRetainedFixedTargetPdf({
      html: html({ tallowVaneLogoDataUri }),
      widthPoints,
      heightPoints,
      fileName,
      folder,
    });
  }

  return {
    saveDevelopmentTargetPdf: (pack: DevelopmentTargetPack): Promise<RetainedTargetPdf> =>
      save((logo) => createDevelopmentTargetHtml(pack, logo), developmentTargetPdfFileName(pack)),

    /** In a folder of its own: sets of other plans and settings have the same name, and each stays as it was recorded. */
    saveOfflinePlanTargetPdf: (set: OfflinePlanTargetSet): Promise<RetainedTargetPdf> =>
      save(
        (logo) => createOfflinePlanTargetHtml(set, logo),
        offlinePlanTargetPdfFileName(set),
        `${documents}offline-plan-targets/${createDevelopmentId('offline_targets')}/`,
      ),
  };
}
