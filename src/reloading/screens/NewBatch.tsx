/*
 * Puts the ways to a new batch on one page: the worksheet builder, the form in use, where photos
 * go, and then either the photo draft at hand or the quick form with the photo import. The
 * template comes from the document, and the draft from the document together with the state of the
 * book.
 */
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { currentReloadPhotoDraft } from '../book/lists';
import { createReloading } from '../reloading';
import { currentWorksheet } from '../worksheet/settings';
import { CurrentForm, PhotoDestination } from './CurrentForm';
import type { ItemActions } from './item-actions';
import { PhotoDraft } from './PhotoDraft';
import { PhotoImport } from './PhotoImport';
import { QuickBatchForm } from './QuickBatchForm';
import { ReloadWorksheetBuilder } from './ReloadWorksheetBuilder';

interface NewBatchProps extends ItemActions {
  document: LocalData;
  load: LoadProfile;
}

/** From a blank form, a few typed values or a photo to a batch. */
export function NewBatch({ document, load, ...actions }: NewBatchProps) {
  const book = useSubject(createReloading);
  // Taken without a selector, so any change in the book's state draws this again; underWay, the
  // photo target and the choice of draft all depend on it.
  const desk = useStore(book);
  const template = currentWorksheet(document);
  const draft = currentReloadPhotoDraft(document, desk);
  // The builder's key holds id and revision, so a template going from revision 2 to 3 mounts a
  // fresh builder that starts from the new one. In printWorksheet the flag is false to print and
  // true to share.
  return (
    <>
      <ReloadWorksheetBuilder
        disabled={desk.underWay !== null}
        initialTemplate={template}
        key={`${template.id} ${template.revision}`}
        onCreateBatch={book.createBatchFromBuilder}
        onPrint={(result) => void book.printWorksheet(result, false)}
        onSharePdf={(result) => void book.printWorksheet(result, true)}
      />
      <CurrentForm template={template} />
      <PhotoDestination batchId={desk.photoTargetBatchId} document={document} />
      {draft ? (
        <PhotoDraft document={document} draft={draft} {...actions} />
      ) : (
        <>
          <QuickBatchForm load={load} />
          <PhotoImport />
        </>
      )}
    </>
  );
}
