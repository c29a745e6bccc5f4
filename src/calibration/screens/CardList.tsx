import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useDocument } from '../../core/core-context';
import type { DocumentSettings } from '../../document/local-data';
import { recordStyles } from '../../records/screens/styles';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { QuietLine } from '../../ui/QuietLine';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import type { ListCard } from '../shots/shot-texts';

interface CardListProps<Item> {
  items: readonly Item[];
  /** The same function at every drawing. */
  cardOf: (item: Item, settings: DocumentSettings) => ListCard;
}

export function CardList<Item extends object>({ items, cardOf }: CardListProps<Item>) {
  const settings = useDocument((document) => document.settings);
  return (
    <View style={recordStyles.stack}>
      <FewAtFirst items={items}>
        {(item) => {
          const card = cardOf(item, settings);
          return <TextCard key={card.id} {...card} />;
        }}
      </FewAtFirst>
    </View>
  );
}

interface TextCardProps extends ListCard {
  style?: StyleProp<ViewStyle>;
}

export function TextCard({ title, lines, quiet, style = cardStyles.recordCard }: TextCardProps) {
  return (
    <View style={style}>
      <Text style={textStyles.cardTitle}>{title}</Text>
      {lines.map((line) => (
        <Text key={line} style={textStyles.smallMuted}>
          {line}
        </Text>
      ))}
      {quiet && <QuietLine texts={quiet} />}
    </View>
  );
}
