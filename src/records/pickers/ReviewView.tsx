/*
 * Shows one loaded catalogue reply for a last look before the user saves it or goes back. The
 * item's name and identity stay above the scrolling facts, and the two buttons below them. Each
 * fact is drawn by a row of its own that copes with a missing unit or source. Nothing is fetched
 * or stored here; both outcomes are left to the parent.
 */
import { ScrollView, Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { pageStyles } from '../../ui/styles/page';
import { textStyles } from '../../ui/styles/text';
import { Title } from '../../ui/Title';
import type { CatalogFact, CatalogItemDetailReply } from '../catalog/catalog-types';
import { factName, formatCatalogValue } from '../catalog/facts';
import { identityLine } from './ItemCard';
import { pickerStyles } from './styles';

/** Enough to recognise the item by; the snapshot keeps all. */
const SHOWN_FACTS = 24;

interface ReviewViewProps {
  /**
   * The whole reply and not just its detail, because the catalogue revision stands beside the
   * detail.
   */
  reply: CatalogItemDetailReply;
  /**
   * Gets no argument, so the parent has to know which reply is on show.
   */
  onSelect: () => void;
  onBack: () => void;
}

/** What the catalogue says of one item, before it is taken into a record. */
export function ReviewView({ reply, onSelect, onBack }: ReviewViewProps) {
  const { item, facts } = reply.detail;
  // With 30 facts this is 6, and the line about further facts appears. With 24 or fewer it is zero
  // or negative, and the line stays away.
  const hiddenCount = facts.length - SHOWN_FACTS;
  return (
    <View style={pageStyles.flex}>
      <View style={pickerStyles.head}>
        <Title accessibilityRole="header" style={pickerStyles.title}>
          Review selection
        </Title>
        <Text style={pickerStyles.cardName}>{item.canonicalName}</Text>
        <Text style={pickerStyles.cardLine}>{identityLine(item)}</Text>
      </View>
      <ScrollView contentContainerStyle={pickerStyles.listContent} style={pickerStyles.list}>
        <Text style={textStyles.cardBody}>
          Applying this item stores its published facts in your personal setup for offline use. You can edit
          your own values afterward.
        </Text>
        <Text style={pickerStyles.cardLine}>
          Product names and source links identify the underlying record only; no manufacturer affiliation or
          endorsement is implied.
        </Text>
        <Text style={pickerStyles.cardLine}>Catalog revision: {reply.catalogRevision || 'recorded'}</Text>
        <View>
          {facts.slice(0, SHOWN_FACTS).map((fact, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and a fact may lack a key
            <FactRow fact={fact} key={index} />
          ))}
        </View>
        {hiddenCount > 0 && (
          <Text style={pickerStyles.cardLine}>
            + {hiddenCount} more catalog facts will be retained in the snapshot.
          </Text>
        )}
      </ScrollView>
      <View style={pickerStyles.bar}>
        <Button label="SAVE FOR OFFLINE USE" onPress={onSelect} />
        <Button label="BACK" onPress={onBack} variant="ghost" />
      </View>
    </View>
  );
}

/**
 * Prints one fact with its unit, its verification status and where it comes from. The address of
 * the source is selectable text, not a link to press.
 */
function FactRow({ fact }: { fact: CatalogFact }) {
  const { fieldKey, value, unit, verificationStatus, source } = fact;
  // An empty publisher is passed over just like a missing one, then the title is tried, then the
  // general wording.
  const origin = source?.publisher || source?.title || 'published source';
  // The separator is part of this text, so a source without a licence status leaves no dangling
  // dot.
  const license = source?.licenseStatus ? ` · catalog source status: ${source.licenseStatus}` : '';
  return (
    <View style={pickerStyles.fact}>
      <Text style={pickerStyles.factName}>{factName(fieldKey)}</Text>
      <Text style={pickerStyles.factValue}>
        {formatCatalogValue(value)}
        {unit ? ` ${unit}` : ''}
      </Text>
      <Text style={pickerStyles.cardLine}>
        {verificationStatus} · {origin}
        {license}
      </Text>
      {source?.url && (
        <Text selectable style={pickerStyles.cardLine}>
          {source.url}
        </Text>
      )}
    </View>
  );
}
