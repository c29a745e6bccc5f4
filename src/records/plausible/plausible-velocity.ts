import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { rememberedBeside } from '../../shared/remembered';
import { numberOr } from '../../shared/stored-values';
import { storedText, weighed } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { mayBeSameCartridge } from '../cartridges/case-capacities';
import { powderKinship } from '../charges/names/powder-names';
import { isOtherWeight } from '../parts/bullet-names';
import type { LoadProfile, RifleProfile } from '../record-types';
import { isOfThisBarrel } from '../rifle/barrel';
import { toldRecipe } from '../rounds/charges-in-file';
import { type Driven, formerRoundText, isOtherRound } from '../rounds/former-recipes';
import { isOtherVelocity } from '../velocity/other-velocity';
import { risesSteadily } from '../velocity/rising-velocities';

// A typed velocity, beside what a chronograph has measured with more or less of the same powder.

type Measuring = Pick<LocalData, 'loads' | 'rifles' | 'chronographSessions'>;

interface Measured extends Driven, Pick<LoadProfile, 'cartridge'> {
  loadId: string;
  fps: number;
}

/** What was measured with the barrel that a rifle has now, as far as it is known of which charge. The form asks with every key. */
const measuredWith = rememberedBeside<Measuring, RifleProfile, Measured[]>(
  ['loads', 'chronographSessions'],
  ({ loads, chronographSessions }, rifle) => {
    const own = new Map(loads.flatMap((load) => (load.rifleId === rifle.id ? [[load.id, load]] : [])));
    return chronographSessions.flatMap((session) => {
      const { loadId, firedGrains = [], acceptedVelocitiesFps = [] } = session;
      const load = own.get(loadId);
      const fps = numberOr(session.meanFps, 0);
      const isMean = fps > 0 && firedGrains.length <= 1 && !risesSteadily(acceptedVelocitiesFps);
      if (!load || !isMean || lifecycleOf(session).state === 'trashed') return [];
      const fired = isOfThisBarrel(rifle, session) && toldRecipe(load, session);
      if (!fired) return [];
      const { powderChargeGrains } = fired;
      return {
        ...fired,
        powderChargeGrains: firedGrains[0] ?? powderChargeGrains,
        cartridge: load.cartridge,
        loadId,
        fps,
      };
    });
  },
);

/** A percent more powder gives at least half a percent more velocity. */
const LEAST_GAIN = 0.5;
/** The weather, the next can and another bullet of that weight change a velocity by as much. */
const SCATTER = 0.015;

/** Less powder isn't faster, more isn't slower, and as much is neither. */
function contradicts({ fps, powderChargeGrains }: Measured, typedFps: number, grains: number): boolean {
  const more = grains === powderChargeGrains ? 1 : grains / powderChargeGrains;
  const gain = typedFps / fps / more ** LEAST_GAIN;
  return (
    (grains <= powderChargeGrains && gain > 1 + SCATTER) ||
    (grains >= powderChargeGrains && gain < 1 - SCATTER)
  );
}

type Typed = Driven & Pick<LoadProfile, 'rifleId' | 'cartridge'> & Partial<Pick<LoadProfile, 'id'>>;

export function besideMeasuredDoubt(fps: number, load: Typed, document: Measuring): Doubt | undefined {
  const { powderChargeGrains: grains, cartridge, powder } = load;
  const rifle = document.rifles.find(({ id }) => id === load.rifleId);
  if (!rifle || fps <= 0) return undefined;
  const stored = document.loads.find(({ id }) => id === load.id);
  const offGrains = (each: Measured) => each.powderChargeGrains - grains;
  const isSaidBy = (each: Measured) => offGrains(each) === 0 && !isOtherVelocity(each.fps, fps);
  const isOwn = (each: Measured) =>
    each.loadId === load.id && offGrains(each) === 0 && !isOtherRound(load, each);
  // What was measured of the load itself stands at its card, until another velocity is typed over that.
  const isAgainst = (each: Measured) =>
    (isOwn(each) ? stored?.muzzleVelocityFps !== fps : grains > 0 && each.powderChargeGrains > 0) &&
    contradicts(each, fps, grains);
  // Comparing names takes longest, and few of the numbers ask for it.
  const telling = measuredWith(document, rifle)
    .filter((each) => isSaidBy(each) || isAgainst(each))
    .filter(
      (each) =>
        !isOtherWeight(each, load) &&
        mayBeSameCartridge(each.cartridge, cartridge) &&
        powderKinship(each.powder, powder) === 'same',
    )
    .sort((one, other) => Math.abs(offGrains(one)) - Math.abs(offGrains(other)));
  const [against] = telling;
  if (!against || telling.some(isSaidBy)) return undefined;
  const off = offGrains(against);
  const rule = off && `, and ${off > 0 ? 'less powder is slower' : 'more powder is faster'}`;
  return {
    message: isOwn(against)
      ? `${storedText(against.fps, 'fps')} was measured with these very rounds. Is ${storedText(fps, 'fps')} right?`
      : `${storedText(against.fps, 'fps')} was measured with ${formerRoundText(against, load)}${rule || ''}. Is ${storedText(fps, 'fps')} right with ${weighed(grains)}?`,
    isPossible: true,
    isBeside: true,
  };
}
