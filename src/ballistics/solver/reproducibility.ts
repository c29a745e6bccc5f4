/*
 * Labels a solution with what it was calculated from: checksums of the constants and of the drag
 * data, and an FNV-1a hash over the problem's inputs as JSON text. The fixed member list sets the
 * order of that text, so equal problems hash alike however their objects were built. It also
 * filters at every depth: an input whose name isn't in the list can change without changing the
 * fingerprint.
 */
import type { G7DragModel } from './drag';
import type { PointMassProblem, SolverReproducibility } from './point-mass-types';

/** The SHA-256 of the solver's constants, so that a stored solution tells which ones it came from. */
export const CONSTANTS_CHECKSUM = 'a7bf3770df5feda3bf63ed35c4c89902210d88989cfb6a6cfe0e5846fdea8a9d';

/** Every member of a problem and of its records, in the order that the fingerprint reads them. */
const FINGERPRINTED_MEMBERS = [
  'mv mass bc atmo wind zero target latitude click integrator dragChecksum',
  'temperatureC stationPressureHpa relativeHumidityPercent',
  'fromAzimuthDeg speedMps followsSlope',
  'rangeM sightHeightM atmosphere',
  'slantRangeM azimuthDeg inclinationDeg',
  'angularSizeRad rounding',
  'absoluteTolerance relativeTolerance initialStepS maxStepS',
].flatMap((members) => members.split(' '));

export function baseReproducibility(problem: PointMassProblem, drag: G7DragModel): SolverReproducibility {
  const dragDataChecksum = drag.reference.sha256 || 'unapproved';
  // An option left out counts as null, so it hashes like one that was passed as null.
  const input = {
    mv: problem.muzzleVelocityMps,
    mass: problem.projectileMassKg ?? null,
    bc: problem.bcG7,
    atmo: problem.atmosphere,
    wind: problem.wind ?? null,
    zero: problem.zero,
    target: problem.target,
    latitude: problem.latitudeDeg ?? null,
    click: problem.click ?? null,
    integrator: problem.integrator ?? null,
    dragChecksum: dragDataChecksum,
  };
  const fingerprint = `fnv1a32-${fnv1a32(JSON.stringify(input, FINGERPRINTED_MEMBERS))}`;
  return {
    semanticVersion: '0.2.0-g7-core',
    constantsChecksum: CONSTANTS_CHECKSUM,
    dragDataChecksum,
    optionsFingerprint: fingerprint,
    canonicalInputFingerprint: fingerprint,
  };
}

function fnv1a32(text: string): string {
  let hash = 2166136261;
  // Math.imul keeps the low 32 bits of the product, which plain multiplication would round away
  // above 2^53.
  for (let i = 0; i < text.length; i += 1) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619);
  // The hash may be negative here; >>> 0 makes it unsigned, so -1 becomes ffffffff. The padding
  // keeps the eight digits that the check of stored solutions demands.
  return (hash >>> 0).toString(16).padStart(8, '0');
}
