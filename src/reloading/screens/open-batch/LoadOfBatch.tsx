/*
 * Names the load that the batch belongs to, says so when a different load is in use, and offers
 * the other loads to move the batch to. The batch's id and load come from the editor, everything
 * about loads from the document, and a choice goes to moveToLoad of the reloading subject.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../../core/core-context';
import { activeLoad } from '../../../records/active-pair';
import type { LoadProfile } from '../../../records/record-types';
import { Button } from '../../../ui/Button';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { textStyles } from '../../../ui/styles/text';
import { findBatchRow } from '../../batch/stored-batches';
import { loadsInUse } from '../../book/lists';
import { isLoadChanged, loadBesideOthers, loadOfBatch } from '../../book/load-names';
import type { BatchEditor } from '../../editor/batch-editor';
import { createReloading } from '../../reloading';

/** For which load the batch is, with the way to the right one: all that was entered goes along. */
export function LoadOfBatch({ editor, isLocked }: { editor: BatchEditor; isLocked: boolean }) {
  const { moveToLoad } = useSubject(createReloading);
  const [isOpen, setOpen] = useState(false);
  const { id, loadId } = useStore(editor, ({ batch }) => batch);
  // The whole document is taken, since the row, the load in use, the list and the names are all
  // worked out from it.
  const document = useDocument((latest) => latest);
  // The row may be missing, or still name another load than the editor does. Its own wording of
  // the load is used only if both agree on the load and that load has changed; otherwise the
  // load's present name is shown.
  const row = findBatchRow(document, id);
  const inUse = activeLoad(document);
  // The batch's own load is left out, so with no other load there is no button to change it.
  const others = loadsInUse(document).filter((load) => load.id !== loadId);
  function choose(load: LoadProfile) {
    setOpen(false);
    moveToLoad(id, load);
  }
  return (
    <View style={{ gap: 8, marginBottom: 8 }}>
      <Text style={[textStyles.cardBody, { fontWeight: '700' }]}>
        {row?.loadId === loadId && isLoadChanged(document, row)
          ? loadOfBatch(document, row)
          : `Load: ${loadBesideOthers(document, loadId)}`}
      </Text>
      {inUse && inUse.id !== loadId && (
        <Text style={textStyles.cardBody}>
          {`${loadBesideOthers(document, inUse.id)} is the load in use. You find this batch in MY WORKSPACE, or here under its own load.`}
        </Text>
      )}
      {others.length > 0 && (
        <Button
          compact
          disabled={isLocked}
          label={isOpen ? 'KEEP THIS LOAD' : 'CHANGE THE LOAD'}
          onPress={() => setOpen(!isOpen)}
          variant="ghost"
        />
      )}
      {isOpen && (
        <FewAtFirst items={others}>
          {(load) => (
            <Button
              key={load.id}
              label={loadBesideOthers(document, load.id)}
              onPress={() => choose(load)}
              variant="secondary"
            />
          )}
        </FewAtFirst>
      )}
    </View>
  );
}
