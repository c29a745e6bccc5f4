/*
 * Shows one stored batch in a list: its name and lines, then what speaks against its bullet or its
 * charge, then what is unsaved, and last the buttons. The texts are worked out from the row and
 * the current document by helpers, and an empty text means that its part isn't drawn. The card
 * changes nothing itself: opening and choosing the photo target go to the reloading subject, and
 * editing and trashing go to the handlers it is given.
 */
import { Text, View } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import { Button, buttonStyles } from '../../ui/Button';
import { QuietLine } from '../../ui/QuietLine';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import type { ReloadBatchRow } from '../batch/batch-row';
import { loadSince } from '../batch/load-since';
import { otherBulletText } from '../batch/loaded-with';
import { batchCardTexts, batchName } from '../book/card-texts';
import { comparedAtBatch, lackAtBatch } from '../editor/batch-notices';
import { createReloading } from '../reloading';
import type { ItemActions } from './item-actions';
import { MaximumNotice } from './MaximumNotice';
import { reloadingStyles as styles } from './styles';

/**
 * Both optional values change what is drawn: photo adds the line about the photo target, and
 * loadName adds a line on top and takes away the button that would make this batch the target.
 */
interface BatchCardProps extends ItemActions {
  row: ReloadBatchRow;
  /** The one whose values go into it. */
  photo?: 'photo' | 'next photo';
  /** Of a batch whose load isn't the active one: its rounds can be read and written, but take no photos. */
  loadName?: string;
}

export function BatchCard({ row, photo, loadName, onLifecycle, onEdit }: BatchCardProps) {
  const { openBatch, choosePhotoTarget, hasUnsavedEdits } = useSubject(createReloading);
  // Without opensFor neither the open button nor the photo target button is drawn; 'review' only
  // changes the label of the first, and both labels lead to openBatch.
  const { lines, notes, opensFor } = batchCardTexts(row);
  const title = useDocument((document) => batchName(row, document));
  // If the load's bullet is among the changes that loadSince reports as followed, this stays
  // empty, so the same bullet isn't brought up twice on one card. Otherwise the row is compared
  // with its load, which is undefined when the document no longer has it. An empty text hides the
  // notice together with its correction button.
  const otherBullet = useDocument(({ loads }) =>
    loadSince(row, loads)?.followed.includes('bullet')
      ? '' // Asked about below.
      : otherBulletText(
          row,
          loads.find(({ id }) => id === row.loadId),
        ),
  );
  const compared = useDocument((document) => comparedAtBatch(row, document));
  const lack = useDocument((document) => lackAtBatch(row, document));
  // Empty texts drop out, so the quiet line appears only if at least one is left: '', a lack and
  // '' give one text.
  const told = [compared, lack, notes].filter(Boolean);
  return (
    <View style={cardStyles.recordCard} testID={`reload-batch-${row.id}`}>
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        {title}
      </Text>
      {[...(loadName ? [loadName] : []), ...lines].map((line) => (
        <Text key={line} style={textStyles.cardBody}>
          {line}
        </Text>
      ))}
      {otherBullet !== '' && (
        <>
          <Text style={[styles.notice, { marginBottom: 8 }]}>{otherBullet}</Text>
          <Button
            compact
            label="CORRECT THEIR BULLET"
            onPress={() => onEdit({ kind: 'reloadBatch', id: row.id })}
            variant="ghost"
          />
        </>
      )}
      <MaximumNotice batchId={row.id} />
      {told.length > 0 && <QuietLine lines={3} texts={told} />}
      {hasUnsavedEdits(row.id) && (
        <Text style={styles.unsaved}>UNSAVED CHANGES · Open the batch to save them.</Text>
      )}
      {!!photo && (
        <Text style={styles.saved}>{`PHOTO TARGET · The ${photo}’s values go into this batch.`}</Text>
      )}
      {opensFor && (
        <View style={buttonStyles.buttonRow}>
          <Button
            label={opensFor === 'review' ? 'REVIEW PHOTO VALUES' : 'EDIT IN APP'}
            onPress={() => openBatch(row.id)}
            style={buttonStyles.buttonGrow}
          />
          {!loadName && (
            <Button
              label="PHOTO TARGET"
              onPress={() => choosePhotoTarget(row.id)}
              style={buttonStyles.buttonGrow}
              variant="secondary"
            />
          )}
        </View>
      )}
      <Button
        label="DELETE BATCH (MOVE TO TRASH)"
        onPress={() => onLifecycle({ kind: 'reloadBatch', id: row.id }, 'trash')}
        variant="ghost"
      />
    </View>
  );
}
