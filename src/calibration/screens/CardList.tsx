import type { ReactNode } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useDocument } from '../../core/core-context';
import type { DocumentSettings } from '../../document/local-data';
import type { RifleProfile } from '../../records/record-types';
import { recordStyles } from '../../records/screens/styles';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { QuietLine } from '../../ui/QuietLine';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import type { ListCard } from '../shots/shot-texts';

interface CardListProps<Item> {
  items: readonly Item[];
  cardOf: (item: Item, settings: DocumentSettings, turret: RifleProfile) => ListCard;
  /** Whose turret the clicks are for. */
  rifle: RifleProfile;
  /** What can be done with an item. */
  children?: (item: Item) => ReactNode;
}

export function CardList<Item extends object>({ items, cardOf, rifle, children }: CardListProps<Item>) {
  const settings = useDocument((document) => document.settings);
  return (
    <View style={recordStyles.stack}>
      <FewAtFirst items={items}>
        {(item) => {
          const card = cardOf(item, settings, rifle);
          return (
            <TextCard key={card.id} {...card}>
              {children?.(item)}
            </TextCard>
          );
        }}
      </FewAtFirst>
    </View>
  );
}

interface TextCardProps extends ListCard {
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export function TextCard({
  title,
  lines,
  warning,
  quiet,
  style = cardStyles.recordCard,
  children,
}: TextCardProps) {
  return (
    <View style={style}>
      <Text style={textStyles.cardTitle}>{title}</Text>
      {lines.map((line) => (
        <Text key={line} style={textStyles.smallMuted}>
          {line}
        </Text>
      ))}
      {warning && <Text style={recordStyles.warning}>{warning}</Text>}
      {quiet && <QuietLine texts={quiet} />}
      {children}
    </View>
  );
}
