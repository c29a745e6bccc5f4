import { Text } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { zeroOfLoad } from '../../calibration/shots/zero-of-load';
import { useDocument } from '../../core/core-context';
import { dayText } from '../../shared/times';
import { bcText, distanceText, velocityText } from '../../shared/units';
import { textStyles } from '../../ui/styles/text';
import { clicksOf } from '../seen-clicks';

/** Whose clicks they are, and what of it decides them. */
export function ProfileUsed({ solution }: { solution: BallisticSolution }) {
  const rifles = useDocument((document) => document.rifles);
  const loads = useDocument((document) => document.loads);
  const settings = useDocument((document) => document.settings);
  const zeroedAt = useDocument((document) => {
    const zero = zeroOfLoad(document, solution);
    return zero?.state === 'hits' ? `, confirmed ${dayText(zero.since)}` : '';
  });
  const { rifleName, loadName, values } = clicksOf({ rifles, loads }, solution);
  const texts = [
    rifleName,
    loadName,
    velocityText(values.muzzleVelocityFps, settings),
    `G7\u00a0${bcText(values.bcG7)}`,
    `zero\u00a0${distanceText(values.zeroDistanceM, settings)}${zeroedAt}`,
  ];
  return <Text style={textStyles.smallMutedOnDark}>{texts.filter(Boolean).join(' · ')}</Text>;
}
