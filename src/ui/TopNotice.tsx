import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { Button, buttonStyles } from './Button';
import { MakesRoom } from './MakesRoom';
import { textStyles } from './styles/text';
import { body } from './styles/type';
import { outdoorColors as colors } from './theme';

const LINE = 21;
/** The page beneath can still be used. */
const SHARE_OF_SCREEN = 0.3;

/** What has to be read, whichever page is open: it stands over all of them, with the ways on beneath. */
export function TopNotice({ text, children }: { text: string; children: ReactNode }) {
  const { height, fontScale } = useWindowDimensions();
  const line = LINE * fontScale;
  // No line is cut through.
  const room = Math.floor((height * SHARE_OF_SCREEN) / line) * line;
  const [textHeight, setTextHeight] = useState(0);
  return (
    <MakesRoom>
      <View aria-live="polite" style={styles.notice}>
        <ScrollView
          onContentSizeChange={(_, shown) => setTextHeight(shown)}
          style={{ flexGrow: 0, maxHeight: room }}
        >
          <Text style={styles.text}>{text}</Text>
        </ScrollView>
        {textHeight > room + 1 && <Text style={textStyles.cardMeta}>There is more: scroll the text.</Text>}
        {children}
      </View>
    </MakesRoom>
  );
}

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
  text: { ...body(15, LINE), color: colors.warningText },
});
