import type { DocumentStore } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { remembered } from '../../shared/remembered';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { partsOf } from '../batch/loaded-with';
import { type HeldRecipe, otherRecipeNotice, recipeOf } from '../batch/seen-recipe';
import { withRecordBatch } from '../batch/stored-batches';
import type { BatchEditor, BatchEditorPorts } from '../editor/batch-editor';
import type { Desk } from './desk';

/** A batch that was opened on an empty form. Whoever closes it without an entry has begun nothing, so it isn't stored before. */
export interface BegunBatch {
  batch: ReloadRecordBatch;
  held: HeldRecipe;
  isStored: boolean;
}

export function beginBatch(batch: ReloadRecordBatch, load: LoadProfile): BegunBatch {
  const recipe = recipeOf(load);
  return { batch, held: { recipe, compared: recipe }, isStored: false };
}

export const isNotStored = (begun: BegunBatch | null, batchId: string): boolean =>
  begun?.batch.id === batchId && !begun.isStored;

/** What to ask of a batch that is being filled while its load has become another recipe. */
export function recipeQuestion(begun: BegunBatch | null, batchId: string, { loads }: LocalData): string {
  const load = begun?.batch.id === batchId && loads.find(({ id }) => id === begun.batch.loadId);
  return load ? otherRecipeNotice(begun.held, recipeOf(load)) : '';
}

/** The editor of a begun batch: to it, the batch is stored already; its first entry makes that true. */
export function editorOfBegun(
  { batch, held }: BegunBatch,
  documents: DocumentStore,
  desk: Desk,
  create: (documents: BatchEditorPorts['documents']) => BatchEditor,
): BatchEditor {
  let isStored = false;
  const withBatch = remembered((document: LocalData) =>
    withRecordBatch(document, batch, partsOf(held.recipe)),
  );
  const seen = (document: LocalData) => (isStored ? document : withBatch(document));
  const editor = create({
    subscribe: documents.subscribe,
    latest: () => seen(documents.latest()),
    commit: documents.commit,
  });
  const stopWaiting = editor.subscribe(({ save }) => {
    if (!save.dirty) return;
    stopWaiting();
    isStored = true;
    documents.update(withBatch);
    const { begun } = desk.getState();
    if (begun?.batch === batch) desk.setState({ begun: { ...begun, isStored } });
  });
  return editor;
}
