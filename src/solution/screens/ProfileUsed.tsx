import { Text } from 'react-native';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { wordOnZero } from '../../calibration/shots/zero/word-on-zero';
import { zeroHitText } from '../../calibration/shots/zero/zero-texts';
import { useDocument, useSubject } from '../../core/core-context';
import { bcText, distanceText, measuredVelocityText } from '../../shared/units';
import { textStyles } from '../../ui/styles/text';
import { besideSolution } from '../beside-solution';
import { roundsOfClicks } from '../box-of-shot';
import { clicksOf } from '../seen-clicks';
import { createSolution } from '../solution';
import { CautionLine } from './CautionLine';

const knownOfZero = besideSolution((document, solution) => ({
  hit: zeroHitText(document, solution),
  isSaid: wordOnZero(document, solution) !== undefined,
}));

/** Whose clicks they are, and what of it decides them. */
export function ProfileUsed({ solution }: { solution: BallisticSolution }) {
  const rifles = useDocument((document) => document.rifles);
  const loads = useDocument((document) => document.loads);
  const settings = useDocument((document) => document.settings);
  const { hit, isSaid } = useDocument((document) => knownOfZero(document, solution));
  const rounds = useDocument((document) => roundsOfClicks(document, solution));
  const { checkWordOnZero } = useSubject(createSolution);
  const { rifleName, loadName, values } = clicksOf({ rifles, loads }, solution);
  const texts = [
    rifleName,
    loadName,
    [measuredVelocityText(values.muzzleVelocityFps, settings), rounds].filter(Boolean).join(' with '),
    `G7\u00a0${bcText(values.bcG7)}`,
    [`zero\u00a0${distanceText(values.zeroDistanceM, settings)}`, hit].filter(Boolean).join(', '),
  ];
  const text = texts.filter(Boolean).join(' · ');
  const style = textStyles.smallMutedOnDark;
  // Whoever said so may have pressed the wrong button.
  return isSaid ? (
    <CautionLine onPress={checkWordOnZero} style={style} text={text} />
  ) : (
    <Text style={style}>{text}</Text>
  );
}
