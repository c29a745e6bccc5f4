import { TURRET_SIDES, turretText } from '../ballistics/dial-text';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import { type Correction, correctionsOf, dialByResults, dialsBeside, signed } from './beside-clicks';
import { besideSolution } from './beside-solution';

/** "20 UP or 31 UP": all that a card tells somebody to dial on one turret. */
export type ToldClicks = Readonly<Record<Correction['turret'], string>>;

/** A word, a result or another phone may change them, while the solution stays the same. */
export const toldClicks = besideSolution((document, solution): ToldClicks => {
  const dials = dialsBeside(solution, correctionsOf(document, solution));
  const misses = learnedMisses(document, solution);
  const told = (turret: Correction['turret']) => {
    const key = `${turret}Clicks` as const;
    const [positive, negative] = TURRET_SIDES[key];
    const byResults = dialByResults(turret, misses);
    const clicks = [...dials.map((dial) => dial[key]), ...(byResults ? [signed(byResults)] : [])];
    return [...new Set(clicks)].map((each) => turretText(each, positive, negative)).join(' or ');
  };
  return { elevation: told('elevation'), wind: told('wind') };
});
