import { useDocument, useSubject } from '../../core/core-context';
import { withChosenUnits } from '../../shared/units-in-text';
import { calibrationCautions } from '../calibration-cautions';
import { firingContext } from '../firing-context';
import { createSolution } from '../solution';
import { CautionLine } from './CautionLine';

interface CalibrationCautionsProps {
  /** For a dark card. */
  onStrong?: boolean;
  /** Those that the shooter has called right, for whoever wants to know what the clicks rest on. */
  isKept?: boolean;
}

/** Tells which calibrated values are no longer used, or in doubt, since the records have changed. */
export function CalibrationCautions({ onStrong = false, isKept = false }: CalibrationCautionsProps) {
  const { checkCalibration } = useSubject(createSolution);
  const context = useDocument(firingContext);
  const settings = useDocument((document) => document.settings);
  const told = calibrationCautions(context, settings).filter((caution) => caution.isKept === isKept);
  if (told.length === 0) return null;
  const text = withChosenUnits(told.map((caution) => caution.text).join(' '), settings);
  return (
    <CautionLine isQuiet={isKept} onPress={() => checkCalibration(isKept)} onStrong={onStrong} text={text} />
  );
}
