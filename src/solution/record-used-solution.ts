import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { parseActualDialClicks } from '../calibration/shots/actual-dial';
import { fireSolution } from '../calibration/shots/fire';
import { shotOfSolution } from '../calibration/shots/mistake';
import type { Notice } from '../core/asking';
import { type Attempt, type Step, type StepPorts, takeStep } from '../core/steps';
import type { LocalData } from '../document/local-data';
import type { DialogButton } from '../platform/dialogs';
import { nowIso } from '../shared/times';
import { distanceText } from '../shared/units';
import type { PrintableTarget } from '../targets/calibration/printable-target';
import { withPrintedTargets } from '../targets/photos/printed-targets';
import { createTargetPhotoTargetLink } from '../targets/photos/target-link';
import { type DialDoubt, doubtDial } from './dial-doubt';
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

export interface UsedSolutionPorts extends StepPorts {
  /** The sheet that is shot at unless a plan names another one. */
  targetInUse(): PrintableTarget;
  /** Opens the form for the result of a shot. */
  enterResult(shotEventId: string): void;
}

/** Keeps the saved solution as the one that was fired, with the dial that was really set. */
export function recordUsedSolution(ports: UsedSolutionPorts, dial: DialTexts): void {
  const { lastSolution: dialled } = ports.documents.latest();
  const record = (confirmed: DialTexts) =>
    void takeStep(
      ports,
      (document) => replacedSince(dialled, document) ?? firedSolution(document, ports, confirmed),
    );
  const doubt = doubtOf(dialled, dial);
  if (!doubt) {
    record(dial);
    return;
  }
  const { message, meant } = doubt;
  const buttons: DialogButton[] = [
    { label: 'CHANGE THE DIAL', look: 'cancel' },
    { label: 'KEEP AS ENTERED', look: meant ? 'destructive' : undefined, onPress: () => record(dial) },
  ];
  if (meant) {
    const { elevationClicks, windClicks } = meant.dial;
    // The phone offers the last one most.
    buttons.push({
      label: meant.label,
      onPress: () => record({ elevation: `${elevationClicks}`, wind: `${windClicks}` }),
    });
  }
  ports.dialogs.show({ title: 'Is the dial right?', message, buttons });
}

function doubtOf(solution: BallisticSolution | null, { elevation, wind }: DialTexts): DialDoubt | null {
  const typed = parseActualDialClicks(elevation, wind);
  const recommended = recommendedDial(solution);
  const solved = parseActualDialClicks(recommended.elevation, recommended.wind);
  return solution?.inputs && typed && solved ? doubtDial(solution, solved, typed) : null;
}

/** A spoken command may calculate while the question about the dial stands there. */
function replacedSince(
  dialled: BallisticSolution | null,
  { lastSolution, settings }: LocalData,
): { refusal: Notice } | null {
  if (!dialled || dialled.calculatedAt === lastSolution?.calculatedAt) return null;
  const distance = distanceText(dialled.distanceM, settings);
  return {
    refusal: {
      title: 'Another solution was calculated meanwhile',
      message: `Nothing was recorded. If you fired at ${distance}, calculate that distance again, enter the dial, and record it then.`,
    },
  };
}

function firedSolution(
  document: LocalData,
  { targetInUse, enterResult }: Pick<UsedSolutionPorts, 'targetInUse' | 'enterResult'>,
  { elevation: elevationDial, wind: windDial }: DialTexts,
): Attempt<Step> {
  const { lastSolution: solution, environment, calibration } = document;
  if (solution && shotOfSolution(calibration, solution)) {
    return {
      refusal: {
        title: 'Already recorded',
        message: 'This solution was recorded once. Calculate again to record another shot.',
      },
    };
  }
  const target = targetInUse();
  const { calibratedRifle: rifle, calibratedLoad: load, baselineProfileVersionId } = firingContext(document);
  const freshness =
    solution && assessSolutionFreshness(solution, rifle, load, environment, baselineProfileVersionId);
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
  if (fired.refusal) return fired;
  const next = { ...document, calibration: fired.ledger };
  const shotEventId = fired.ledger.shotEvents.at(-1)?.id ?? '';
  return {
    document: fired.isOnCurrentTarget
      ? withPrintedTargets(next, [createTargetPhotoTargetLink(target)])
      : next,
    notice: fired.notice && {
      ...fired.notice,
      buttons: [{ label: 'OK' }, { label: 'ENTER RESULT', onPress: () => enterResult(shotEventId) }],
    },
  };
}
