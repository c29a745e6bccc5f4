import { useDocument, useSubject } from '../../core/core-context';
import { formerVelocity } from '../check-velocity';
import { createSolution } from '../solution';
import { CautionLine } from './CautionLine';

/** Tells where the load's velocity is that of a former barrel. */
export function VelocityCaution() {
  const { checkVelocity } = useSubject(createSolution);
  const text = useDocument((document) => formerVelocity(document)?.text);
  return text ? <CautionLine onPress={checkVelocity} onStrong text={text} /> : null;
}
