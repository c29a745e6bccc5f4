import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../../core/core-context';
import type { LocalData } from '../../../document/local-data';
import { ChoiceGroup } from '../../../ui/form/ChoiceGroup';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { batchName, formLine } from '../../book/card-texts';
import { currentReloadPhotoDraft, formOfNextPhoto, loadOfPhoto, photoDestinations } from '../../book/lists';
import { createReloading } from '../../reloading';
import { currentWorksheet } from '../../worksheet/settings';
import { isSameReloadWorksheet, type ReloadWorksheetTemplate } from '../../worksheet/template';

/** The form that the next sheet is printed from and the next photo should show. */
export const CurrentForm = ({ template }: { template: ReloadWorksheetTemplate }) => (
  <View style={cardStyles.recordCard}>
    <Text accessibilityRole="header" style={textStyles.cardTitle}>
      Current form
    </Text>
    <Text style={textStyles.cardBody}>
      {formLine(template)} · {template.fields.length} selected measurements
    </Text>
    <Text style={textStyles.smallMuted}>
      Older revisions remain stored in the background and are selected automatically from the QR on a
      photographed form.
    </Text>
  </View>
);

const MOST_OFFERED = 4;

/** The batch that the values of a photo go into. */
export function PhotoDestination({ document }: { document: LocalData }) {
  const book = useSubject(createReloading);
  const desk = useStore(book);
  const { batches, chosen, next } = photoDestinations(document, desk);
  const form = formOfNextPhoto(document, desk);
  const waiting = currentReloadPhotoDraft(document, desk);
  const load = waiting && loadOfPhoto(document, waiting);
  const whyNot = load && load.id !== next?.loadId ? `is for ${load.name}` : 'shows another form';
  return (
    <View style={cardStyles.recordCard}>
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        Photo destination
      </Text>
      <Text aria-live="polite" style={textStyles.cardBody}>
        {chosen
          ? `Selected: ${batchName(chosen, document)}`
          : 'No batch selected. TallowVane will create one batch when you import the worksheet.'}
      </Text>
      {next && next !== chosen && (
        <Text aria-live="polite" style={textStyles.cardBody}>
          {`The next photo goes into ${batchName(next, document)}. The one that waits here ${whyNot}, so it can’t go there.`}
        </Text>
      )}
      {!isSameReloadWorksheet(form, currentWorksheet(document)) && (
        <Text style={textStyles.cardBody}>The next photo should show its form: {formLine(form)}.</Text>
      )}
      <ChoiceGroup
        fullName="Photo destination"
        onChange={(id) => (id ? book.choosePhotoTarget(id) : book.chooseNewBatch())}
        options={[
          { value: '', label: 'NEW BATCH' },
          ...batches
            .slice(0, MOST_OFFERED)
            .map((row) => ({ value: row.id, label: batchName(row, document) })),
        ]}
        value={chosen?.id ?? ''}
      />
    </View>
  );
}
