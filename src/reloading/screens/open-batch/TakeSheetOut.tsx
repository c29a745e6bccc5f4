import { useMemo } from 'react';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../../core/core-context';
import { Button } from '../../../ui/Button';
import { photosOnPage } from '../../photo/taken-out';
import { createReloading } from '../../reloading';
import { useEditedBatch, useIsLocked } from './BatchForm';

/** The way back for whoever has put the photo of a sheet into the wrong batch. */
export function TakeSheetOut({ pageIndex }: { pageIndex: number }) {
  const { documents } = useCore();
  const { photo } = useSubject(createReloading);
  const { editor } = useEditedBatch();
  const files = useStore(editor, ({ batch }) => batch.artifactRefs);
  const isLocked = useIsLocked();
  // Which photo has filled the page stays so, whatever is corrected there.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the batch gets another photo by its files.
  const latest = useMemo(
    () => photosOnPage(documents.latest(), editor.getState().batch, pageIndex).at(-1),
    [documents, editor, pageIndex, files],
  );
  if (!latest) return null;
  return (
    <Button
      disabled={isLocked}
      label={`SHEET ${pageIndex} IS OF ANOTHER BATCH`}
      onPress={() => photo.takeOut(editor.getState().batch.id, latest.id)}
      variant="ghost"
    />
  );
}
