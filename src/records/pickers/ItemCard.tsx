/*
 * Draws one catalogue item as a pressable card, and joins an item's identifying fields into the
 * line that the review page shows too. The card is memoised and hands its item back on a press, so
 * a parent can give one and the same function to all its cards.
 */
import { memo } from 'react';
import { Text } from 'react-native';
import { Pressable } from '../../ui/Pressable';
import type { CatalogItem } from '../catalog/catalog-types';
import { pickerStyles } from './styles';

interface ItemCardProps {
  item: CatalogItem;
  /**
   * May be true together with isLoading: the pressed card then keeps its pressed look, and the
   * others take the disabled one.
   */
  disabled: boolean;
  /** It was pressed, and its facts are on their way. */
  isLoading: boolean;
  onOpen: (item: CatalogItem) => void;
}

/** One result; pressing it shows the item's facts. */
export const ItemCard = memo(function ItemCard({ item, disabled, isLoading, onOpen }: ItemCardProps) {
  const { canonicalName, manufacturer, model, lifecycle } = item;
  const status = lifecycle === 'active' ? 'Published catalog item' : `Catalog status: ${lifecycle}`;
  return (
    <Pressable
      accessibilityHint="Opens the published facts for review"
      accessibilityLabel={[canonicalName, manufacturer, model].filter(Boolean).join(', ')}
      accessibilityRole="button"
      aria-disabled={disabled}
      disabled={disabled}
      onPress={() => onOpen(item)}
      style={({ pressed }) => [
        pickerStyles.card,
        (pressed || isLoading) && pickerStyles.cardPressed,
        disabled && !isLoading && pickerStyles.cardDisabled,
      ]}
    >
      <Text style={pickerStyles.cardName}>{canonicalName}</Text>
      <Text style={pickerStyles.cardLine}>{identityLine(item) || item.categoryLabel || item.category}</Text>
      <Text style={pickerStyles.cardLine}>{isLoading ? 'Loading details…' : `${status} · review facts`}</Text>
    </Pressable>
  );
});

export function identityLine({ manufacturer, model, variant, partNumber, sku }: CatalogItem): string {
  // Empty parts drop out, and the SKU stands in only without a part number: maker 'Pelorin', model
  // 'Highveld' and SKU 'H1' alone give "Pelorin | Highveld | H1". With nothing to join the result
  // is empty, so the card falls back to the category.
  return [manufacturer, model, variant, partNumber || sku].filter(Boolean).join(' | ');
}
