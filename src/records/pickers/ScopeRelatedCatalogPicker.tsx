/*
 * Lets the user choose a reticle or turret from the relations found in the scope's own catalogue
 * detail. The list needs no request; pressing a card loads that item's detail, and the reply
 * replaces the list with a review. Only from the review can the item be handed to the caller, as
 * the reply that was loaded. Each request is a run, and a reply or error counts only while its run
 * is the latest. Hiding the picker drops all its state, so it opens on the list the next time.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, ScrollView, Text, View } from 'react-native';
import { errorText } from '../../shared/error-text';
import { latestRun } from '../../shared/latest-run';
import { Button } from '../../ui/Button';
import { Empty } from '../../ui/Empty';
import { FullPage } from '../../ui/FullPage';
import { Pressable } from '../../ui/Pressable';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { Title } from '../../ui/Title';
import { outdoorColors } from '../../ui/theme';
import type { CatalogItemDetail, CatalogItemDetailReply, CatalogRelatedItem } from '../catalog/catalog-types';
import type { CatalogClient } from '../catalog/client';
import { formatCatalogValue } from '../catalog/facts';
import { explicitScopeRelatedItems } from '../catalog/scope-relations';
import { pickerStyles } from './styles';

interface ScopeRelatedCatalogPickerProps {
  visible: boolean;
  /** The scope chosen before, when it came from the catalogue. */
  scopeDetail?: CatalogItemDetail;
  category: 'reticle' | 'turret';
  client: Pick<CatalogClient, 'getCatalogItemDetail'>;
  /** Given the reviewed item as the server sent it; the caller closes the picker. */
  onSelect: (reply: CatalogItemDetailReply) => void;
  /**
   * Called by CANCEL at any time, and by going back while the list is on show; going back from a
   * review returns to the list instead.
   */
  onDismiss: () => void;
  /**
   * Without it the button for a custom part is left out. It is offered only when a scope is given
   * and has no related item.
   */
  onCreateManual?: () => void;
}

/** Picks a reticle or turret among those that the catalogue itself relates to the scope. */
export function ScopeRelatedCatalogPicker({ visible, ...visit }: ScopeRelatedCatalogPickerProps) {
  if (!visible) return null;
  // The key ties the visit's state to the scope and category. When either changes, React mounts a
  // new visit, so an item reviewed for one scope can't be selected for another. Without a scope
  // the first half reads "undefined", which still serves as a key.
  return <RelatedVisit key={`${visit.scopeDetail?.item.key} ${visit.category}`} {...visit} />;
}

export default ScopeRelatedCatalogPicker;

function RelatedVisit({
  scopeDetail,
  category,
  client,
  onSelect,
  onDismiss,
  onCreateManual,
}: Omit<ScopeRelatedCatalogPickerProps, 'visible'>) {
  // latestRun is passed uncalled, so React calls it once for the first render and the same tracker
  // stays for the whole visit. A new one at each render would lose track of the request under way.
  const [runs] = useState(latestRun);
  // Decides which half of the page is shown: null for the list, a reply for its review.
  const [reviewed, setReviewed] = useState<CatalogItemDetailReply | null>(null);
  // Key of the item being loaded, empty when none is. Any other value disables all the cards, and
  // the card with that key shows the spinner.
  const [loadingKey, setLoadingKey] = useState('');
  const [message, setMessage] = useState('');
  // Hands cancel to React as the cleanup, for when the visit closes or its key changes. React
  // calls it as a bare function, so it must work without its object.
  useEffect(() => runs.cancel, [runs]);

  // Loads one item for review. Errors end up in the message, so the caller can leave the promise
  // unawaited.
  async function open(key: string) {
    // Begun before the request, so that the checks after the await can tell whether this run still
    // counts.
    const run = runs.begin();
    setLoadingKey(key);
    // Takes away the error of an earlier try while the new one runs.
    setMessage('');
    try {
      const reply = await client.getCatalogItemDetail(key);
      if (run.isLatest()) setReviewed(reply);
    } catch (error) {
      // The failure of an outdated run is dropped without a word, as its message would concern an
      // item no longer asked for.
      if (!run.isLatest()) return;
      setMessage(errorText(error, 'The published item details could not be loaded. Please try again.'));
    }
    // Reached after success and failure alike. Only the latest run may free the cards; an older
    // one would do so while a newer request is still open.
    if (run.isLatest()) setLoadingKey('');
  }

  // Worked out anew at each render from the scope detail, which may be missing. An empty result
  // has two texts below: without a scope it asks for one, with a scope it says that no relation is
  // published.
  const related = explicitScopeRelatedItems(scopeDetail, category);
  return (
    <FullPage label={`Select published ${category}`} onBack={reviewed ? () => setReviewed(null) : onDismiss}>
      <View style={pickerStyles.page}>
        <View style={pickerStyles.head}>
          <Title accessibilityRole="header" style={pickerStyles.title}>
            SELECT PUBLISHED {category.toUpperCase()}
          </Title>
          <Text style={pickerStyles.cardName}>
            For scope: {scopeDetail?.item.canonicalName ?? 'No scope selected'}
          </Text>
          <Text style={pickerStyles.cardLine}>
            Only explicitly published relationships are listed. Similar names or manufacturers are not treated
            as fitment.
          </Text>
        </View>
        {reviewed ? (
          <RelatedReview category={category} reply={reviewed} />
        ) : (
          <ScrollView
            accessibilityLabel={`Published ${category} choices`}
            contentContainerStyle={pickerStyles.listContent}
            style={pickerStyles.list}
          >
            {related.map((choice) => (
              <RelatedCard
                choice={choice}
                disabled={loadingKey !== ''}
                isLoading={loadingKey === choice.item.key}
                key={choice.item.key}
                onOpen={() => void open(choice.item.key)}
              />
            ))}
            {related.length === 0 && (
              <View aria-live="polite">
                <Empty
                  text={
                    scopeDetail
                      ? `No published ${category} relationship is available for this scope. The catalog does not claim a compatible option.`
                      : `Select and save a published scope first, then choose its related ${category}.`
                  }
                />
              </View>
            )}
            {scopeDetail && related.length === 0 && onCreateManual && (
              <Button label={`ADD CUSTOM ${category.toUpperCase()}`} onPress={onCreateManual} />
            )}
          </ScrollView>
        )}
        <View style={pickerStyles.bar}>
          {message !== '' && (
            <Text aria-live="assertive" style={cardStyles.rejected}>
              {message}
            </Text>
          )}
          {reviewed && (
            <>
              <Button label="USE PUBLISHED ITEM" onPress={() => onSelect(reviewed)} />
              <Button label="BACK TO RELATED OPTIONS" onPress={() => setReviewed(null)} variant="ghost" />
            </>
          )}
          <Button label="CANCEL" onPress={onDismiss} variant="ghost" />
        </View>
      </View>
    </FullPage>
  );
}

interface RelatedCardProps {
  choice: CatalogRelatedItem;
  disabled: boolean;
  /**
   * Set for one card at a time by comparing keys, while `disabled` goes to all the cards at once.
   */
  isLoading: boolean;
  onOpen: () => void;
}

function RelatedCard({ choice: { item, relation }, disabled, isLoading, onOpen }: RelatedCardProps) {
  // The part number comes before the SKU, and empty fields leave no separator. If all are empty,
  // the card prints a general line instead.
  const identity = [item.manufacturer, item.model, item.partNumber || item.sku].filter(Boolean).join(' · ');
  return (
    <Pressable
      accessibilityHint="Loads the published facts for review"
      accessibilityLabel={`Choose ${item.canonicalName}`}
      accessibilityRole="button"
      aria-disabled={disabled}
      disabled={disabled}
      onPress={onOpen}
      style={({ pressed }) => [pickerStyles.card, (pressed || isLoading) && pickerStyles.cardPressed]}
    >
      <Text style={pickerStyles.cardName}>{item.canonicalName}</Text>
      <Text style={pickerStyles.cardLine}>{identity || 'Published related item'}</Text>
      <Text style={pickerStyles.cardLine}>
        Published relationship: {relation.status === 'unknown' ? 'status not confirmed' : relation.status}
      </Text>
      {isLoading && (
        <ActivityIndicator accessibilityLabel="Loading published facts" color={outdoorColors.primary} />
      )}
    </Pressable>
  );
}

/**
 * Lists all facts of the item, without the limit that ReviewView sets. The buttons belong to the
 * page around it, so they stay in place while the facts scroll.
 */
function RelatedReview({ category, reply }: { category: string; reply: CatalogItemDetailReply }) {
  // Each field key is turned into words by its dots and underscores alone: 'tube.outer_diameter'
  // becomes "tube outer diameter". With no facts a note is shown, and the item can still be used.
  const { item, facts } = reply.detail;
  return (
    <ScrollView
      accessibilityLabel={`Published ${category} facts`}
      contentContainerStyle={pickerStyles.listContent}
      style={pickerStyles.list}
    >
      <Text style={pickerStyles.cardName}>{item.canonicalName}</Text>
      <Text style={textStyles.cardBody}>
        Review these published facts before adding them to this rifle profile.
      </Text>
      {facts.map(({ fieldKey, value, unit }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and a fact may lack a key
        <View key={index} style={pickerStyles.fact}>
          <Text style={[pickerStyles.factName, pickerStyles.factNameCapitals]}>
            {fieldKey.replace(/[._]/g, ' ')}
          </Text>
          <Text style={pickerStyles.factValue}>
            {formatCatalogValue(value)}
            {unit ? ` ${unit}` : ''}
          </Text>
        </View>
      ))}
      {facts.length === 0 && (
        <Text style={textStyles.cardBody}>
          This item has no published facts yet. You can add the required values manually after selection.
        </Text>
      )}
    </ScrollView>
  );
}
