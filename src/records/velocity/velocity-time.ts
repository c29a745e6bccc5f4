import { itemsById } from '../../document/items/items';
import { editedAtOf } from '../../document/items/lifecycle';
import { preferStored } from '../../shared/prefer-stored';
import { numberOrNull } from '../../shared/stored-values';
import { storedText } from '../../shared/units';
import type { LoadProfile } from '../record-types';
import {
  type Driven,
  formerRoundText,
  historyOf,
  isOtherRound,
  type Remade,
  recipeAt,
} from '../rounds/former-recipes';
import { takenVelocityOf } from './retold-velocities';

/** The edited loads, which know since when they have their velocity and recipe. Whoever changes one needn't think of it. */
export const withVelocityTimes = (before: readonly LoadProfile[], after: LoadProfile[]): LoadProfile[] =>
  preferStored(
    after,
    after.map((load, i) => {
      const old = load === before[i] ? load : (itemsById(before).get(load.id) as LoadProfile | undefined);
      if (!old || old === load) return load;
      const at = editedAtOf(load);
      return {
        ...load,
        ...(old.muzzleVelocityFps !== load.muzzleVelocityFps && {
          // Whoever gives a former one back says how old that is.
          velocityAt: load.velocityAt === old.velocityAt ? at : load.velocityAt,
          ...ofFormer(old, load),
        }),
        ...historyOf(old, load, at),
      };
    }),
  );

/** One that was never changed is as old as the load. */
export const velocitySince = ({
  velocityAt,
  createdAt,
}: Partial<Pick<LoadProfile, 'velocityAt' | 'createdAt'>>): string | undefined => velocityAt ?? createdAt;

/** What a load had when it got its velocity, where it has another round by now, and as what that was written since: the latest first. */
export function roundOfVelocity(
  load: (Remade | { formerRecipes?: undefined }) & Partial<Pick<LoadProfile, 'velocityAt' | 'createdAt'>>,
): { round: Driven; since: Driven[] } | undefined {
  const { formerRecipes } = load;
  if (!formerRecipes) return undefined;
  const at = velocitySince(load) ?? '';
  const round = recipeAt(load, at);
  if (!isOtherRound(load, round)) return undefined;
  const since = formerRecipes.filter(({ until }) => at < until).map(({ until }) => recipeAt(load, until));
  return { round, since: [load, ...since.filter((each) => !isOtherRound(load, each))] };
}

/** What is asked of a velocity that stays when its load gets another round; the answer is kept by these words. */
export const velocityQuestion = (fps: number, then: Driven, now: Driven): string =>
  `${storedText(fps, 'fps')} was the velocity with ${formerRoundText(then, now)}. Is it right with ${formerRoundText(now, then)}?`;

/** A temperature that nobody has entered anew is still that of the former velocity, and counts again with that. */
function ofFormer(old: LoadProfile, load: LoadProfile): Pick<LoadProfile, 'temperatureOfFps'> {
  const { muzzleVelocityTemperatureC, temperatureOfFps, muzzleVelocityFps } = old;
  const isEntered =
    load.muzzleVelocityTemperatureC !== muzzleVelocityTemperatureC ||
    load.temperatureOfFps !== temperatureOfFps;
  return isEntered || muzzleVelocityTemperatureC === undefined
    ? {}
    : { temperatureOfFps: temperatureOfFps ?? muzzleVelocityFps };
}

/** How warm it was when a load's velocity was measured, as somebody has said there or in load development; null where nobody has. */
export function temperatureOfVelocity(
  load: Pick<LoadProfile, 'muzzleVelocityFps'> &
    Partial<Pick<LoadProfile, 'muzzleVelocityTemperatureC' | 'temperatureOfFps' | 'velocityOfShots'>>,
): number | null {
  const { muzzleVelocityFps, muzzleVelocityTemperatureC, temperatureOfFps = muzzleVelocityFps } = load;
  const said = temperatureOfFps === muzzleVelocityFps ? muzzleVelocityTemperatureC : undefined;
  return numberOrNull(said ?? takenVelocityOf(load)?.temperatureC);
}
