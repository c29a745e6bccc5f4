import { Text, View } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { learnedMisses } from '../../calibration/shots/learned-miss';
import { neededText } from '../../calibration/shots/shot-texts';
import { useDocument } from '../../core/core-context';
import {
  type Correction,
  correctionsOf,
  correctionText,
  largeClicks,
  sumOf,
  sumText,
} from '../beside-clicks';
import { solutionCardStyles as styles } from './card-styles';

/** They are read at arm's length as they are: larger ones would push each other off the screen. */
const LARGEST_NUMBER = 1.2;

interface ClickTileProps {
  solution: BallisticSolution;
  turret: Correction['turret'];
  isCurrent: boolean;
}

/** What to set on one turret, with all that whoever dials it must add or know. */
export function ClickTile({ solution, turret, isCurrent }: ClickTileProps) {
  const corrections = useDocument((document) => correctionsOf(document, solution));
  const sum = sumOf(turret, solution, corrections);
  const besideClicks = corrections
    .filter((correction) => correction.turret === turret && correction.clicks > 0)
    .map(correctionText);
  const misses = useDocument((document) => learnedMisses(document, solution));
  const learned = misses.filter((miss) => miss.turret === turret).map(neededText);
  const { clicks, direction } = largeClicks(turret, solution, corrections);
  return (
    <View
      style={[
        turret === 'elevation' ? styles.clickCardPrimary : styles.clickCardWind,
        !isCurrent && styles.previousClicks,
      ]}
    >
      <Text style={styles.clickLabel}>{turret.toUpperCase()} CLICKS</Text>
      <Text maxFontSizeMultiplier={LARGEST_NUMBER} style={styles.clickNumber}>
        {clicks}
      </Text>
      <Text style={styles.clickDirection}>{direction}</Text>
      {besideClicks.length > 0 && <Text style={styles.clickCorrections}>{besideClicks.join('\n')}</Text>}
      {sum && <Text style={styles.clickSum}>{sumText(sum)}</Text>}
      {learned.filter(Boolean).map((needed) => (
        <Text key={needed} style={styles.clickCorrections}>
          {needed} by your last result
        </Text>
      ))}
    </View>
  );
}
