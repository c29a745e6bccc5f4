import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../../core/core-context';
import type { LocalData } from '../../../document/local-data';
import { rifleOfLoad } from '../../../records/names/former-records';
import { nameAmong } from '../../../records/names/name-among';
import { Button, buttonStyles } from '../../../ui/Button';
import { DropdownField } from '../../../ui/DropdownField';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { batchName, formLine } from '../../book/card-texts';
import { loadOfPhoto, loadsInUse, photoDestinations } from '../../book/lists';
import { otherLoadOnSheet } from '../../book/load-on-sheet';
import { findWaitingSheet } from '../../book/waiting-sheets';
import { notToFire } from '../../editor/batch-notices';
import { type ReloadPhotoDraft, rowsForReloadPhotoDraft } from '../../photo/draft';
import { isFormUnmatched } from '../../photo/extraction-outcome';
import { createReloading } from '../../reloading';
import { knownWorksheets } from '../../worksheet/settings';
import type { ItemActions } from '../item-actions';
import { reloadingStyles as styles } from '../styles';
import { ReloadPhotoReview } from './ReloadPhotoReview';
import { ReloadPhotoTableEditor } from './ReloadPhotoTableEditor';

interface PhotoDraftProps extends ItemActions {
  draft: ReloadPhotoDraft;
  document: LocalData;
}

/** The photo that is worked on, from its reading to its batch. */
export function PhotoDraft({ draft, document, onLifecycle }: PhotoDraftProps) {
  const book = useSubject(createReloading);
  const isBusy = useStore(book.busy) !== null;
  const discard = () => onLifecycle({ kind: 'reloadPhotoDraft', id: draft.id }, 'trash');
  if (isFormUnmatched(draft)) {
    return <FormFallback document={document} draft={draft} isBusy={isBusy} onDiscard={discard} />;
  }
  const rows = rowsForReloadPhotoDraft(draft);
  // A worksheet's photo has no table of its own.
  const showsTable = !draft.worksheetExtraction && (!draft.worksheetTemplate || rows.length > 0);
  return (
    <>
      <ReloadPhotoReview
        busy={isBusy}
        draft={draft}
        onDiscard={discard}
        onRetry={() => void book.photo.retry()}
      />
      {draft.worksheetExtraction && (
        <WorksheetProposal
          document={document}
          draft={draft}
          isBusy={isBusy}
          rowCount={draft.worksheetExtraction.rows.length}
        />
      )}
      {showsTable && <PhotoTable document={document} draft={draft} isBusy={isBusy} />}
    </>
  );
}

interface DraftPartProps {
  document: LocalData;
  draft: ReloadPhotoDraft;
  isBusy: boolean;
}

interface WorksheetProposalProps extends DraftPartProps {
  rowCount: number;
}

function WorksheetProposal({ document, draft, isBusy, rowCount }: WorksheetProposalProps) {
  const book = useSubject(createReloading);
  const { chosen } = photoDestinations(document, useStore(book));
  const sheet = findWaitingSheet(document, draft.id);
  const notice = sheet && notToFire(sheet, document);
  return (
    <View style={cardStyles.recordCard}>
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        Reusable worksheet proposal
      </Text>
      <Text style={textStyles.cardBody}>
        {rowCount} handwritten rows found. Raw text and confidence are preserved. Nothing counts in the
        statistics until you approve or correct it.
      </Text>
      <Text aria-live="polite" style={textStyles.cardBody}>
        {chosen
          ? `They go into ${batchName(chosen, document)}, beside what it holds. For a batch of their own press NEW BATCH under “Photo destination”.`
          : `They make a new batch of ${loadOfPhoto(document, draft)?.name ?? 'the active load'}.`}
      </Text>
      {notice && <Text style={styles.notice}>{notice}</Text>}
      <LoadOfPhoto document={document} draft={draft} />
      <Button
        disabled={isBusy || draft.status !== 'review'}
        label="IMPORT INTO ONE BATCH FOR REVIEW"
        onPress={book.photo.importWorksheetPhotoIntoBatch}
      />
    </View>
  );
}

/** Whose rounds they are: the photo may have been taken while another load was in use. */
function LoadOfPhoto({ document, draft }: Omit<DraftPartProps, 'isBusy'>) {
  const { photo } = useSubject(createReloading);
  const load = loadOfPhoto(document, draft);
  const loads = loadsInUse(document);
  const other = load && otherLoadOnSheet(document, draft, load);
  if (!load || loads.length < 2) return null;
  return (
    <>
      {other && (
        <Text style={styles.notice}>
          {`The sheet says ${other.sign}, but its rounds would go to ${nameAmong('load', load, document)}. Choose their load here.`}
        </Text>
      )}
      <DropdownField
        choices={loads.map((each) => ({
          value: each.id,
          label: `${nameAmong('load', each, { loads, settings: document.settings })} · ${rifleOfLoad(document, each.id)}`,
        }))}
        label="Load of these rounds"
        onChange={(chosen) => photo.moveTo(loads.find(({ id }) => id === chosen)!)}
        value={load.id}
      />
    </>
  );
}

function PhotoTable({ document, draft, isBusy }: DraftPartProps) {
  const { photo, exportPhotoTable } = useSubject(createReloading);
  const isInert = isBusy || draft.status !== 'review';
  const cannotExport = isBusy || rowsForReloadPhotoDraft(draft).length === 0;
  return (
    <>
      <ReloadPhotoTableEditor
        disabled={isInert}
        draft={draft}
        onAddRow={photo.addRow}
        onCellChange={photo.editCell}
        onDeleteRow={photo.removeRow}
      />
      <LoadOfPhoto document={document} draft={draft} />
      <View style={buttonStyles.buttonRow}>
        <Button
          disabled={isInert}
          label="SAVE LEGACY PHOTO ROWS"
          onPress={photo.saveTable}
          style={buttonStyles.buttonGrow}
        />
        <Button
          disabled={cannotExport}
          label="XLSX"
          onPress={() => void exportPhotoTable('xlsx')}
          variant="secondary"
        />
        <Button
          disabled={cannotExport}
          label="PDF"
          onPress={() => void exportPhotoTable('pdf')}
          variant="secondary"
        />
      </View>
    </>
  );
}

interface FormFallbackProps extends DraftPartProps {
  onDiscard: () => void;
}

/** For a photo whose code names none of the known forms: the user says which one it shows. */
function FormFallback({ document, draft, isBusy, onDiscard }: FormFallbackProps) {
  const { photo } = useSubject(createReloading);
  const { worksheetTemplate: chosen } = draft;
  const hasNoOther = knownWorksheets(document).length < 2;
  return (
    <View style={cardStyles.recordCard}>
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        Form identification required
      </Text>
      <Text accessibilityRole="alert" style={cardStyles.rejected}>
        TallowVane could not read or match this form's QR. No values have been imported. Use this compact
        fallback only after checking the printed form.
      </Text>
      <Text aria-live="polite" style={textStyles.cardBody}>
        Selected fallback: {chosen ? formLine(chosen) : 'Unknown form · R- · INDIVIDUAL ROUNDS'}
      </Text>
      <Text style={textStyles.smallMuted}>
        Fields: {chosen ? chosen.fields.map(({ label }) => label).join(' · ') : 'No stored field list'}
      </Text>
      <View style={buttonStyles.buttonRow}>
        <Button
          disabled={isBusy || hasNoOther}
          label="PREVIOUS FORM"
          onPress={() => photo.chooseForm(-1)}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
        <Button
          disabled={isBusy || hasNoOther}
          label="NEXT FORM"
          onPress={() => photo.chooseForm(1)}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
      </View>
      <Button
        disabled={isBusy || !chosen}
        label="EXTRACT WITH SELECTED FORM"
        onPress={() => void photo.readWithChosenForm()}
      />
      <Button
        disabled={isBusy}
        label="DELETE (MOVE PHOTO DRAFT TO TRASH)"
        onPress={onDiscard}
        variant="ghost"
      />
    </View>
  );
}
