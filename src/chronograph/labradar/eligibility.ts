/*
 * Decides whether a mean muzzle velocity and a fitted G7 coefficient may be offered for applying,
 * and words the reason either way. The import's manifest is examined first and its outcome is
 * shared: when it fails, both answers are refusals with the same text, whatever the other evidence
 * says. Past that gate the two are judged apart, so a missing fit doesn't hold back the mean.
 */
import type { ApparentG7FitResult } from '../../ballistics/solver/apparent-g7-types';
import { isSha256 } from '../../shared/sha256';
import { isCompleteLabradarImport } from './parse-labradar';

export interface Eligibility {
  eligible: boolean;
  reason: string;
}

/** Whether the explicit apply actions may be offered. */
export interface LabradarCalibrationEligibility {
  sourceManifestVerified: boolean;
  meanV0: Eligibility;
  apparentG7: Eligibility;
}

export interface LabradarEvidence {
  importData: unknown;
  acceptedVelocitiesFps: readonly number[];
  meanFps: number | null;
  fitResult: ApparentG7FitResult | null;
}

const UNVERIFIED =
  'Record only: parser/source SHA-256 manifest is absent or incomplete; re-import the original files.';

export function labradarCalibrationEligibility({
  importData,
  acceptedVelocitiesFps,
  meanFps,
  fitResult,
}: LabradarEvidence): LabradarCalibrationEligibility {
  const sourceManifestVerified = isManifestVerified(importData);
  const eligibility = (isSound: boolean, offer: string, refusal: string): Eligibility => {
    // Comes before the look at `isSound`, so the reader is told to re-import rather than sent
    // after a better mean or fit.
    if (!sourceManifestVerified) return { eligible: false, reason: UNVERIFIED };
    return { eligible: isSound, reason: isSound ? offer : refusal };
  };
  return {
    sourceManifestVerified,
    meanV0: eligibility(
      acceptedVelocitiesFps.length > 0 && isPositive(meanFps),
      'Eligible for a separate explicit, versioned APPLY MEAN V0 action.',
      'Record only: no finite reviewed mean V0 is available.',
    ),
    apparentG7: eligibility(
      isSoundFit(fitResult),
      'Eligible for a separate explicit, versioned APPLY APPARENT G7 action; residual evidence remains attached.',
      'Record only: the apparent-G7 fit is absent, blocked, or has no retained residual evidence.',
    ),
  };
}

/**
 * `Number.isFinite` converts nothing: null, undefined, NaN and infinities give false, which is
 * what makes the `value!` after it hold. Zero is refused too.
 */
const isPositive = (value: number | null | undefined): boolean => Number.isFinite(value) && value! > 0;

/**
 * With a null fit the first comparison is already false, so the later lines may read `fit` without
 * a guard.
 */
const isSoundFit = (fit: ApparentG7FitResult | null): boolean =>
  fit?.status === 'qualified' &&
  isPositive(fit.fittedBcG7) &&
  fit.reference?.approvedForProduction === true &&
  fit.residuals.length > 0;

function isManifestVerified(importData: unknown): boolean {
  // Must come first: it narrows the unknown value, and the lines below read the manifest and
  // counts without guards.
  if (!isCompleteLabradarImport(importData)) return false;
  const { sourceSetSha256, parsedModelSha256, sourceFiles } = importData.parserManifest;
  return (
    isSha256(sourceSetSha256) &&
    isSha256(parsedModelSha256) &&
    sourceFiles.length === importData.reportFileCount + importData.trackFileCount &&
    sourceFiles.every(({ byteLength, sha256 }) => byteLength >= 0 && isSha256(sha256))
  );
}
