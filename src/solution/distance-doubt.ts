import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { CalibrationLedger } from '../calibration/ledger/ledger-types';
import { isMistake } from '../calibration/ledger/standing-shots';
import type { LocalData } from '../document/local-data';
import { grouped } from '../shared/grouped';
import { isNearlyAt } from '../shared/near';
import { remembered } from '../shared/remembered';
import { distanceText } from '../shared/units';
import type { SpokenDoubt } from './announcement';
import { hasSlowedBelow } from './flight-notices';

// The distance changes from shot to shot, so nobody is asked about it: what makes it look mistyped stands beside its clicks.

interface DistanceDoubt {
  text: string;
  aloud: SpokenDoubt;
}

/** The longest way that turrets have, with a tilted mount. */
const MOST_TURNED_RAD = 0.045;

const distancesByLoad = remembered((ledger: CalibrationLedger) =>
  grouped(
    ledger.shotEvents.filter(({ id }) => !isMistake(ledger, id)),
    ({ snapshot }) => snapshot.load.id,
  ),
);

/** Where the load was shot that a zero too many or too few makes this distance of; undefined where it can well be meant. */
function meantInstead({ calibration }: LocalData, solution: BallisticSolution): number | undefined {
  const { distanceM, loadId, inputs } = solution;
  const shotAt = (distancesByLoad(calibration).get(loadId) ?? []).map(({ target }) => target.distanceM);
  const known = [inputs.zeroDistanceM, ...shotAt];
  if (known.some((each) => isNearlyAt(each, distanceM))) return undefined;
  const isFartherThanAll = known.every((each) => each < distanceM);
  // Whoever shoots farther than before does so with a bullet that is still fast there.
  if (isFartherThanAll && !hasSlowedBelow(1, solution)) return undefined;
  return shotAt.findLast((each) => [each * 10, each / 10].some((slip) => isNearlyAt(slip, distanceM)));
}

/** Why the distance of a solution looks mistyped; null where nothing speaks against it. */
export function distanceDoubt(document: LocalData, solution: BallisticSolution): DistanceDoubt | null {
  const { distanceM, elevationRadSigned, elevationClicks } = solution;
  if (Math.abs(elevationRadSigned) > MOST_TURNED_RAD) {
    return {
      text: `${elevationClicks} clicks are more than any scope can turn. Is the distance right?`,
      aloud: { doubt: 'too many clicks' },
    };
  }
  const meantM = meantInstead(document, solution);
  if (meantM === undefined) return null;
  const [now, meant] = [distanceM, meantM].map((each) => distanceText(each, document.settings));
  return {
    text: `You have shot this load at ${meant}, and never near ${now}. Is the distance right?`,
    aloud: { doubt: 'other distance' },
  };
}
