import { compactTemplatePayload } from '../../paper/qr/worksheet-payload';
import type { ReloadWorksheetTemplate } from '../worksheet/template';
import { RELOAD_PHOTO_SCHEMA_VERSION, type ReloadPhotoDraft } from './draft';
import { imageExtension, imageMediaType } from './image-type';
import { RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION } from './worksheet-reading';

interface ExtractionQuestion {
  draft: ReloadPhotoDraft;
  imageBase64: string;
  language: string;
  /** The form that the photo should show; none for a table with fixed columns. */
  template: ReloadWorksheetTemplate | null;
  /** Whether the server has the phone's batches. */
  knowsBatches: boolean;
}

/** What the server is told to read a photo. */
export function extractionRequest(question: ExtractionQuestion): object {
  const { draft, imageBase64, language, template, knowsBatches } = question;
  const extension = imageExtension(draft.localImageUri);
  return {
    schemaVersion: template ? RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION : RELOAD_PHOTO_SCHEMA_VERSION,
    capturePurpose: draft.capturePurpose,
    targetDraftId: draft.id,
    loadId: draft.loadId,
    locale: language === 'af' ? 'af-ZA' : 'en-ZA',
    ...(template && {
      worksheetTemplate: {
        id: template.id,
        hash: compactTemplatePayload(template.id, template.revision),
        revision: template.revision,
        columns: template.fields.map(({ key, label, kind, unit }) => ({ id: key, label, kind, unit })),
      },
      formMode: template.layout === 'basic_summary' ? 'basic' : 'individual-rounds',
      chosenBatchId: knowsBatches ? draft.targetBatchId : null,
    }),
    image: {
      base64: imageBase64,
      mimeType: imageMediaType(extension),
      fileName: `reloading-log.${extension}`,
    },
  };
}
