import { TURRET_SIDES, turretText } from '../ballistics/dial-text';
import { learnedMisses } from '../calibration/shots/learned/learned-miss';
import {
  besideResults,
  type Correction,
  clicksByResults,
  correctionsOf,
  dialsBeside,
  signed,
} from './beside-clicks';
import { besideSolution } from './beside-solution';

/** "20 UP or 31 UP": all that a card tells somebody to dial on one turret. */
export type ToldClicks = Readonly<Record<Correction['turret'], string>>;

/** A word, a result or another phone may change them, while the solution stays the same. */
export const toldClicks = besideSolution((document, solution): ToldClicks => {
  const misses = learnedMisses(document, solution);
  const dials = dialsBeside(solution, besideResults(correctionsOf(document, solution), misses).told);
  const told = (turret: Correction['turret']) => {
    const key = `${turret}Clicks` as const;
    const [positive, negative] = TURRET_SIDES[key];
    const clicks = [...dials.map((dial) => dial[key]), ...clicksByResults(turret, misses).map(signed)];
    return [...new Set(clicks)].map((each) => turretText(each, positive, negative)).join(' or ');
  };
  return { elevation: told('elevation'), wind: told('wind') };
});
