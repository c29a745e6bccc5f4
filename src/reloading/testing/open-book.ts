import { createStore } from 'zustand/vanilla';
import { printingPhone } from '../../paper/testing/printing-phone';
import { createWaysOut } from '../../paper/ways-out';
import type { DialogRequest } from '../../platform/dialogs';
import { sha256Bytes } from '../../shared/sha256';
import { systemTimers } from '../../shared/timers';
import { memoryForms } from '../../testing/memory-forms';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createBatchBook } from '../book/batch-book';
import { reloadersDocuments } from './documents';

/** Answers one question about a photo, or fails. */
export type Reader = (question: Record<string, unknown>) => unknown;

/** A reloader's batch book, with a phone that takes photos and a server that reads them as the test says. */
export function openBook(batches: readonly ReloadRecordBatch[] = []) {
  const { documents, refuseWrites } = reloadersDocuments(batches);
  const phone = printingPhone();
  const { files, sent } = phone;
  const shown: DialogRequest[] = [];
  /** What the reloader says wherever it is offered, so that only other questions are `shown`. */
  const habit = { says: 'TODAY' };
  const questions: Record<string, unknown>[] = [];
  const told: string[] = [];
  const server: { read: Reader } = { read: () => ({}) };
  /** What comes from other phones when the book asks for it. */
  const news = { hear: async () => {} };
  const book = createBatchBook({
    documents,
    files,
    timers: systemTimers,
    tellDone: (news) => told.push(news),
    goOn: () => void told.splice(0),
    working: createStore<readonly string[]>(() => []),
    unsavedForms: memoryForms(),
    dialogs: {
      show(request) {
        const usual = request.buttons?.find(({ label }) => label === habit.says);
        if (usual) usual.onPress?.();
        else shown.push(request);
      },
    },
    paper: createWaysOut(phone, 'reloading'),
    hearFirst: () => news.hear(),
    sha256: async (bytes) => sha256Bytes(bytes),
    photos: {
      async pick() {
        const uri = 'file:///cache/IMG_1.JPEG';
        await files.writeText(uri, 'photo');
        return { uri, width: 3000, height: 4000, fileName: null, mediaType: null };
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
    news,
    sent,
    shown,
    told,
    habit,
    refuseWrites,
    press: (label: string) =>
      shown
        .at(-1)
        ?.buttons?.find((button) => button.label === label)
        ?.onPress?.(),
  };
}
