import { useEffect, useReducer } from 'react';
import { Text } from 'react-native';
import { ageText } from '../../ballistics/environment/age';
import { useDrawnInFront } from '../../core/use-drawn-in-front';
import type { Clock } from '../../platform/clock';
import type { Timers } from '../../shared/timers';
import { localTimeText } from '../../shared/times';
import { solutionCardStyles as styles } from './card-styles';

const MINUTE_MS = 60_000;

interface SolutionAgeProps {
  calculatedAt: string;
  clock: Clock;
  timers: Timers;
}

/** It counts on by itself, and in minutes: a weak phone would lay out the whole page anew with each second. */
export function SolutionAge({ calculatedAt, clock, timers }: SolutionAgeProps) {
  const calculatedMs = Date.parse(calculatedAt);
  const [, drawAgain] = useReducer((times: number) => times + 1, 0);
  // Together with what else goes by the time: green beside “16 h ago” would be a riddle.
  useDrawnInFront();
  const ageMs = clock.now() - calculatedMs;
  useEffect(() => {
    const untilNextMs = MINUTE_MS - ((clock.now() - calculatedMs) % MINUTE_MS);
    return timers.after(untilNextMs, drawAgain);
  });
  return (
    <Text style={styles.solutionCalculatedAt}>
      {localTimeText(calculatedAt)} · {ageText(ageMs - (ageMs % MINUTE_MS))}
    </Text>
  );
}
