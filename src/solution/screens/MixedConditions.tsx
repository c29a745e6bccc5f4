import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useDocument } from '../../core/core-context';
import { useDrawnInFront } from '../../core/use-drawn-in-front';
import type { LocalData } from '../../document/local-data';
import { conditionNotices } from '../condition-notices';
import { CautionLine } from './CautionLine';
import { useWayToShotAngle } from './shot-angle-way';

interface MixedConditionsProps {
  style: StyleProp<TextStyle>;
  /** Beside the clicks, which must stay on the screen. */
  isShort?: boolean;
}

/** Warns of a wind that nobody has measured, and of weather and a shot angle that are old. */
export function MixedConditions({ style, isShort }: MixedConditionsProps) {
  const told = (isOfAngle: boolean) => (document: LocalData) =>
    conditionNotices(document)
      .filter((notice) => (notice.isOfAngle ?? false) === isOfAngle)
      .flatMap(({ text, advice = '', short }) => (isShort ? short : [text, advice]))
      .filter(Boolean)
      .join(' ');
  const sentences = useDocument(told(false));
  const angle = useDocument(told(true));
  const toShotAngle = useWayToShotAngle();
  useDrawnInFront();
  return (
    <>
      {sentences !== '' && (
        <Text aria-live="polite" style={style}>
          {sentences}
        </Text>
      )}
      {angle !== '' && toShotAngle && (
        <CautionLine action="CHANGE" onPress={toShotAngle} style={style} text={angle} />
      )}
    </>
  );
}
