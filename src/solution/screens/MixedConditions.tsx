import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useDocument } from '../../core/core-context';
import { useDrawnInFront } from '../../core/use-drawn-in-front';
import { conditionNotices } from './condition-texts';

interface MixedConditionsProps {
  style: StyleProp<TextStyle>;
  /** Beside the clicks, which must stay on the screen. */
  isShort?: boolean;
}

/** Warns of a wind that nobody has measured, and of weather that isn't that of this day. */
export function MixedConditions({ style, isShort }: MixedConditionsProps) {
  const environment = useDocument((document) => document.environment);
  const provenance = useDocument((document) => document.environmentProvenance);
  const settings = useDocument((document) => document.settings);
  useDrawnInFront();
  const sentences = conditionNotices({ environment, provenance }, settings)
    .flatMap(({ text, advice = '', short }) => (isShort ? short : [text, advice]))
    .filter(Boolean);
  return sentences.length > 0 ? (
    <Text aria-live="polite" style={style}>
      {sentences.join(' ')}
    </Text>
  ) : null;
}
