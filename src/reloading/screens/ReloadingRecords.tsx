/*
 * Draws the page for batches of the active load, taking stored rows from the document and open or
 * edited ones from the shared reloading book. A batch opened for entry takes over the whole page
 * if its editor belongs here; otherwise the review, the form for a new batch, the lists and the
 * trash stand beneath one another. Without an active load the middle asks for one, while batches
 * of archived loads and the trash are still rendered. The item actions are passed through
 * unchanged to the parts that need them.
 */
import { useEffect, useMemo } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { activeLoad } from '../../records/active-pair';
import { ChoosePair } from '../../records/screens/ChoosePair';
import { Button } from '../../ui/Button';
import { Empty } from '../../ui/Empty';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { useFormPage } from '../../ui/form/FormPage';
import { QuietLine } from '../../ui/QuietLine';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { Title } from '../../ui/Title';
import type { ReloadBatchRow } from '../batch/batch-row';
import { nameOfBatch } from '../book/card-texts';
import { activeBatches, batchesPutAway, photoDestinations } from '../book/lists';
import { bareLoadOfBatch, loadOfBatch } from '../book/load-names';
import type { BatchEditor } from '../editor/batch-editor';
import { createReloading } from '../reloading';
import { BatchCard } from './BatchCard';
import { BegunBatches } from './BegunBatches';
import type { ItemActions } from './item-actions';
import { BegunWithoutLoad } from './new-batch/BegunQuickBatches';
import { NewBatch } from './new-batch/NewBatch';
import { ReloadBatchEntry } from './open-batch/ReloadBatchEntry';
import { ReloadBatchReview } from './open-batch/ReloadBatchReview';
import { PhotosElsewhere } from './PhotosElsewhere';
import { reloadingStyles as styles } from './styles';
import { TrashedBatches, TrashedPhotoReviews } from './Trash';
import { useScrolledTo } from './use-scrolled-to';

interface ReloadingRecordsProps extends ItemActions {
  /**
   * While false, the review is not mounted, but the rest of the page still renders.
   */
  shown: boolean;
}

/** The batch book of the active load. */
export function ReloadingRecords({ shown, ...actions }: ReloadingRecordsProps) {
  const document = useDocument((latest) => latest);
  const book = useSubject(createReloading);
  // Subscribing to the book redraws the page when its state changes. The plain calls to editorOf
  // and editedBatches below rely on this for fresh answers.
  const desk = useStore(book);
  const { leaveSavedBatch } = book;
  // The effect does nothing on showing; it only hands React leaveSavedBatch as its cleanup. That
  // runs when the page goes from shown to hidden, or unmounts while shown. A page that was never
  // shown returns undefined and leaves nothing.
  useEffect(() => (shown ? leaveSavedBatch : undefined), [shown, leaveSavedBatch]);
  const { entryBatchId, reviewBatchId } = desk;
  const load = activeLoad(document);
  const putAway = useMemo(() => batchesPutAway(document), [document]);
  // Gives the editor of an open batch only if that batch belongs on this page, so the id may stay
  // set in the book while nothing is drawn for it. With neither an editor nor a load, the first
  // test compares undefined with undefined and passes, yet the result is still undefined.
  const ofPage = (batchId: string | null) => {
    const editor = book.editorOf(batchId);
    // One match is enough: the batch is of the active load, its load is put away, or it was opened
    // beside the load that is active now. For example, a batch of load B opened beside A shows
    // while A is active; after a switch to C all three tests fail, unless B is put away.
    const isHere =
      editor?.getState().batch.loadId === load?.id ||
      putAway.some(({ id }) => id === batchId) ||
      desk.openedBesideLoadId === document.activeLoadId;
    return isHere ? editor : undefined;
  };
  // These hooks must stay above the early return below, because React needs the same hooks in the
  // same order on each render. The first ref goes on whichever root view is drawn, the second on
  // the list of saved batches.
  const top = useScrolledTo(entryBatchId);
  const list = useScrolledTo(reviewBatchId);
  const page = useFormPage();
  // Entry comes before review: while this editor is found, the review and all lists are left out.
  // The key on DirectEntry mounts it afresh for another batch, so no local state carries over.
  const entered = ofPage(entryBatchId);
  if (entered) {
    return (
      <View ref={top}>
        <DirectEntry editor={entered} key={entryBatchId} />
      </View>
    );
  }
  const batches = activeBatches(document);
  // Keeps a changed batch from getting two cards, since those of the active load and of archived
  // loads have their own lists below. The includes calls compare object references, so a row is
  // dropped only if the lists hold the very same object.
  const editedElsewhere = book
    .editedBatches()
    .filter((row) => isPersonalItemVisible(row) && !batches.includes(row) && !putAway.includes(row));
  const { chosen, next } = photoDestinations(document, desk);
  // A row that is both chosen and next is marked 'photo', because the chosen one is tested first.
  // Rows that are neither get undefined.
  const photoFor = (row: ReloadBatchRow) =>
    row === chosen ? 'photo' : row === next ? 'next photo' : undefined;
  return (
    <View ref={top} style={styles.page}>
      {shown && <Review editor={ofPage(reviewBatchId)} key={reviewBatchId} />}
      <BegunBatches document={document} />
      {editedElsewhere.length > 0 && (
        <Section accent="orange" eyebrow="NOT SAVED YET" title="Changed batches of other loads">
          {editedElsewhere.map((row) => (
            <BatchCard key={row.id} loadName={loadOfBatch(document, row)} row={row} {...actions} />
          ))}
        </Section>
      )}
      {!load && (
        <>
          <BegunWithoutLoad />
          <ChoosePair text="Batches belong to a load. Choose one to see its batches or log a new one." />
        </>
      )}
      {load && (
        <>
          <Heading
            batchCount={batches.length}
            onShowBatches={() => list.current && page?.scrollTo(list.current)}
          />
          <NewBatch document={document} load={load} {...actions} />
          <View ref={list} style={styles.page}>
            {batches.length === 0 ? (
              <Empty text="No reloading batches for this load yet." />
            ) : (
              <QuietLine
                lines={2}
                texts={[
                  'PHOTO TARGET: the next photo of a worksheet goes into that batch. No shot target is meant.',
                ]}
              />
            )}
            <FewAtFirst items={batches}>
              {(row) => <BatchCard key={row.id} photo={photoFor(row)} row={row} {...actions} />}
            </FewAtFirst>
          </View>
        </>
      )}
      {putAway.length > 0 && (
        <Section eyebrow="LOADS PUT AWAY" title="Batches of archived loads">
          <FewAtFirst few={3} items={putAway}>
            {(row) => (
              <BatchCard
                key={row.id}
                loadName={bareLoadOfBatch(document, row) || 'Deleted load'}
                row={row}
                {...actions}
              />
            )}
          </FewAtFirst>
        </Section>
      )}
      <PhotosElsewhere document={document} {...actions} />
      <TrashedBatches document={document} {...actions} />
      <TrashedPhotoReviews document={document} {...actions} />
    </View>
  );
}

interface HeadingProps {
  /**
   * Zero leaves the button out, as there is no list to go to; three gives "SAVED: 3 ▼".
   */
  batchCount: number;
  /**
   * Does nothing if the list is not mounted or no form page surrounds the screen.
   */
  onShowBatches: () => void;
}

/** The batches lie beneath all that a new one can begin with. */
const Heading = ({ batchCount, onShowBatches }: HeadingProps) => (
  <View style={styles.headingRow}>
    <View style={styles.headingCopy}>
      <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>TRACEABLE LOT</Text>
      <Title accessibilityRole="header" style={styles.heading}>
        Log a reloading batch
      </Title>
    </View>
    {batchCount > 0 && (
      <Button
        accessibilityLabel="Go to the saved batches"
        label={`SAVED: ${batchCount} ▼`}
        onPress={onShowBatches}
        variant="ghost"
      />
    )}
  </View>
);

function DirectEntry({ editor }: { editor: BatchEditor }) {
  const { closeBatch } = useSubject(createReloading);
  // Selects only the name, so this subscription redraws the section when the name changes and not
  // at each other edit of the batch.
  const name = useStore(editor, ({ batch }) => nameOfBatch(batch));
  return (
    <Section eyebrow="DIRECT ENTRY" title={`Batch ${name}`}>
      <ReloadBatchEntry editor={editor} onClose={closeBatch} />
    </Section>
  );
}

/**
 * Takes undefined so that the page can pass on the answer of ofPage as it is; then nothing is
 * drawn. The hook runs before that choice, which keeps the hook order steady.
 */
function Review({ editor }: { editor: BatchEditor | undefined }) {
  const { closeBatch } = useSubject(createReloading);
  return editor ? <ReloadBatchReview editor={editor} onClose={closeBatch} /> : null;
}
