import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useCore, useDocument } from '../../core/core-context';
import { withoutOverruled } from '../../document/join/overruled-edits';
import { overruledText } from '../../records/replaced-values';
import { Button } from '../../ui/Button';
import { MakesRoom } from '../../ui/MakesRoom';
import { body } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';

/** Which value gave way to another phone's: over every page, one record at a time, until it has been read. */
export function OverruledEdits() {
  const { documents } = useCore();
  const edit = useDocument(({ overruledEdits }) => overruledEdits[0]);
  const sentence = useDocument((document) => (edit === undefined ? '' : overruledText(document, edit)));
  if (edit === undefined) return null;
  return (
    <MakesRoom>
      <View aria-live="polite" style={styles.notice}>
        <ScrollView style={styles.words}>
          <Text style={styles.text}>{sentence}</Text>
        </ScrollView>
        <Button
          label="I HAVE READ THIS"
          onPress={() => documents.update((current) => withoutOverruled(current, edit), false)}
          variant="secondary"
        />
      </View>
    </MakesRoom>
  );
}

const styles = StyleSheet.create({
  notice: {
    backgroundColor: colors.warningSurface,
    borderBottomColor: colors.border,
    borderBottomWidth: 1,
    gap: 8,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
  /** A long note that gave way can be read whole, and the page beneath still used. */
  words: { flexGrow: 0, maxHeight: 140 },
  text: { ...body(15, 21), color: colors.warningText },
});
