/*
 * Shows a warning where only one half of the wind, its speed or its clock, was fetched and the
 * other was typed, and draws nothing otherwise.
 */
import { type StyleProp, Text, type TextStyle } from 'react-native';
import { type EnvironmentProvenance, halfFetchedWind } from '../../ballistics/environment/provenance';

const SENTENCES = {
  speed: 'The wind speed was fetched, but its clock is the one you typed before.',
  clock: 'The wind clock was fetched, but its speed is the one you typed before.',
};

interface HalfFetchedWindProps {
  provenance: EnvironmentProvenance;
  style: StyleProp<TextStyle>;
}

/** Warns of a wind that is made of two. */
export function HalfFetchedWind({ provenance, style }: HalfFetchedWindProps) {
  // What comes back is also the key into `SENTENCES`, so another kind of half would need its
  // sentence there.
  const fetched = halfFetchedWind(provenance);
  return fetched ? (
    <Text aria-live="polite" style={style}>
      {SENTENCES[fetched]} Nobody measured this wind: enter both as they are.
    </Text>
  ) : null;
}
