import { Text } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { useDocument } from '../../core/core-context';
import { cardStyles } from '../../ui/styles/card';
import { otherRoundsText } from '../box-of-shot';
import { useBoxBeingShot } from './use-box-being-shot';

/** Says beside the clicks that they are for other rounds than those that the shooter has named. */
export function OtherRounds({ solution }: { solution: BallisticSolution }) {
  const box = useBoxBeingShot();
  const text = useDocument((document) => (box ? otherRoundsText(document, box, solution) : ''));
  return text ? <Text style={cardStyles.warning}>{text}</Text> : null;
}
