import { roundTo } from '../../shared/numbers';
import type { DialledAxis, DopeObservation, ObservedGroup } from '../ledger/ledger-types';
import { FIRST_ENTRIES, type ResultEntries } from './result-entries';

/** A saved result as it would be entered now, for the one field that was wrong. */
export function entriesOf({ rawEvidence, group, confidence, notes }: DopeObservation): ResultEntries {
  const entries = { ...FIRST_ENTRIES, confidence: confidence.level, notes };
  switch (rawEvidence.method) {
    case 'not_inspected':
      return { ...entries, inspectionState: 'not_inspected' };
    case 'dialled_to_centre': {
      const { elevation, wind } = rawEvidence;
      return {
        ...entries,
        ...groupEntries(group),
        method: 'dialled',
        elevationChange: text(elevation.change?.magnitude),
        elevationDirection: elevation.change?.direction ?? FIRST_ENTRIES.elevationDirection,
        finalElevationDial: finalDial(elevation),
        windChange: text(wind.change?.magnitude),
        windDirection: wind.change?.direction ?? FIRST_ENTRIES.windDirection,
        finalWindDial: finalDial(wind),
      };
    }
    case 'measured_impact': {
      const { inspectionState, canonicalImpact: impact } = rawEvidence;
      const { centre } = group;
      const isCentreOfItsOwn =
        centre?.verticalMm !== impact.verticalMm || centre.horizontalMm !== impact.horizontalMm;
      return {
        ...entries,
        ...groupEntries({ ...group, centre: isCentreOfItsOwn ? centre : null }),
        inspectionState,
        impactVertical: text(impact.verticalMm / 10),
        impactHorizontal: text(impact.horizontalMm / 10),
      };
    }
  }
}

const text = (value: number | null | undefined): string => (value == null ? '' : String(roundTo(value, 6)));

const finalDial = ({ finalClicks, finalWasEntered }: DialledAxis<unknown>): string =>
  finalWasEntered ? text(finalClicks) : '';

const groupEntries = ({ shotCount, centre, size }: ObservedGroup) => ({
  shotCount: text(shotCount),
  centreVertical: text(centre?.verticalMm),
  centreHorizontal: text(centre?.horizontalMm),
  extremeSpread: text(size?.extremeSpreadMm),
  meanRadius: text(size?.meanRadiusMm),
});
