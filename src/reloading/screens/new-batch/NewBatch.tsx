import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../../core/core-context';
import { createUnsavedForms } from '../../../core/unsaved-forms';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile } from '../../../records/record-types';
import { textStyles } from '../../../ui/styles/text';
import { begunQuickForms } from '../../book/kept-quick-forms';
import { currentReloadPhotoDraft, loadOfQuickForm, openPhotoDrafts } from '../../book/lists';
import { isFormUnmatched } from '../../photo/extraction-outcome';
import { createReloading } from '../../reloading';
import { currentWorksheet, knownWorksheets } from '../../worksheet/settings';
import type { ItemActions } from '../item-actions';
import { reloadingStyles as styles } from '../styles';
import { useScrolledTo } from '../use-scrolled-to';
import { CurrentForm, PhotoDestination } from './CurrentForm';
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
  const desk = useStore(book);
  const template = currentWorksheet(document);
  const draft = currentReloadPhotoDraft(document, desk);
  const quickLoad = loadOfQuickForm(document, desk) ?? load;
  const more = openPhotoDrafts(document, desk).length - 1;
  const photo = useScrolledTo(draft?.id ?? null, draft?.id === desk.selectedPhotoDraftId);
  const quickForm = useScrolledTo(desk.quickFormLoadId, desk.quickFormLoadId !== '');
  // Only a photo with values to look at comes first: there are more sheets, or a better photo of this one.
  const isFree = draft?.status !== 'review' || isFormUnmatched(draft);
  const isBegun = begunQuickForms(useSubject(createUnsavedForms)).length > 0;
  return (
    <>
      <ReloadWorksheetBuilder
        disabled={useStore(book.busy) !== null}
        initialTemplate={template}
        known={knownWorksheets(document)}
        key={`${template.id} ${template.revision}`}
        onCreateBatch={book.createBatchFromBuilder}
        onPrint={(result) => void book.printWorksheet(result, false)}
        onSharePdf={(result) => void book.printWorksheet(result, true)}
      />
      <CurrentForm template={template} />
      <PhotoDestination document={document} />
      {draft && (
        <View ref={photo} style={styles.page}>
          <PhotoDraft document={document} draft={draft} {...actions} />
          {more > 0 && <Text style={textStyles.smallMuted}>More photos after this one: {more}</Text>}
        </View>
      )}
      {(isFree || isBegun) && (
        <View ref={quickForm}>
          <QuickBatchForm inUse={load} key={quickLoad.id} load={quickLoad} />
        </View>
      )}
      {isFree && <PhotoImport />}
    </>
  );
}
