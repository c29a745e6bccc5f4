import { nowIso } from '../../../shared/times';
import type { DevelopmentShot, ObservationSource } from '../records/run-types';
import { stableDevelopmentUuid } from '../values/ids';

interface MeasuredVelocity extends Pick<DevelopmentShot, 'id' | 'shotNumber' | 'velocityFps'> {
  source: ObservationSource;
  /** What was imported names its source and its place in it. */
  sourceReference?: string | null;
  sourceObservationId?: string | null;
}

/** A shot of which only the velocity is known yet, and where that is from. */
export const shotWithVelocity = ({
  id,
  shotNumber,
  velocityFps,
  source,
  sourceReference = null,
  sourceObservationId = null,
}: MeasuredVelocity): DevelopmentShot => ({
  id,
  shotNumber,
  firedAt: null,
  velocityFps,
  impactXmm: null,
  impactYmm: null,
  source,
  sourceReference,
  sourceObservationId,
  velocitySource: source,
  velocitySourceReference: sourceReference,
  velocitySourceObservationId: sourceObservationId,
  impactSource: null,
  impactSourceReference: null,
  impactSourceObservationId: null,
  calledErrorAtShot: false,
  notes: '',
});

/** Two phones that read a file have one shot for each of its rounds, wherever either puts it. */
export const importedShotId = (sourceReference: string, sourceObservationId: string): string =>
  stableDevelopmentUuid(`imported-shot|${sourceReference}|${sourceObservationId}`);

/** Two phones that move a typed shot have one copy of it, too. */
export const movedShotId = (shotId: string): string => stableDevelopmentUuid(`moved-shot|${shotId}`);

/** A shot that was read from a file. */
export const importedShot = (
  measured: Omit<MeasuredVelocity, 'id'> & { sourceReference: string; sourceObservationId: string },
  noted: Partial<Pick<DevelopmentShot, 'firedAt' | 'notes'>> = {},
): DevelopmentShot => ({
  ...shotWithVelocity({
    ...measured,
    id: importedShotId(measured.sourceReference, measured.sourceObservationId),
  }),
  placedAt: nowIso(),
  ...noted,
});
