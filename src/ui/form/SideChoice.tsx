import { StyleSheet, View } from 'react-native';
import { ChoiceGroup } from './ChoiceGroup';
import { type Sides, sidedText, withNamedSide } from './sides';

interface SideChoiceProps {
  /** What the number above is called. */
  name: string;
  sides: Sides;
  /** The number as it was typed, with its side. */
  text: string;
  onEnter: (text: string) => void;
  readOnly?: boolean;
  onStrong?: boolean;
}

/** Which side the number above is on. */
export function SideChoice({ name, sides, text, onEnter, readOnly, onStrong }: SideChoiceProps) {
  const { sign, size } = sidedText(withNamedSide(text, sides));
  const [positive, negative] = sides;
  return (
    <View style={styles.beneath}>
      <ChoiceGroup
        fullName={`${name} direction`}
        onChange={(chosen) => onEnter(chosen + size)}
        onStrong={onStrong}
        options={[
          { value: '+', label: positive },
          { value: '-', label: negative },
        ]}
        readOnly={readOnly}
        value={sign}
      />
    </View>
  );
}

const styles = StyleSheet.create({ beneath: { marginTop: 8 } });
