import { type StyleProp, Text, type TextStyle } from 'react-native';
import { halfFetchedWind, outdatedEntries } from '../../ballistics/environment/provenance';
import { useDocument } from '../../core/core-context';
import { outdatedEntryText } from './condition-texts';

const HALF_FETCHED = {
  speed: 'The wind speed was fetched, but its clock is the one you typed before.',
  clock: 'The wind clock was fetched, but its speed is the one you typed before.',
};

/** Warns of a wind that is made of two, and of weather that is made of two days. */
export function MixedConditions({ style }: { style: StyleProp<TextStyle> }) {
  const environment = useDocument((document) => document.environment);
  const provenance = useDocument((document) => document.environmentProvenance);
  const settings = useDocument((document) => document.settings);
  const fetched = halfFetchedWind(provenance);
  const sentences = outdatedEntries({ environment, provenance }).map((entry) =>
    outdatedEntryText(entry, settings),
  );
  if (fetched) {
    sentences.unshift(`${HALF_FETCHED[fetched]} Nobody measured this wind: enter both as they are.`);
  }
  return sentences.length > 0 ? (
    <Text aria-live="polite" style={style}>
      {sentences.join(' ')}
    </Text>
  ) : null;
}
