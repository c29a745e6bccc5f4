/*
 * Lists the options of one facet in a sheet, as radio rows that facetOptions builds from the
 * loaded list and the current choice. Pressing a row hands its value to the parent and closes the
 * sheet. No choice is stored here: the mark follows `chosen`, which the parent passes in.
 */
import { FlatList, Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { Pressable } from '../../ui/Pressable';
import { Sheet } from '../../ui/Sheet';
import { type FacetList, facetOptions } from './catalog-search';
import { pickerStyles } from './styles';

interface FacetSheetProps {
  /** What the list holds: "manufacturer" or "model". */
  name: string;
  list: FacetList;
  /** Empty for all. */
  chosen: string;
  onChoose: (value: string) => void;
  onClose: () => void;
}

/** Narrows a search to one maker or model. */
export function FacetSheet({ name, list, chosen, onChoose, onClose }: FacetSheetProps) {
  return (
    <Sheet closeLabel={`Close ${name} selector`} onClose={onClose} title={`SELECT ${name.toUpperCase()}`}>
      <FlatList
        accessibilityLabel={`${name} options`}
        data={facetOptions(list, chosen)}
        extraData={chosen}
        keyExtractor={({ value }) => value}
        renderItem={({ item: { value, count } }) => {
          // The row for all carries the empty string as its value, so an empty `chosen` marks that
          // row.
          const isChosen = value === chosen;
          const label = value || 'All';
          // A null count leaves the line out, while zero is still told: a chosen 'Northmere' with
          // count 0 reads "Northmere, 0 items".
          const items = count === null ? '' : `${count} items`;
          return (
            <Pressable
              accessibilityLabel={[label, items].filter(Boolean).join(', ')}
              accessibilityRole="radio"
              aria-checked={isChosen}
              onPress={() => {
                // The value goes out before the sheet closes, and pressing the row already chosen
                // reports it again.
                onChoose(value);
                onClose();
              }}
              style={({ pressed }) => [pickerStyles.option, pressed && pickerStyles.filterPressed]}
            >
              <View style={pickerStyles.optionCopy}>
                <Text style={pickerStyles.cardName}>{label}</Text>
                {items !== '' && <Text style={pickerStyles.cardLine}>{items}</Text>}
              </View>
              <Text style={pickerStyles.optionMark}>{isChosen ? '●' : '○'}</Text>
            </Pressable>
          );
        }}
        style={pickerStyles.options}
      />
      <Button accessibilityLabel="Close selector" label="CLOSE" onPress={onClose} variant="ghost" />
    </Sheet>
  );
}
