import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { ageText } from '../../ballistics/environment/age';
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
  const [nowMs, setNowMs] = useState(clock.now);
  const ageMs = nowMs - calculatedMs;
  useEffect(() => {
    const untilNextMs = MINUTE_MS - ((clock.now() - calculatedMs) % MINUTE_MS);
    return timers.after(untilNextMs, () => setNowMs(clock.now()));
  });
  return (
    <Text style={styles.solutionCalculatedAt}>
      {localTimeText(calculatedAt)} · {ageText(ageMs - (ageMs % MINUTE_MS))}
    </Text>
  );
}
