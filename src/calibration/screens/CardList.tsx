import { useState } from 'react';
import { Text, View } from 'react-native';
import { recordStyles } from '../../records/screens/styles';
import { Button } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import type { ListCard } from '../shots/shot-texts';

const FEW = 10;

interface CardListProps<Item> {
  items: readonly Item[];
  /** The same function at every drawing. */
  cardOf: (item: Item) => ListCard;
}

/** A list of years is drawn a few cards at a time. */
export function CardList<Item extends object>({ items, cardOf }: CardListProps<Item>) {
  const [count, setCount] = useState(FEW);
  const rest = items.length - count;
  return (
    <View style={recordStyles.stack}>
      {items.slice(0, count).map((item) => {
        const card = cardOf(item);
        return <Card key={card.id} {...card} />;
      })}
      {rest > 0 && (
        <Button label={`SHOW MORE (${rest})`} onPress={() => setCount(count + 3 * FEW)} variant="ghost" />
      )}
    </View>
  );
}

function Card({ title, lines }: ListCard) {
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardTitle}>{title}</Text>
      {lines.map((line) => (
        <Text key={line} style={textStyles.smallMuted}>
          {line}
        </Text>
      ))}
    </View>
  );
}
