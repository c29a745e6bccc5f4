/*
 * Sends a draft's photo to the server and writes the outcome back into the draft.
 * `requestPhotoExtraction` marks the draft as extracting, has `readPhoto` ask once or twice, and
 * stores the result only if the draft is still there and still extracting. A failed reading is
 * turned into an outcome as well, so the draft doesn't stay in between.
 */
import type { DocumentStore } from '../../document/document-store';
import type { Files } from '../../platform/files';
import { errorText } from '../../shared/error-text';
import { isUnreachable } from '../../shared/server-reply';
import type { ServerRequest } from '../../shared/server-request';
import { membersOf, type Stored } from '../../shared/stored-values';
import { resolveReloadWorksheetFromQr } from '../worksheet/scanned-code';
import { currentWorksheet, knownWorksheets } from '../worksheet/settings';
import { isSameReloadWorksheet, type ReloadWorksheetTemplate } from '../worksheet/template';
import type { ReloadPhotoDraft } from './draft';
import {
  observedCode,
  type PhotoOutcome,
  tableOutcome,
  unmatchedOutcome,
  worksheetOutcome,
} from './extraction-outcome';
import { extractionRequest } from './extraction-request';
import { findPhotoDraft, withDraftChanged } from './stored-drafts';

export interface ExtractionPorts {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  request: ServerRequest;
  files: Pick<Files, 'readBase64'>;
}

/** Has the server read a draft's photo. What came of it, a failure too, stands in the draft afterwards. */
export async function requestPhotoExtraction(
  ports: ExtractionPorts,
  draftId: string,
  /** The draft's own form counts, whatever the printed code says. */
  skipQrResolution = false,
): Promise<void> {
  const { documents } = ports;
  const before = documents.latest();
  const draft = findPhotoDraft(before, draftId);
  if (!draft) return;
  // By the time of the answer, another account's record may be open.
  const store = (change: (stored: ReloadPhotoDraft) => PhotoOutcome | null) => {
    // Checked anew at each call, because the document can change while the server is at work;
    // without the draft nothing is updated.
    if (findPhotoDraft(documents.latest(), draftId)) {
      documents.update((current) => withDraftChanged(current, draftId, change));
    }
  };

  // Has to come before the reading: the last `store` accepts an outcome only from a draft in this
  // status. It also clears the warnings of an earlier attempt.
  store(() => ({ status: 'extracting', warnings: [] }));
  // `pendingSync` is taken from `before`, the document as it stood ahead of the update just made.
  const reading = readPhoto(ports, draft, { skipQrResolution, knowsBatches: !before.pendingSync });
  const outcome = await reading.catch(failure);
  // A draft that was committed on another phone meanwhile stays committed.
  store(({ status }) => (status === 'extracting' ? outcome : null));
}

/**
 * An unreachable server leaves the draft queued, since nothing is wrong with the photo. Any other
 * error fails it, and its text becomes the first warning, which the summary then shows.
 */
function failure(error: unknown): PhotoOutcome {
  if (!isUnreachable(error)) {
    return { status: 'failed', warnings: [errorText(error, 'Photo extraction failed.')] };
  }
  return {
    status: 'queued',
    warnings: ['Private server unavailable. This photo is queued safely on the phone.'],
  };
}

async function readPhoto(
  { documents, request, files }: ExtractionPorts,
  draft: ReloadPhotoDraft,
  { skipQrResolution, knowsBatches }: { skipQrResolution: boolean; knowsBatches: boolean },
): Promise<PhotoOutcome> {
  // Read once, though the same image may be sent twice.
  const imageBase64 = await files.readBase64(draft.localImageUri);
  const ask = async (template: ReloadWorksheetTemplate | null): Promise<Stored> => {
    const { language } = documents.latest().settings;
    const question = extractionRequest({ draft, imageBase64, language, template, knowsBatches });
    const reply = await request('/beta/reload-photo/extract', {
      method: 'POST',
      body: JSON.stringify(question),
    });
    return membersOf(reply);
  };

  // The first question assumes the draft's own form. Without one the photo shows a plain table,
  // and there is no code to resolve.
  const ownTemplate = draft.worksheetTemplate;
  const reply = await ask(ownTemplate);
  if (!ownTemplate) return tableOutcome(reply);
  if (skipQrResolution) return worksheetOutcome(documents.latest(), draft.id, ownTemplate, reply);

  // Fetched after the reply, so that forms stored during the request can be matched too.
  const document = documents.latest();
  const printed = resolveReloadWorksheetFromQr(
    currentWorksheet(document),
    knownWorksheets(document),
    observedCode(reply),
  );
  if (!printed) return unmatchedOutcome(reply);
  // The first reply was read by the draft's own form. If the code names another form or revision,
  // its fields may differ, so the photo is read again by the printed one.
  const printedReply = isSameReloadWorksheet(printed, ownTemplate) ? reply : await ask(printed);
  return worksheetOutcome(documents.latest(), draft.id, printed, printedReply);
}
