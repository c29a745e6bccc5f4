/*
 * Lists trashed batches and trashed photo reviews in two sections, each of which vanishes when it
 * has nothing to show. Both turn their rows into the same card, giving it a title, a line of facts
 * and a reference made of kind and id. The card's buttons hand that reference to the actions
 * received from the caller; nothing here changes the document itself. A row therefore leaves the
 * list only when the caller passes a document without it in the trash.
 */
import { Text, View } from 'react-native';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { linkedName } from '../../records/names/former-records';
import { Button, buttonStyles } from '../../ui/Button';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { recordBatchOf } from '../batch/stored-batches';
import { batchName } from '../book/card-texts';
import { trashedBatches, trashedPhotoDrafts } from '../book/lists';
import { contentsText } from '../book/namesakes';
import type { ItemActions } from './item-actions';

/**
 * Each section takes the document for itself and spreads the remaining props, the actions, onto
 * its cards.
 */
interface TrashProps extends ItemActions {
  document: LocalData;
}

/**
 * The line joins the loading date, the contents and the display number. A row without a recorded
 * batch yields undefined for the number, which is then left out.
 */
export function TrashedBatches({ document, ...actions }: TrashProps) {
  const batches = trashedBatches(document);
  if (batches.length === 0) return null;
  return (
    <Section eyebrow="RELOADING BATCH TRASH" title="Restore or permanently delete batches">
      <Text style={textStyles.cardBody}>
        Trashed batches are excluded from active reloading lists. Their immutable links and audit snapshots
        remain intact after permanent deletion.
      </Text>
      <FewAtFirst items={batches}>
        {(row) => (
          <TrashedItem
            key={row.id}
            line={described(row.loadedAt, contentsText(row), recordBatchOf(row)?.displayNumber)}
            restoreLabel="RESTORE BATCH"
            target={{ kind: 'reloadBatch', id: row.id }}
            title={batchName(row, document)}
            {...actions}
          />
        )}
      </FewAtFirst>
    </Section>
  );
}

/**
 * The title takes the first ten characters of createdAt, which in an ISO timestamp are the date
 * without the time. The load is named through the document by its id, since the draft holds only
 * the link.
 */
export function TrashedPhotoReviews({ document, ...actions }: TrashProps) {
  const drafts = trashedPhotoDrafts(document);
  if (drafts.length === 0) return null;
  return (
    <Section eyebrow="PHOTO REVIEW TRASH" title="Recover or permanently delete photo drafts">
      <Text style={textStyles.cardBody}>
        Trashed photo reviews are excluded from active reloading. Restore one to continue, or review a
        permanent deletion that retains linked historical evidence.
      </Text>
      <FewAtFirst items={drafts}>
        {({ id, loadId, status, createdAt }) => (
          <TrashedItem
            key={id}
            line={described(linkedName(document, 'load', loadId), status)}
            restoreLabel="RESTORE PHOTO REVIEW"
            target={{ kind: 'reloadPhotoDraft', id }}
            title={`Photo review · ${createdAt.slice(0, 10)}`}
            {...actions}
          />
        )}
      </FewAtFirst>
    </Section>
  );
}

/**
 * Drops undefined and empty facts before joining, so no separator is left dangling: 'a', undefined
 * and '12' become 'a · 12'. With no facts left the result is an empty string.
 */
const described = (...facts: (string | undefined)[]): string => facts.filter(Boolean).join(' · ');

interface TrashedItemProps extends ItemActions {
  title: string;
  line: string;
  restoreLabel: string;
  /**
   * Both buttons use this one reference. Its kind must fit the list the id came from, as the id
   * alone does not say whether a batch or a photo draft is meant.
   */
  target: PersonalItemRef;
}

/**
 * Neither button asks for confirmation here; a press goes straight to the action, so any question
 * has to be put by whoever supplies onPermanentDelete.
 */
const TrashedItem = ({ title, line, restoreLabel, target, ...actions }: TrashedItemProps) => (
  <View style={cardStyles.recordCard}>
    <Text accessibilityRole="header" style={textStyles.cardTitle}>
      {title}
    </Text>
    <Text style={textStyles.smallMuted}>{line}</Text>
    <View style={buttonStyles.buttonRow}>
      <Button
        label={restoreLabel}
        onPress={() => actions.onLifecycle(target, 'restore')}
        style={buttonStyles.buttonGrow}
        variant="secondary"
      />
      <Button
        label="DELETE PERMANENTLY"
        onPress={() => actions.onPermanentDelete(target)}
        style={buttonStyles.buttonGrow}
        variant="danger"
      />
    </View>
  </View>
);
