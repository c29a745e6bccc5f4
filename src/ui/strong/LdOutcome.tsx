import { ActivityIndicator, Text, View } from 'react-native';
import { outdoorColors } from '../theme';
import { LdButton } from './LdButton';
import { LdNotice } from './panels';
import { loadDevelopmentCommonStyles as common } from './styles';

export interface LdOutcomeProps {
  /** What is being done; null while nothing is. */
  doing: string | null;
  /** What came of the last one. */
  text: string;
  hasFailed: boolean;
  /** Of work that takes a phone long, and may be called off. */
  progress?: { percent: number; onCancel: () => void };
  /** There is something to read. */
  onShown?: () => void;
}

/** What the app is doing on a dark page, and then what came of it. */
export function LdOutcome({ doing, text, hasFailed, progress, onShown }: LdOutcomeProps) {
  return (
    <View aria-live="polite" onLayout={({ nativeEvent: { layout } }) => layout.height > 0 && onShown?.()}>
      {doing !== null && (
        <View style={[common.row, { alignItems: 'center' }]}>
          <ActivityIndicator color={outdoorColors.accentOnStrong} />
          <Text style={common.accent}>
            {doing.toUpperCase()}… {progress && `${progress.percent} %`}
          </Text>
          {progress && <LdButton label="CANCEL" onPress={progress.onCancel} />}
        </View>
      )}
      {doing === null && text !== '' && <LdNotice warning={hasFailed}>{text}</LdNotice>}
    </View>
  );
}
