import { createStore } from 'zustand/vanilla';
import type { UnsavedForms } from '../../../core/unsaved-forms';
import { mistakenShots } from '../../model/evidence/taken-back';
import { batchesOfRun } from '../../model/runs/reload-batches';
import { createRunEditor, type RunEditor } from '../../run-editor/run-editor';
import type { Place } from '../place';
import type { Workbench } from '../workbench';
import { requireDone } from '../writes/require-done';

/** Opens the run that the workbench shows, with all that was typed into it and isn't saved. */
export function createRunEditors(workbench: Workbench, unsaved: UnsavedForms) {
  const store = createStore<{ editor: RunEditor | null }>(() => ({ editor: null }));
  let seen: Place | null = null;

  /** Follows the run that lies open, and what is saved of it. */
  function follow(): void {
    const place = workbench.place();
    if (place === seen) return;
    seen = place;
    const { run, snapshot } = place;
    const { editor } = store.getState();
    if (!run) {
      store.setState({ editor: null });
      return;
    }
    const batches = batchesOfRun(snapshot.developmentBatches, run);
    const takenBack = mistakenShots(snapshot.dispositions);
    if (editor?.runId === run.id) {
      editor.follow(run, batches, takenBack);
      return;
    }
    const formName = `development-run.v1 ${run.id}`;
    const opened = createRunEditor(
      { run, batches, takenBack, kept: unsaved.read(formName) },
      {
        save: (change) => requireDone(workbench, workbench.do.saveRun(change)),
        confirmBatch: (...given) => requireDone(workbench, workbench.do.confirmBatch(...given)),
        keep: (typed) => unsaved.keep(formName, typed),
      },
    );
    store.setState({ editor: opened });
  }

  return {
    ...store,
    follow,
    /** Whether the run that lies open holds something that isn't saved. Elsewhere it keeps nobody. */
    isPending: (): boolean =>
      workbench.getState().route.view === 'run' && store.getState().editor?.isPending() === true,
  };
}

export type RunEditors = ReturnType<typeof createRunEditors>;
