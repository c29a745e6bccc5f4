/*
 * Shows the apparent-G7 fit of a session: first the verdict and its extent, then a bar for each
 * residual, then one line per round and one warning per blocker of the whole fit. Everything comes
 * from the stored fit result; nothing is fitted here.
 */
import type { ApparentG7FitResult } from '../../../ballistics/solver/apparent-g7-types';
import { inWords, spaced } from '../../../shared/words';
import { fitAlsoHolds } from '../../left-out';
import type { LabradarReportModel } from '../../report/report-model';
import { body, muted, type StatusLine, success, warning } from '../../status-line';
import { StatusLines } from '../StatusLines';
import { BarGraph } from './BarGraph';
import { RESIDUAL_REACH, residualBars } from './graph-bars';
import { decimals } from './panel-texts';

/** How well one drag coefficient explains what was measured. */
export function FitEvidence({ model }: { model: LabradarReportModel }) {
  const fit = model.fitEvidence?.result;
  // A model without a fit ends here, so the lines and bars below can read the result without
  // further checks.
  if (!fit) return <StatusLines lines={[muted('No apparent-G7 fit evidence.')]} />;
  return (
    <>
      <StatusLines lines={fitLines(fit, model)} />
      <BarGraph
        bars={residualBars(fit.residuals)}
        empty="No retained fit residuals."
        legend="FIT RESIDUALS · measured − predicted · fps"
        reach={RESIDUAL_REACH}
      />
      <StatusLines
        lines={[
          ...roundLines(fit),
          ...fit.blockers.map(({ code, message }) => warning(`${inWords(code)}: ${message}`)),
        ]}
      />
    </>
  );
}

/**
 * Only the status "qualified" is shown as a success; any other status, including one added later,
 * falls to a warning. The second line tells how much data the verdict rests on.
 */
function fitLines(fit: ApparentG7FitResult, model: LabradarReportModel): StatusLine[] {
  const { status, fittedBcG7, residualRmsFps, acceptedShotCount, acceptedPointCount, rangeSpanM } = fit;
  const verdict = `${status.toUpperCase()} · fitted G7 ${decimals(fittedBcG7, 4)} · residual RMS ${decimals(residualRmsFps, 2)} fps`;
  return [
    status === 'qualified' ? success(verdict) : warning(verdict),
    body(
      `${acceptedShotCount} accepted round(s)${fitAlsoHolds(fit, model.importData, model)} · ${acceptedPointCount} point(s) · span ${decimals(rangeSpanM, 1)} m · confidence ${fit.confidence.level.toUpperCase()}`,
    ),
  ];
}

const roundLines = ({ perShotFits }: ApparentG7FitResult): StatusLine[] =>
  perShotFits.map(({ shotId, fittedBcG7, residualRmsFps, includedPointCount, blockers }) => {
    // An empty blocker list joins to an empty string, which is falsy, so the round's line then
    // ends after its point count without a dangling separator.
    const codes = blockers.map(({ code }) => spaced(code)).join(', ');
    const round = `${shotId} · G7 ${decimals(fittedBcG7, 4)} · RMS ${decimals(residualRmsFps, 2)} fps · ${includedPointCount} point(s)`;
    return muted(codes ? `${round} · ${codes}` : round);
  });
