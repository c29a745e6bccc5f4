import { memo } from 'react';
import { Pressable, Text } from 'react-native';
import type { CatalogItem } from '../catalog/catalog-types';
import { pickerStyles } from './styles';

interface ItemCardProps {
  item: CatalogItem;
  disabled: boolean;
  onOpen: (item: CatalogItem) => void;
}

/** One result; pressing it shows the item's facts. */
export const ItemCard = memo(function ItemCard({ item, disabled, onOpen }: ItemCardProps) {
  const { canonicalName, manufacturer, model, lifecycle } = item;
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
        pressed && pickerStyles.cardPressed,
        disabled && pickerStyles.cardDisabled,
      ]}
    >
      <Text style={pickerStyles.cardName}>{canonicalName}</Text>
      <Text style={pickerStyles.cardLine}>{identityLine(item) || item.categoryLabel || item.category}</Text>
      <Text style={pickerStyles.cardLine}>
        {lifecycle === 'active'
          ? 'Published catalog item · review facts'
          : `Catalog status: ${lifecycle} · review facts`}
      </Text>
    </Pressable>
  );
});

export function identityLine({ manufacturer, model, variant, partNumber, sku }: CatalogItem): string {
  return [manufacturer, model, variant, partNumber || sku].filter(Boolean).join(' | ');
}
