import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { ageText } from '../../ballistics/environment/age';
import type { Clock } from '../../platform/clock';
import type { Timers } from '../../shared/timers';
import { localTimeText } from '../../shared/times';
import { solutionCardStyles as styles } from './card-styles';

const SECOND_MS = 1000;
const MINUTE_MS = 60 * SECOND_MS;

interface SolutionAgeProps {
  calculatedAt: string;
  clock: Clock;
  timers: Timers;
}

/** When the solution was calculated and how long ago. It counts on by itself: nothing around it is drawn again. */
export function SolutionAge({ calculatedAt, clock, timers }: SolutionAgeProps) {
  const calculatedMs = Date.parse(calculatedAt);
  const [nowMs, setNowMs] = useState(clock.now);
  useEffect(() => {
    const ageMs = clock.now() - calculatedMs;
    const untilNextMs = ageMs < MINUTE_MS ? SECOND_MS : MINUTE_MS - (ageMs % MINUTE_MS);
    return timers.after(untilNextMs, () => setNowMs(clock.now()));
  });
  return (
    <Text style={styles.solutionCalculatedAt}>
      {localTimeText(calculatedAt)} · {ageText(nowMs - calculatedMs)}
    </Text>
  );
}
