import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button, buttonStyles } from './Button';
import { LongWords } from './LongWords';
import { MakesRoom } from './MakesRoom';
import { body } from './styles/type';
import { outdoorColors as colors } from './theme';

/** What has to be read, whichever page is open: it stands over all of them, with the ways on beneath. */
export const TopNotice = ({ text, children }: { text: string; children: ReactNode }) => (
  <MakesRoom>
    <View aria-live="polite" style={styles.notice}>
      <LongWords style={styles.words}>
        <Text style={styles.text}>{text}</Text>
      </LongWords>
      {children}
    </View>
  </MakesRoom>
);

interface PostponableProps {
  text: string;
  label: string;
  onPress: () => void;
  onLater: () => void;
}

/** The same with one way on, which whoever only wants clicks now may put off. */
export const PostponableNotice = ({ text, label, onPress, onLater }: PostponableProps) => (
  <TopNotice text={text}>
    <View style={buttonStyles.buttonRow}>
      <Button label={label} onPress={onPress} style={buttonStyles.buttonGrow} />
      <Button label="LATER" onPress={onLater} style={buttonStyles.buttonGrow} variant="secondary" />
    </View>
  </TopNotice>
);

const styles = StyleSheet.create({
  notice: {
    backgroundColor: colors.warningSurface,
    borderBottomColor: colors.border,
    borderBottomWidth: 1,
    gap: 8,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
  /** A long text can be read whole, and the page beneath still used. */
  words: { flexGrow: 0, maxHeight: 140 },
  text: { ...body(15, 21), color: colors.warningText },
});
