import { isSameContent } from '../../../shared/same-content';
import type { EvidenceProjection } from '../records/evidence-types';
import type { DevelopmentRun } from '../records/run-types';
import { developmentFingerprint } from '../values/fingerprint';
import { appendDevelopmentEvidenceProjectionEvents, createDevelopmentEvidenceProjection } from './projection';

/** What is said of a projection that its run and its events don't make. */
export interface ProjectionRefusals {
  fingerprint: string;
  /** The run isn't there, or has no such test point. */
  scope: string;
  events: string;
}

/** Makes the projection once more: what comes out must be the very same. */
export function assertProjectionOf(
  run: DevelopmentRun | undefined,
  projection: EvidenceProjection,
  refusals: ProjectionRefusals,
): void {
  const points = new Set(run?.results.map(({ testPointId }) => testPointId));
  if (!run || !projection.events.every(({ testPointId }) => points.has(testPointId))) {
    throw new Error(refusals.scope);
  }
  const again = appendDevelopmentEvidenceProjectionEvents(
    createDevelopmentEvidenceProjection(run),
    projection.events,
  );
  if (isSameContent(again, projection)) return;
  const { fingerprint, ...content } = projection;
  throw new Error(developmentFingerprint(content) === fingerprint ? refusals.events : refusals.fingerprint);
}
