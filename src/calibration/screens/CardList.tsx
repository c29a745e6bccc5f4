/*
 * Shows items as a stack of cards, a few of them at first. `CardList` has `cardOf` turn each item
 * into texts, with the settings fitted to the given rifle, and hands these to `TextCard`, which
 * just lays them out and can stand alone. The sought item is found by identity: the caller has to
 * pass the very object that is in `items`, as an equal copy would be neither highlighted nor
 * reached.
 */
import type { ReactNode, Ref } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useDocument } from '../../core/core-context';
import type { DocumentSettings } from '../../document/local-data';
import type { RifleProfile } from '../../records/record-types';
import { recordStyles } from '../../records/screens/styles';
import { inScopeUnit } from '../../shared/units';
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
  /** The item that another page speaks of, and where the way to it ends. */
  sought?: { item: Item | undefined; place: Ref<View> };
  /** What can be done with an item. */
  children?: (item: Item) => ReactNode;
}

export function CardList<Item extends object>({
  items,
  cardOf,
  rifle,
  sought,
  children,
}: CardListProps<Item>) {
  // The settings are fitted once for the list, so that each card tells its angles in the same
  // unit.
  const settings = inScopeUnit(
    useDocument((document) => document.settings),
    rifle,
  );
  return (
    <View style={recordStyles.stack}>
      <FewAtFirst isInUse={(item) => item === sought?.item} items={items}>
        {(item) => {
          const card = cardOf(item, settings, rifle);
          // Without `sought` this compares with undefined, which no item can be, as `Item` extends
          // object. So no card is highlighted then.
          const isSought = item === sought?.item;
          return (
            <TextCard
              key={card.id}
              {...card}
              place={isSought ? sought?.place : undefined}
              style={[cardStyles.recordCard, isSought && cardStyles.recordCardActive]}
            >
              {children?.(item)}
            </TextCard>
          );
        }}
      </FewAtFirst>
    </View>
  );
}

interface TextCardProps extends ListCard {
  place?: Ref<View>;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export function TextCard({
  title,
  lines,
  warning,
  quiet,
  place,
  style = cardStyles.recordCard,
  children,
}: TextCardProps) {
  // Each line serves as its own key, so the lines of one card have to differ from each other.
  return (
    <View ref={place} style={style}>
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
