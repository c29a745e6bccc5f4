import { ballisticProfileReadiness } from '../../../ballistics/readiness';
import type { Attempt } from '../../../core/steps';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile } from '../../../records/record-types';
import { loadAt } from '../../../records/rounds/former-recipes';
import { errorText } from '../../../shared/error-text';
import { listed } from '../../../shared/words';
import { findShot } from '../../ledger/ledger-lookup';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { baselineCalibrationProfileVersion } from '../../profiles/baseline-profile';
import { calibratedPair } from '../../profiles/calibrated-values';
import { loadFired, otherLoads } from './named-load';
import { besidePlan } from './noted-anew';
import type { RoundsEntries } from './other-rounds';
import { solvedAnew } from './solved-anew';

/** A shot as it is noted anew, where somebody has typed the name of the load that was fired. */
export function asFiredWithNamed(
  document: LocalData,
  shotEventId: string,
  typed: RoundsEntries,
): Attempt<{ shot: UsedSolutionShotEvent }> | undefined {
  const shot = findShot(document.calibration, shotEventId);
  const fired = shot && loadFired(otherLoads(document, shot), typed);
  return fired && asFiredWith(document.calibration, shot, fired);
}

/** A shot as it would have been recorded with the load that was fired: on the same day, in the same air and with the same clicks. */
function asFiredWith(
  ledger: CalibrationLedger,
  shot: UsedSolutionShotEvent,
  fired: LoadProfile,
): Attempt<{ shot: UsedSolutionShotEvent }> {
  const { snapshot, rangeDayRowId } = shot;
  const { calculatedAt } = snapshot.calculation;
  const refused = (message: string) => ({ refusal: { title: 'Cannot save result', message } });
  const missing = ballisticProfileReadiness(snapshot.rifle, fired);
  if (missing.length > 0) {
    return refused(
      `“${fired.name}” has no clicks yet to compare the shot with. It needs: ${listed(missing)}.`,
    );
  }
  try {
    const { rifle, load } = calibratedPair(ledger, snapshot.rifle, loadAt(fired, shot.usedAt));
    const profile = baselineCalibrationProfileVersion(ledger, rifle, load, calculatedAt);
    const planned = rangeDayRowId ? { ...shot, ...besidePlan() } : shot;
    return {
      shot: solvedAnew(planned, { rifle, load, ballisticProfileVersion: profile, fromBox: undefined }),
    };
  } catch (error) {
    return refused(errorText(error, `The shot could not be calculated with “${fired.name}”.`));
  }
}
