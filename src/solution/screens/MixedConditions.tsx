import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useDocument } from '../../core/core-context';
import { useDrawnInFront } from '../../core/use-drawn-in-front';
import { conditionNotices } from '../condition-notices';

interface MixedConditionsProps {
  style: StyleProp<TextStyle>;
  /** Beside the clicks, which must stay on the screen. */
  isShort?: boolean;
}

/** Warns of a wind that nobody has measured, and of weather that is old. */
export function MixedConditions({ style, isShort }: MixedConditionsProps) {
  const sentences = useDocument((document) =>
    conditionNotices(document)
      .flatMap(({ text, advice = '', short }) => (isShort ? short : [text, advice]))
      .filter(Boolean)
      .join(' '),
  );
  useDrawnInFront();
  return sentences ? (
    <Text aria-live="polite" style={style}>
      {sentences}
    </Text>
  ) : null;
}
