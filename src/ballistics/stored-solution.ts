import { isRecord, listOf, textOf } from '../shared/stored-values';
import { normalizeEnvironment } from './environment/environment';
import type { BallisticSolution } from './firing-solution-types';
import { standardG7DragModel } from './solver/drag';

const SHA256 = /^[0-9a-f]{64}$/i;
const FINGERPRINT = /^(?:fnv1a32-[0-9a-f]{8}|[0-9a-f]{64})$/i;
const SPIN_DRIFT = /\bspin[ -]?drift\b/i;

/** A saved solution as long as this solver could have made it, else null; one without a fault comes back itself. */
export function normalizeStoredSolution(value: unknown): BallisticSolution | null {
  if (!isRecord(value) || !isOfThisSolver(value)) return null;
  const solution = value as unknown as BallisticSolution;
  // Earlier releases warned of a spin drift that no solution has.
  const stored = listOf(solution.warnings);
  const warnings = stored.filter((warning) => !SPIN_DRIFT.test(textOf(warning))) as string[];
  const environment = normalizeEnvironment(solution.inputs.environment);
  const isSound =
    solution.warnings === stored &&
    warnings.length === stored.length &&
    environment === solution.inputs.environment;
  return isSound ? solution : { ...solution, warnings, inputs: { ...solution.inputs, environment } };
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
