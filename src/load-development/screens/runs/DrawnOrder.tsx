/*
 * Lists the order in which drawnRounds puts the rounds of a step for this run, numbered from 1
 * inside a fold. Where it gives no rounds, nothing is drawn.
 */
import { Text, View } from 'react-native';
import { counted } from '../../../shared/words';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { drawnRounds } from '../../model/plans/drawn-order';
import { variedText } from '../../model/plans/point-words';
import type { DevelopmentStep } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { Fold } from '../Fold';

/** Whoever loads or fires a RANDOMIZED step without its printed form finds its order here. */
export function DrawnOrder({ run, step }: { run: DevelopmentRun; step: DevelopmentStep }) {
  const { intendedSampleCountsByTestPoint: counts, repeatNumber } = run;
  // The run's own count goes before the plan's, so the order follows what this run means to fire.
  // Only a missing count falls back: with 5 planned, an intended 3 gives 3, an intended 0 stays 0,
  // and no entry gives 5.
  const testPoints = step.testPoints.map((point) => ({
    ...point,
    shotsPlanned: counts[point.id] ?? point.shotsPlanned,
  }));
  const rounds = drawnRounds({ ...step, testPoints }, repeatNumber);
  if (rounds.length === 0) return null;
  return (
    <Fold summary={`Drawn for ${counted(rounds.length, 'round')}.`} title="FIRE IN THIS ORDER">
      <View style={common.row}>
        {rounds.map((point, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: A round is its place in the order.
          <Text key={i} style={common.text}>
            {`${i + 1}.\u00a0${variedText(point)}`}
          </Text>
        ))}
      </View>
    </Fold>
  );
}
