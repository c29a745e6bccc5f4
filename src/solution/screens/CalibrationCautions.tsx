import { useDocument, useSubject } from '../../core/core-context';
import { calibrationCautions } from '../calibration-cautions';
import { firingContext } from '../firing-context';
import { createSolution } from '../solution';
import { CautionLine } from './CautionLine';

interface CalibrationCautionsProps {
  /** For a dark card. */
  onStrong?: boolean;
  /** What the shooter has called right is told, too: the clicks rest on that. */
  isBesideClicks?: boolean;
}

/** Tells which calibrated values are no longer used, or in doubt, since the records have changed. */
export function CalibrationCautions({ onStrong = false, isBesideClicks = false }: CalibrationCautionsProps) {
  const { checkCalibration } = useSubject(createSolution);
  const context = useDocument(firingContext);
  const settings = useDocument((document) => document.settings);
  const cautions = calibrationCautions(context, settings);
  const open = cautions.filter(({ isKept }) => !isKept);
  const told = open.length > 0 || !isBesideClicks ? open : cautions;
  if (told.length === 0) return null;
  const text = told.map((caution) => caution.text).join(' ');
  return (
    <CautionLine isQuiet={open.length === 0} onPress={checkCalibration} onStrong={onStrong} text={text} />
  );
}
