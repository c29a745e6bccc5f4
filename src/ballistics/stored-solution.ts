import { preferStored } from '../shared/prefer-stored';
import { isRecord, listOf, membersOf, textOf } from '../shared/stored-values';
import { normalizeEnvironment } from './environment/environment';
import type { BallisticSolution } from './firing-solution-types';
import { levelWindClicks } from './slope-wind';
import { standardG7DragModel } from './solver/drag';

const SHA256 = /^[0-9a-f]{64}$/i;
const FINGERPRINT = /^(?:fnv1a32-[0-9a-f]{8}|[0-9a-f]{64})$/i;
const SPIN_DRIFT = /\bspin[ -]?drift\b/i;

/** A saved solution as long as this solver could have made it, else null; one without a fault comes back itself. */
export function normalizeStoredSolution(value: unknown): BallisticSolution | null {
  if (!isRecord(value) || !isOfThisSolver(value) || !saysWhatToDial(value)) return null;
  const solution = value as unknown as BallisticSolution;
  // Earlier releases warned of a spin drift that no solution has.
  const warnings = listOf(solution.warnings)
    .map(textOf)
    .filter((warning) => !SPIN_DRIFT.test(warning));
  const environment = normalizeEnvironment(solution.inputs.environment);
  const inputs = preferStored(solution.inputs, { ...solution.inputs, environment });
  // Earlier releases solved for a level wind, which isn't what to dial on a slope.
  if (solution.levelWindRad === undefined && levelWindClicks({ ...solution, inputs }) !== null) return null;
  return preferStored(value, {
    ...solution,
    warnings: preferStored(solution.warnings, warnings),
    inputs,
  });
}

/** Whether everything that the card shows first can be shown. */
function saysWhatToDial({ inputs, ...solution }: Record<string, unknown>): boolean {
  const { distanceM, elevationClicks, windClicks, calculatedAt, elevationDirection, windDirection } =
    solution;
  const { label = '' } = membersOf(membersOf(inputs).scopeAdjustment);
  return (
    [distanceM, elevationClicks, windClicks].every(Number.isFinite) &&
    [calculatedAt, elevationDirection, windDirection, label].every((text) => typeof text === 'string')
  );
}

function isOfThisSolver({
  outputSchemaVersion,
  inputs,
  impactEnergyJ,
  contributions,
  solver,
}: Record<string, unknown>): boolean {
  return (
    outputSchemaVersion === 2 &&
    isRecord(inputs) &&
    isRecord(inputs.profile) &&
    isRecord(inputs.zeroAtmosphere) &&
    Number.isFinite(impactEnergyJ) &&
    isRecord(contributions) &&
    contributions.decomposition === 'ordered-counterfactual-v1' &&
    isRecord(solver) &&
    textOf(solver.dragDataChecksum).toLowerCase() === standardG7DragModel.reference.sha256 &&
    textOf(solver.semanticVersion).startsWith('0.2.') &&
    SHA256.test(textOf(solver.constantsChecksum)) &&
    FINGERPRINT.test(textOf(solver.optionsFingerprint)) &&
    FINGERPRINT.test(textOf(solver.canonicalInputFingerprint))
  );
}
