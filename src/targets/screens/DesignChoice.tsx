/*
 * Draws one card for each design in the library, with its picture, its words and a button. It
 * keeps no state: the chosen design is read from the choices passed in, and a press hands a whole
 * new set of choices back to the owner.
 */
import { StyleSheet, Text, View } from 'react-native';
import { LdButton } from '../../ui/strong/LdButton';
import { LdCard, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { chooseDesign } from '../library/choices';
import { GENERIC_TARGET_DESIGNS } from '../library/designs';
import { DesignPicture } from './DesignPicture';
import type { LibraryPartProps } from './library-part';

export function DesignChoice({ choices, disabled, onChange }: LibraryPartProps) {
  return (
    <LdSection eyebrow="1 · DESIGN" title="Choose an aiming pattern">
      <Text style={common.muted}>Each design sets its own printed size. Change that below, afterwards.</Text>
      {GENERIC_TARGET_DESIGNS.map((design) => {
        const { id, label, description } = design;
        // Selection is worked out from the id at each render, so the card, the button's label and
        // its colour cannot disagree. The selected card's button stays pressable, and a press runs
        // chooseDesign again with the same id.
        const selected = id === choices.designId;
        return (
          <LdCard key={id} selected={selected}>
            <View style={styles.design}>
              <DesignPicture design={design} />
              <View style={styles.words}>
                <Text style={common.subheading}>{label}</Text>
                <Text style={common.muted}>{description}</Text>
              </View>
            </View>
            <LdButton
              disabled={disabled}
              label={selected ? 'SELECTED' : 'SELECT DESIGN'}
              onPress={() => onChange(chooseDesign(choices, id))}
              primary={selected}
            />
          </LdCard>
        );
      })}
    </LdSection>
  );
}

const styles = StyleSheet.create({
  design: { alignItems: 'center', flexDirection: 'row', gap: 12 },
  words: { flex: 1, gap: 6 },
});
