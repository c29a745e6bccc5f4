import { leastMissRad } from '../../../ballistics/group-centre';
import { elevationInWindOf } from '../../../ballistics/slope-wind';
import type { LocalData } from '../../../document/local-data';
import type { Dialogs } from '../../../platform/dialogs';
import { isSameMounted, mountedOn } from '../../../records/rifle/mounted';
import { isNearlyAt } from '../../../shared/near';
import { distanceText } from '../../../shared/units';
import { hadForgottenDial } from '../../ledger/standing-shots';
import { flightLedger } from '../flight-ledger';
import { sightingOf, type ZeroedPair } from '../scope/sighting';
import { zeroSaidAt } from './last-zeroed';

/**
 * Where the scope was last shot with its scales at 0 since it was set, if its record has the zero elsewhere: a new scope is mostly zeroed nearer
 * than the one before.
 */
function lastShotAt0(document: LocalData, solution: ZeroedPair): number | undefined {
  const { rifleId, inputs } = solution;
  const since = zeroSaidAt(document, solution);
  const sighting = sightingOf(document, solution);
  const shot = flightLedger(document).shotEvents.findLast(
    (each) =>
      each.usedAt > since &&
      each.snapshot.rifle.id === rifleId &&
      isSameMounted(mountedOn(each.snapshot.rifle), sighting) &&
      each.actualInitialDial.elevationClicks === 0 &&
      // Nobody zeroes a scope with a turret that they had forgotten.
      !hadForgottenDial(document.calibration, each),
  );
  if (!shot || isNearlyAt(shot.target.distanceM, inputs.zeroDistanceM)) return undefined;
  // Little lies between 50 m and 200 m.
  return Math.abs(elevationInWindOf(shot)) > leastMissRad() ? shot.target.distanceM : undefined;
}

/** Asks whoever says that the scope was zeroed at which distance, where their shots leave that open. */
export function askZeroedWhere(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  solution: ZeroedPair,
  then: (zeroDistanceM: number) => void,
): void {
  const { zeroDistanceM } = solution.inputs;
  const shotM = lastShotAt0(document, solution);
  if (!shotM) {
    then(zeroDistanceM);
    return;
  }
  const [here, there] = [shotM, zeroDistanceM].map((each) => distanceText(each, document.settings));
  dialogs.show({
    title: 'At which distance is it zeroed?',
    message: `All clicks count from where it hits with the scales at 0. You last shot so at ${here}, and the rifle’s record says ${there}. For another distance, enter it there first, in the field “Zero”.`,
    dismissable: true,
    buttons: [
      { label: `AT ${there}`.toUpperCase(), look: 'cancel', onPress: () => then(zeroDistanceM) },
      { label: `AT ${here}`.toUpperCase(), onPress: () => then(shotM) },
    ],
  });
}
