import { requireFinite, requireIso, requireText } from '../../../shared/record-integrity';
import type { CornerMark, PixelPoint } from '../homography';
import { type Boundary, readBoundary, readCorner, readPixel } from './points';

interface Guess {
  /** From 0 to 1; null when the detector doesn't tell. */
  confidence: number | null;
}

interface ProposedPoint extends Guess {
  id: string;
  pixel: PixelPoint;
}

/** What a detector saw on the photo. Nothing of it counts before the user confirms it. */
export interface TargetPhotoAiProposal {
  id: string;
  proposedAt: string;
  method: 'authenticated_remote_ai' | 'local_detector';
  modelVersion: string;
  targetBoundaryPx: Boundary | null;
  aimPoint: ProposedPoint | null;
  fiducials: readonly (CornerMark & Guess)[];
  shotMarkers: readonly ProposedPoint[];
}

const METHODS: readonly TargetPhotoAiProposal['method'][] = ['authenticated_remote_ai', 'local_detector'];

export function readAiProposal(given: TargetPhotoAiProposal): TargetPhotoAiProposal {
  const id = requireText(given.id, 'AI proposal ID');
  const shotMarkers = readShotMarkers(given.shotMarkers);
  if (!METHODS.includes(given.method)) throw new Error('AI proposal method is not supported.');
  return {
    id,
    proposedAt: requireIso(given.proposedAt, 'AI proposed at'),
    method: given.method,
    modelVersion: requireText(given.modelVersion, 'AI model/detector version'),
    targetBoundaryPx: given.targetBoundaryPx
      ? readBoundary(given.targetBoundaryPx, 'AI target boundary')
      : null,
    aimPoint: given.aimPoint ? readPoint(given.aimPoint, 'AI aim') : null,
    fiducials: given.fiducials.map(({ corner, pixel, confidence }) => ({
      corner: readCorner(corner),
      pixel: readPixel(pixel, `AI ${corner} fiducial proposal`),
      confidence: readConfidence(confidence, 'AI fiducial confidence'),
    })),
    shotMarkers,
  };
}

function readShotMarkers(given: readonly ProposedPoint[]): ProposedPoint[] {
  const seen = new Set<string>();
  return given.map((marker) => {
    if (seen.has(marker.id)) throw new Error(`AI proposal repeats shot marker ${marker.id}.`);
    seen.add(marker.id);
    return readPoint(marker, 'AI shot');
  });
}

const readPoint = ({ id, pixel, confidence }: ProposedPoint, what: string): ProposedPoint => ({
  id: requireText(id, `${what} proposal ID`),
  pixel: readPixel(pixel, `${what} proposal`),
  confidence: readConfidence(confidence, `${what} confidence`),
});

function readConfidence(given: number | null, label: string): number | null {
  if (given === null) return null;
  const confidence = requireFinite(given, label);
  if (confidence < 0 || confidence > 1) throw new Error(`${label} must be from 0 to 1.`);
  return confidence;
}
