import { TURRET_SIDES, turretText } from '../ballistics/dial-text';
import { learnedMisses } from '../calibration/shots/learned-miss';
import { neededText } from '../calibration/shots/shot-texts';
import { type Correction, correctionsOf, dialsBeside } from './beside-clicks';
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
    const texts = [
      ...dials.map((dial) => turretText(dial[key], positive, negative)),
      ...misses.filter((miss) => miss.turret === turret).map(neededText),
    ];
    return [...new Set(texts.filter(Boolean))].join(' or ');
  };
  return { elevation: told('elevation'), wind: told('wind') };
});
