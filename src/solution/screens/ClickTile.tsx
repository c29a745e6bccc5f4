import { Text, View } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { learnedMisses } from '../../calibration/shots/learned/learned-miss';
import { resultsText } from '../../calibration/shots/learned/of-sender';
import type { RepeatedMiss } from '../../calibration/shots/learned/told-miss';
import { askedByFewText, levelWindText, sideText, toDialText } from '../../calibration/shots/result-texts';
import { useDocument } from '../../core/core-context';
import {
  besideResults,
  type Correction,
  correctionsOf,
  correctionText,
  dialByResults,
  largeClicks,
  resultsOn,
  toldBeside,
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
  const misses = useDocument((document) => learnedMisses(document, solution));
  const { told, isOpen } = besideResults(corrections, misses);
  const besideClicks = toldBeside(turret, told).map(correctionText);
  const results = resultsOn(turret, misses);
  const isDialledOtherwise = dialByResults(turret, misses) !== undefined;
  const { clicks, direction } = largeClicks(turret, solution, corrections);
  return (
    <View
      style={[
        turret === 'elevation' ? styles.clickCardPrimary : styles.clickCardWind,
        !isCurrent && styles.previousClicks,
      ]}
    >
      <Text style={styles.clickLabel}>{turret.toUpperCase()} CLICKS</Text>
      <View style={styles.clickLine}>
        <Text
          maxFontSizeMultiplier={LARGEST_NUMBER}
          style={[styles.clickNumber, isDialledOtherwise && styles.clickNumberOfTwo]}
        >
          {clicks}
        </Text>
        <Text style={styles.clickDirection}>{direction}</Text>
      </View>
      {isDialledOtherwise && <Text style={styles.clickCorrections}>calculated</Text>}
      {besideClicks.length > 0 && <Text style={styles.clickCorrections}>{besideClicks.join('\n')}</Text>}
      {results.map((miss) => (
        // One group may ask for something else than all of them together.
        <AskedByResults
          isCurrent={isCurrent}
          isOpen={isOpen(turret)}
          key={`${miss.shot.id} ${miss.isOfAll}`}
          miss={miss}
        />
      ))}
    </View>
  );
}

interface AskedByResultsProps {
  miss: RepeatedMiss;
  /** Only the shooter knows whether they still hold. */
  isOpen: boolean;
  isCurrent: boolean;
}

/** Whoever only glances at the clicks must see which ones to dial: others than the large ones only where a group has shown them. */
function AskedByResults({ miss, isOpen, isCurrent }: AskedByResultsProps) {
  const { neededClicks, isUnconfirmed, isAirOpen, side } = miss;
  const isToDial = neededClicks !== null && !isUnconfirmed;
  const color = isCurrent && isToDial && styles.resultsTextCurrent;
  const told = `By ${resultsText(miss)}, ${isToDial ? 'dial' : `these hit ${sideText(side)}`}`;
  return (
    <View style={isToDial && [styles.results, isCurrent && styles.resultsCurrent]}>
      <Text style={[styles.resultsText, color]}>
        {neededClicks && isUnconfirmed ? askedByFewText(miss) : told}
      </Text>
      {isToDial && (
        <Text maxFontSizeMultiplier={LARGEST_NUMBER} style={[styles.resultsClicks, color]}>
          {toDialText(miss)}
        </Text>
      )}
      {isToDial && levelWindText(miss) !== '' && (
        <Text style={[styles.resultsText, color]}>{levelWindText(miss)}</Text>
      )}
      {isAirOpen && <Text style={[styles.resultsText, color]}>if the air was as usual then</Text>}
      {isOpen && <Text style={[styles.resultsText, color]}>unless zeroed since</Text>}
    </View>
  );
}
