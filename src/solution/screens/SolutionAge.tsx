import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { ageText } from '../../ballistics/environment/age';
import type { Timers } from '../../shared/timers';
import { localTimeText, nowMs } from '../../shared/times';
import { solutionCardStyles as styles } from './card-styles';

const MINUTE_MS = 60_000;

interface SolutionAgeProps {
  calculatedAt: string;
  timers: Timers;
}

/** It counts on by itself, and in minutes: a weak phone would lay out the whole page anew with each second. */
export function SolutionAge({ calculatedAt, timers }: SolutionAgeProps) {
  const calculatedMs = Date.parse(calculatedAt);
  const [atMs, setAtMs] = useState(nowMs);
  const ageMs = atMs - calculatedMs;
  useEffect(() => {
    const untilNextMs = MINUTE_MS - ((nowMs() - calculatedMs) % MINUTE_MS);
    return timers.after(untilNextMs, () => setAtMs(nowMs()));
  });
  return (
    <Text style={styles.solutionCalculatedAt}>
      {localTimeText(calculatedAt)} · {ageText(ageMs - (ageMs % MINUTE_MS))}
    </Text>
  );
}
