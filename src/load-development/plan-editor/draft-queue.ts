import { errorText } from '../../shared/error-text';
import type { PlanEditorDraft } from '../store/plan-commits/plan-editor-draft';

export type DraftStatus = 'idle' | 'saving' | 'saved' | 'failed';

interface QueuePorts {
  save(draft: PlanEditorDraft): Promise<void>;
  told(status: DraftStatus, error: string): void;
  /** The draft that was found at the opening. */
  restored: PlanEditorDraft | null;
}

/** Saves one draft after the other. Of those that came meanwhile only the newest is written. */
export function createDraftQueue({ save, told, restored }: QueuePorts) {
  let saved = restored;
  let waiting: PlanEditorDraft | null = null;
  let running: Promise<void> | null = null;

  async function drain(): Promise<void> {
    while (waiting) {
      const draft: PlanEditorDraft = waiting;
      waiting = null;
      try {
        await save(draft);
      } catch (error) {
        // It stays first in the queue, unless something newer came.
        waiting ??= draft;
        told('failed', errorText(error, 'Plan draft could not be saved offline.'));
        throw error;
      }
      saved = draft;
      told(waiting ? 'saving' : 'saved', '');
    }
  }

  function start(): Promise<void> {
    running ??= drain().finally(() => {
      running = null;
    });
    return running;
  }

  return {
    add(draft: PlanEditorDraft): void {
      waiting = draft;
      told('saving', '');
      start().catch(() => {});
    },

    /** Gives the newest draft once it is stored; fails when it can't be. */
    async flush(): Promise<PlanEditorDraft | null> {
      while (waiting || running) await start();
      return saved;
    },
  };
}
