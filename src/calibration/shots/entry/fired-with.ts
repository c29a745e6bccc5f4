import { dialText } from '../../../ballistics/dial-text';
import { ballisticProfileReadiness } from '../../../ballistics/readiness';
import type { Attempt } from '../../../core/steps';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { rifleAt } from '../../../records/rifle/mounted-then';
import { clickTextOf } from '../../../records/rifle/scope-click';
import { isSameClick } from '../../../records/rifle/sight';
import type { Box } from '../../../records/rounds/boxes';
import { isOtherRound, loadAt } from '../../../records/rounds/former-recipes';
import { errorText } from '../../../shared/error-text';
import { listed } from '../../../shared/words';
import { findShot } from '../../ledger/ledger-lookup';
import type { UsedSolutionShotEvent, UsedSolutionSnapshot } from '../../ledger/ledger-types';
import { baselineCalibrationProfileVersion } from '../../profiles/baseline-profile';
import { calibratedPair } from '../../profiles/calibrated-values';
import { distanceZeroedAt } from '../scope/distances-zeroed';
import { zeroAirOf } from '../zero/zero-air';
import { trackingScale } from './fire';
import { loadFired, type NamedLoad, otherLoads } from './named-load';
import { besidePlan } from './noted-anew';
import type { RoundsEntries } from './other-rounds';
import { solvedAnew } from './solved-anew';

/** A shot as it is noted anew, where somebody has named the load that was fired. */
export function asFiredWithNamed(
  document: LocalData,
  shotEventId: string,
  typed: RoundsEntries,
): Attempt<{ shot: UsedSolutionShotEvent }> | undefined {
  const shot = findShot(document.calibration, shotEventId);
  const fired = shot && loadFired(otherLoads(document, shot), typed);
  if (!fired) return undefined;
  return fired.box ? { shot: asFiredFrom(fired.box, fired.load, shot) } : asFiredWith(document, shot, fired);
}

/** With the same clicks, from another box of its load. A plan is for what the load has. */
function asFiredFrom(fromBox: Box, load: LoadProfile, shot: UsedSolutionShotEvent): UsedSolutionShotEvent {
  const isOther = shot.rangeDayRowId !== null && isOtherRound(shot.snapshot.load, load);
  return solvedAnew(isOther ? { ...shot, ...besidePlan() } : shot, { load, fromBox });
}

/** A shot as it would have been recorded with the load that was fired, and its rifle: on the same day, in the same air and with the same clicks. */
function asFiredWith(
  document: LocalData,
  shot: UsedSolutionShotEvent,
  { load: fired, otherRifle }: NamedLoad,
): Attempt<{ shot: UsedSolutionShotEvent }> {
  const { calibration: ledger } = document;
  const { snapshot, rangeDayRowId, usedAt, actualInitialDial: dial } = shot;
  const refused = (message: string) => ({ refusal: { title: 'Cannot save result', message } });
  const own = otherRifle ? rifleThen(document, otherRifle, usedAt) : snapshot.rifle;
  const missing = ballisticProfileReadiness(own, fired);
  if (missing.length > 0) {
    return refused(
      `“${fired.name}” has no clicks yet to compare the shot with. It needs: ${listed(missing)}.`,
    );
  }
  try {
    const { rifle, load } = calibratedPair(ledger, own, loadAt(fired, usedAt));
    const { calculatedAt } = snapshot.calculation;
    const profile = baselineCalibrationProfileVersion(ledger, rifle, load, calculatedAt);
    const planned = rangeDayRowId ? { ...shot, ...besidePlan() } : shot;
    const made = { rifle, load, ballisticProfileVersion: profile, fromBox: undefined };
    if (!otherRifle) return { shot: solvedAnew(planned, made) };
    // The turrets were those of that rifle: as many clicks may be another angle there.
    const actualInitialDial = { ...dial, scopeTrackingScale: trackingScale(profile) };
    const zeroAir = zeroAirOf(document, rifle, load);
    return { shot: solvedAnew({ ...planned, actualInitialDial }, { ...made, zeroAir }) };
  } catch (error) {
    return refused(errorText(error, `The shot could not be calculated with “${fired.name}”.`));
  }
}

const rifleThen = (document: LocalData, rifle: RifleProfile, at: string): RifleProfile => ({
  ...rifleAt(rifle, at),
  zeroDistanceM: distanceZeroedAt(document, rifle, at),
});

/** For which load a shot counts once it was noted anew; empty where that is the same as before. */
export function movedText(
  first: UsedSolutionSnapshot,
  { snapshot, actualInitialDial: dial }: UsedSolutionShotEvent,
): string {
  const { rifle, load, fromBox } = snapshot;
  if (load.id === first.load.id) {
    return fromBox && fromBox.id !== first.fromBox?.id
      ? `This shot is kept as one from “${fromBox.name}” now.`
      : '';
  }
  const isOtherRifle = rifle.id !== first.rifle.id;
  const [now, before] = [snapshot, first].map(
    (fired) => `“${fired.load.name}”${isOtherRifle ? ` of the rifle “${fired.rifle.name}”` : ''}`,
  );
  const turned = dialText(dial.elevationClicks, dial.windClicks);
  const clicks = isSameClick(rifle, first.rifle)
    ? ''
    : ` Its ${turned} count in the clicks of that scope, ${clickTextOf(rifle)}.`;
  return `This shot counts for ${now} now, and no longer for ${before}.${clicks}`;
}
