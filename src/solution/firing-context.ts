import { ballisticProfileReadiness } from '../ballistics/readiness';
import { applyCalibrationProfileVersion } from '../calibration/apply-profile';
import { baselineCalibrationProfileVersion } from '../calibration/baseline-profile';
import type { CalibrationLedger, CalibrationProfileVersion } from '../calibration/ledger-types';
import { listOverriddenEdits, type OverriddenEdit } from '../calibration/overridden-edits';
import { currentCalibrationProfileHead } from '../calibration/profile-versions';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { activeLoad, activeRifle } from '../records/active-pair';
import { assessLoadRifleCompatibility } from '../records/chambering';
import { type LoadProfileProvenance, resolveLoadProfileProvenance } from '../records/provenance';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { errorText } from '../shared/error-text';

/** The rifle and load that a solution is calculated with, and what it takes to choose and judge them. */
export interface FiringContext extends CalibratedPair {
  visibleRifles: RifleProfile[];
  visibleLoads: LoadProfile[];
  /** The loads that may be fired in their own rifle. */
  compatibleLoads: LoadProfile[];
  activeRifle?: RifleProfile;
  activeLoad?: LoadProfile;
  activeLoadProvenance?: LoadProfileProvenance;
}

interface CalibratedPair {
  /** The calibration profile applied to the active pair. */
  calibrationProfileHead?: CalibrationProfileVersion;
  /** The active rifle with the calibration laid over it: the calculator sees this one. */
  calibratedRifle?: RifleProfile;
  calibratedLoad?: LoadProfile;
  baselineProfileVersionId?: string;
  /** What is still missing before a solution can be calculated. */
  profileReadiness: string[];
  /** What was changed in the records since, but doesn't reach the solution. */
  overriddenEdits: OverriddenEdit[];
}

const READ_PARTS = [
  'rifles',
  'loads',
  'activeRifleId',
  'activeLoadId',
  'calibration',
  'chronographSessions',
] as const satisfies readonly (keyof LocalData)[];

let remembered: { document: LocalData; context: FiringContext } | undefined;

/** Worked out once for the same records: every key typed into the conditions makes a new document. */
export function firingContext(document: LocalData): FiringContext {
  const known = remembered;
  if (known && READ_PARTS.every((part) => known.document[part] === document[part])) return known.context;
  remembered = { document, context: contextOf(document) };
  return remembered.context;
}

function contextOf(document: LocalData): FiringContext {
  const visibleRifles = document.rifles.filter(isPersonalItemVisible);
  const visibleLoads = document.loads.filter(isPersonalItemVisible);
  const compatibleLoads = visibleLoads.filter((load) => {
    const rifle = visibleRifles.find(({ id }) => id === load.rifleId);
    return rifle && assessLoadRifleCompatibility(rifle, load).compatible;
  });
  const rifle = activeRifle(document);
  const load = activeLoad(document);
  return {
    visibleRifles,
    visibleLoads,
    compatibleLoads,
    activeRifle: rifle,
    activeLoad: load,
    activeLoadProvenance: load && resolveLoadProfileProvenance(load, document.chronographSessions),
    ...calibratedPair(document.calibration, rifle, load),
  };
}

function calibratedPair(
  calibration: CalibrationLedger,
  rifle: RifleProfile | undefined,
  load: LoadProfile | undefined,
): CalibratedPair {
  const asRecorded = { calibratedRifle: rifle, calibratedLoad: load, overriddenEdits: [] };
  if (!rifle || !load) return { ...asRecorded, profileReadiness: ballisticProfileReadiness(rifle, load) };
  const recorded = { rifle, load };
  const head = currentCalibrationProfileHead(calibration, rifle.id, load.id) ?? undefined;
  try {
    const calibrated = head ? applyCalibrationProfileVersion(rifle, load, head) : recorded;
    return {
      calibrationProfileHead: head,
      calibratedRifle: calibrated.rifle,
      calibratedLoad: calibrated.load,
      baselineProfileVersionId: baselineCalibrationProfileVersion(
        calibration,
        calibrated.rifle,
        calibrated.load,
      ).id,
      profileReadiness: ballisticProfileReadiness(calibrated.rifle, calibrated.load),
      overriddenEdits: listOverriddenEdits(calibration, recorded, calibrated),
    };
  } catch (error) {
    // Neither the records alone nor an impossible profile may be fired with, so nothing is calculated.
    const reason = errorText(error, 'The applied calibration profile cannot be used.');
    return { ...asRecorded, calibrationProfileHead: head, profileReadiness: [reason] };
  }
}
