import { useEffect, useReducer } from 'react';
import { type StyleProp, Text, type TextStyle } from 'react-native';
import {
  halfFetchedWind,
  mayWindClockMislead,
  outdatedEntries,
} from '../../ballistics/environment/provenance';
import { useCore, useDocument } from '../../core/core-context';
import { outdatedEntryText, unmeasuredAirTexts } from './condition-texts';

const HALF_FETCHED = {
  speed: 'The wind speed was fetched, but its clock is the one you typed before.',
  clock: 'The wind clock was fetched, but its speed is the one you typed before.',
};

/** Warns of a wind that nobody has measured, and of weather that isn't that of this day. */
export function MixedConditions({ style }: { style: StyleProp<TextStyle> }) {
  const environment = useDocument((document) => document.environment);
  const provenance = useDocument((document) => document.environmentProvenance);
  const settings = useDocument((document) => document.settings);
  const { appState } = useCore().platform;
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  // The app may have lain open since yesterday.
  useEffect(() => appState.add(drawAgain), [appState]);
  const fetched = halfFetchedWind(provenance);
  const traced = { environment, provenance };
  const sentences = [
    ...unmeasuredAirTexts(traced, settings),
    ...outdatedEntries(traced).map((entry) => outdatedEntryText(entry, settings)),
  ];
  if (mayWindClockMislead(provenance)) {
    sentences.unshift(
      'The suggested wind clock may not fit your line of fire. Set the azimuth below, then refresh.',
    );
  }
  if (fetched) {
    sentences.unshift(`${HALF_FETCHED[fetched]} Nobody measured this wind: enter both as they are.`);
  }
  return sentences.length > 0 ? (
    <Text aria-live="polite" style={style}>
      {sentences.join(' ')}
    </Text>
  ) : null;
}
