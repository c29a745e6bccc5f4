import { useDocument, useSubject } from '../../core/core-context';
import { calibrationCautions } from '../calibration-cautions';
import { firingContext } from '../firing-context';
import { createSolution } from '../solution';
import { CautionLine } from './CautionLine';

/** Tells which calibrated values are no longer used, or in doubt, since the records have changed. */
export function CalibrationCautions({ onStrong = false }: { /** For a dark card. */ onStrong?: boolean }) {
  const { checkCalibration } = useSubject(createSolution);
  const context = useDocument(firingContext);
  const settings = useDocument((document) => document.settings);
  const cautions = calibrationCautions(context, settings);
  if (cautions.length === 0) return null;
  const text = cautions.map((caution) => caution.text).join(' ');
  return <CautionLine onPress={checkCalibration} onStrong={onStrong} text={text} />;
}
