import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { fireSolution } from '../calibration/shots/fire';
import type { DocumentStore } from '../document/document-store';
import type { Dialogs } from '../platform/dialogs';
import { nowIso } from '../shared/times';
import type { PrintableTarget } from '../targets/calibration/printable-target';
import { withPrintedTargets } from '../targets/photos/printed-targets';
import { createTargetPhotoTargetLink } from '../targets/photos/target-link';
import { firingContext } from './firing-context';
import { assessSolutionFreshness } from './freshness';

/** The turrets as the shooter typed them, in clicks; up and right are positive. */
export interface DialTexts {
  elevation: string;
  wind: string;
}

/** What the solution says to dial. */
export function recommendedDial(solution: BallisticSolution | null): DialTexts {
  if (!solution) return { elevation: '', wind: '' };
  const { elevationClicks, elevationDirection, windClicks, windDirection } = solution;
  const signed = (clicks: number, isNegative: boolean) => `${isNegative ? '-' : ''}${clicks}`;
  return {
    elevation: signed(elevationClicks, elevationDirection === 'DOWN'),
    wind: windDirection === 'CENTER' ? '0' : signed(windClicks, windDirection === 'LEFT'),
  };
}

export interface UsedSolutionPorts {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  dialogs: Dialogs;
  /** The sheet that is shot at unless a plan names another one. */
  targetInUse(): PrintableTarget;
}

/** Keeps the saved solution as the one that was fired, with the dial that was really set. */
export function recordUsedSolution(
  { documents, dialogs, targetInUse }: UsedSolutionPorts,
  { elevation: elevationDial, wind: windDial }: DialTexts,
): void {
  const document = documents.latest();
  const { lastSolution: solution, environment, calibration } = document;
  const { calibratedRifle: rifle, calibratedLoad: load, baselineProfileVersionId } = firingContext(document);
  const freshness =
    solution && assessSolutionFreshness(solution, rifle, load, environment, baselineProfileVersionId);
  const target = targetInUse();
  const fired = fireSolution(calibration, {
    solution,
    rifle,
    load,
    staleReasons: freshness?.reasons ?? [],
    elevationDial,
    windDial,
    currentTargetId: target.targetId,
    usedAt: nowIso(),
  });
  if (fired.refusal) {
    dialogs.show(fired.refusal);
    return;
  }
  documents.update((current) => {
    const next = { ...current, calibration: fired.ledger };
    return fired.isOnCurrentTarget ? withPrintedTargets(next, [createTargetPhotoTargetLink(target)]) : next;
  });
  // A change that the document refused has told the user so itself.
  if (fired.notice && documents.latest() !== document) dialogs.show(fired.notice);
}
