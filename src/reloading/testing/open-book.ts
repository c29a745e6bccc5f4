import type { DialogRequest } from '../../platform/dialogs';
import { systemTimers } from '../../shared/timers';
import { memoryFiles } from '../../testing/memory-files';
import { memoryForms } from '../../testing/memory-forms';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createBatchBook } from '../book/batch-book';
import { reloadersDocuments } from './documents';

/** Answers one question about a photo, or fails. */
export type Reader = (question: Record<string, unknown>) => unknown;

/** A reloader's batch book, with a phone that takes photos and a server that reads them as the test says. */
export function openBook(batches: readonly ReloadRecordBatch[] = []) {
  const { documents, refuseWrites } = reloadersDocuments(batches);
  const files = memoryFiles();
  const shown: DialogRequest[] = [];
  const questions: Record<string, unknown>[] = [];
  const server: { read: Reader } = { read: () => ({}) };
  const sent: string[] = [];
  const book = createBatchBook({
    documents,
    files,
    timers: systemTimers,
    unsavedForms: memoryForms(),
    dialogs: { show: (request) => shown.push(request) },
    sharing: {
      available: async () => true,
      file: async (uri) => void sent.push(uri),
      text: async () => 'shared' as const,
    },
    paper: {
      async createRetainedFixedTargetPdf({ fileName, html }) {
        const uri = files.documents + fileName;
        await files.writeText(uri, html);
        return { uri, fileName, numberOfPages: 1 };
      },
      openRetainedTargetPrintDialog: async ({ uri }) => void sent.push(`printer: ${uri}`),
      shareRetainedTargetPdf: async ({ uri }) => void sent.push(uri),
    },
    photos: {
      async pick() {
        const uri = 'file:///cache/IMG_1.JPEG';
        await files.writeText(uri, 'photo');
        return { uri, width: 0, height: 0, fileName: null, mediaType: null };
      },
    },
    async request(_path, options) {
      const question = JSON.parse(String(options?.body));
      questions.push(question);
      return server.read(question);
    },
  });
  return {
    book,
    documents,
    files,
    questions,
    server,
    sent,
    shown,
    refuseWrites,
    press: (label: string) =>
      shown
        .at(-1)
        ?.buttons?.find((button) => button.label === label)
        ?.onPress?.(),
  };
}
