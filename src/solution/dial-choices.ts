import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { parseActualDialClicks } from '../calibration/shots/actual-dial';
import { type Correction, dialsBeside, solvedDial } from './beside-clicks';

/** The turrets as the shooter typed them, in clicks; up and right are positive. */
export interface DialTexts {
  elevation: string;
  wind: string;
}

/** The solution's dial. Where something stands beside a turret's clicks, only the shooter knows what was set. */
export function untypedDial(solution: BallisticSolution, corrections: readonly Correction[]): DialTexts {
  const { elevationClicks, windClicks } = solvedDial(solution);
  const isOpen = (turret: Correction['turret']) =>
    corrections.some((correction) => correction.turret === turret);
  return {
    elevation: isOpen('elevation') ? '' : `${elevationClicks}`,
    wind: isOpen('wind') ? '' : `${windClicks}`,
  };
}

/** The dials that may have been set, as far as they aren't typed; one where nothing is open, or what was typed is no dial. */
export function dialChoices(
  solution: BallisticSolution,
  corrections: readonly Correction[],
  typed: DialTexts,
): DialTexts[] {
  const untyped = untypedDial(solution, corrections);
  const isOpen = (turret: keyof DialTexts) => untyped[turret] === '' && typed[turret].trim() === '';
  const choices = dialsBeside(solution, corrections).map(({ elevationClicks, windClicks }) => ({
    elevation: isOpen('elevation') ? `${elevationClicks}` : typed.elevation,
    wind: isOpen('wind') ? `${windClicks}` : typed.wind,
  }));
  if (!choices.every(({ elevation, wind }) => parseActualDialClicks(elevation, wind))) return [typed];
  return [...new Map(choices.map((dial) => [`${dial.elevation}/${dial.wind}`, dial])).values()];
}
