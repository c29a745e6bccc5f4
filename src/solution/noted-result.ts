import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { effectiveObservationForShot, type ShotResult } from '../calibration/ledger/shot-results';
import { CALCULATOR_NAMES } from '../calibration/profiles/calculator-values';
import { asKnownNow } from '../calibration/shots/flight-ledger';
import { toldLedger } from '../calibration/shots/put-away';
import { firedWithText } from '../calibration/shots/result-texts';
import {
  formerClick,
  formerSetupText,
  formerZeroText,
  zeroOfShot,
} from '../calibration/shots/scope/former-setup';
import { whereShot } from '../calibration/shots/shot-texts';
import { knownZeroings } from '../calibration/shots/zero/shown-zeroings';
import type { LocalData } from '../document/local-data';
import { isOwnNote, ownNote } from '../records/app-notes';
import { whenFiredText } from '../records/shot-time';
import { isNearlyAt } from '../shared/near';
import { distanceText } from '../shared/units';
import { inChosenUnits } from '../shared/units-in-text';
import { listed } from '../shared/words';
import { besideSolution } from './beside-solution';
import { CALCULATOR_TEXTS, type CalculatorUnits } from './calculator-texts';

/** The last result at about this distance that somebody wrote something of, such as how the wind goes there; also one that nobody measured. */
export const notedResult = besideSolution((document, { rifleId, loadId, distanceM }): ShotResult | null => {
  const ledger = asKnownNow(document, toldLedger(document));
  return ledger.shotEvents.reduce<ShotResult | null>((last, shot) => {
    const { snapshot, target, usedAt } = shot;
    const isHere =
      snapshot.rifle.id === rifleId && snapshot.load.id === loadId && isNearlyAt(target.distanceM, distanceM);
    if (!isHere || (last && last.shot.usedAt > usedAt)) return last;
    const observation = effectiveObservationForShot(ledger, shot.id);
    return observation && isOwnNote(observation.notes) ? { shot, observation } : last;
  }, null);
});

/** The whole note stands with its result. */
const LONGEST = 160;

/** The note with the clicks that it was written of: whoever took it for one on today’s would correct them twice. */
export function noteText(result: ShotResult, solution: BallisticSolution, document: LocalData): string {
  const { shot, observation } = result;
  const { settings, rifles, loads, components } = document;
  const note = ownNote(observation.notes).replace(/\s+/g, ' ');
  const told = note.length > LONGEST ? `${note.slice(0, LONGEST).trimEnd()}…` : note;
  const rifle = rifles.find(({ id }) => id === solution.rifleId) ?? shot.snapshot.rifle;
  const load = loads.find(({ id }) => id === solution.loadId);
  const setup = formerSetupText(shot, { rifle, load, components }, settings);
  const where = whereShot(shot, distanceText(shot.target.distanceM, settings));
  const zero = inChosenUnits(formerZeroText(zeroOfShot(shot), rifle, knownZeroings(document)), settings);
  // Whoever reads that a dial was dead on dials it again.
  const click = formerClick(shot, rifle);
  return [
    `You noted ${whenFiredText(shot)} of ${firedWithText(result)}${click && ` in clicks of ${click}`}${setup} at ${where}${zero}: “${told}”.`,
    changedFlightText(shot.snapshot.calculation, solution, settings),
  ]
    .filter(Boolean)
    .join(' ');
}

/** What today’s clicks have in them already. What else has changed, such as the powder, may still show. */
function changedFlightText(then: BallisticSolution, now: BallisticSolution, units: CalculatorUnits): string {
  const changes = (['muzzleVelocityFps', 'bcG7'] as const).flatMap((key) => {
    const [was, is] = [then, now].map(({ inputs }) => CALCULATOR_TEXTS[key](inputs[key], units));
    return was === is ? [] : `${CALCULATOR_NAMES[key]} ${was}\u00a0→\u00a0${is}`;
  });
  return changes.length > 0 ? `Today’s clicks already go by other values: ${listed(changes)}.` : '';
}
