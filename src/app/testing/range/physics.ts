import type { World } from '../../../account/record-sync/testing/world';
import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { crosswindLiftRad } from '../../../ballistics/crosswind-lift';
import { createDefaultEnvironment } from '../../../ballistics/environment/environment';
import { calculateBallistics } from '../../../ballistics/firing-solution';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { misjudgedWindRad } from '../../../ballistics/misjudged-wind';
import { againstSpinDriftRad } from '../../../ballistics/spin-drift';
import { exampleLoad, exampleRifle } from '../../../ballistics/testing/firing-solution-examples';
import type { RifleProfile } from '../../../records/record-types';
import { markedClick } from '../../../records/rifle/scope-click';

type Click = Pick<RifleProfile, 'clickUnit' | 'clickValue'>;

export const TURRETS = ['elevation', 'wind'] as const;
export type Turret = (typeof TURRETS)[number];
/** Up and right are positive. */
export type Angles = Readonly<Record<Turret, number>>;

export const anglesOf = (angleOf: (turret: Turret) => number): Angles => ({
  elevation: angleOf('elevation'),
  wind: angleOf('wind'),
});

/** How a load really flies, and where it hits at 100 m beside the first one. */
interface Truth {
  muzzleVelocityFps: number;
  bcG7: number;
  besideMoa: Angles;
}

/** How warm the powder is that these velocities are of. */
const MEASURED_AT_C = 15;

/** Each share of its velocity is so many times as much of a load's angle, or a little less. */
const ANGLE_OF_VELOCITY = 2.7;

/** So much faster may a load be for each degree: no phone knows that one takes up less. */
export const MOST_FASTER_FPS = 2.7;

/** What a barrel makes of each load that is fired in it. */
export interface Barrel {
  fasterFps: number;
  besideMoa: Angles;
}

/** How much of what anybody may misjudge a wind by, and now and then a gust that meets one group. */
const MOST_MISJUDGED = 0.8;
const MISJUDGED_GUST = 1.6;

/** What is true, whether anybody knows it or not. */
export function createPhysics(
  { between, chance, random }: World,
  loadIds: readonly string[],
  fasterPerDegreeFps: number,
  /** How far the turrets really move for each click that is marked on them. */
  tracking = 1,
  isWindy = false,
) {
  let air = { ...createDefaultEnvironment(), windSpeedKmh: 0, pressureHpa: between(850, 1025) };
  /** Whoever misjudges a wind does so until it changes. */
  let misjudged = 0;
  /** What share of the usual lift a crosswind has here: some rifles show none. */
  const lifted = isWindy && chance(0.7) ? 0.5 + random() : 0;
  /** How much higher and farther right the rifle shoots with its scales at 0 than when it was zeroed at 100 m with the first load. */
  let scalesRad: Angles = { elevation: 0, wind: 0 };
  /** The clicks of a scope that came later, whatever the record says. */
  let turret: Click | undefined;
  let barrel: Barrel = { fasterFps: 0, besideMoa: { elevation: 0, wind: 0 } };
  const truths = new Map(
    loadIds.map((id, index): [string, Truth] => [
      id,
      {
        muzzleVelocityFps: exampleLoad.muzzleVelocityFps + (chance(0.5) ? between(-60, 60) : 0),
        bcG7: exampleLoad.bcG7 * (chance(0.5) ? 1 - 0.12 * random() : 1),
        besideMoa: { elevation: index && between(-3, 3), wind: index && chance(0.5) ? between(-3, 3) : 0 },
      },
    ]),
  );

  const velocityOf = (loadId: string): number =>
    truths.get(loadId)!.muzzleVelocityFps +
    barrel.fasterFps +
    fasterPerDegreeFps * (air.temperatureC - MEASURED_AT_C);

  const liftRad = (loadId: string): number =>
    lifted * crosswindLiftRad({ muzzleVelocityFps: velocityOf(loadId), environment: air }, exampleRifle);

  return {
    truths,
    /** How much higher the crosswind of now sends a load, which no solution knows. */
    liftRad,
    /** How far powder that is so much warmer may move such a hit. */
    warmthRad: ({ elevationRadSigned, inputs }: BallisticSolution, warmerC: number): number =>
      Math.abs(
        (ANGLE_OF_VELOCITY * MOST_FASTER_FPS * warmerC * elevationRadSigned) / inputs.muzzleVelocityFps,
      ),
    tracking,
    air: () => air,
    changeAir(next = { temperatureC: between(-10, 35), pressureHpa: air.pressureHpa + between(-12, 12) }) {
      air = { ...air, ...next };
      if (!isWindy) return;
      air = { ...air, windSpeedKmh: chance(0.4) ? 0 : between(2, 15), windFromClock: chance(0.5) ? 3 : 9 };
      const isGust = air.windSpeedKmh > 0 && chance(0.2);
      // It comes from where the wind does.
      const gust = air.windFromClock === 3 ? MISJUDGED_GUST : -MISJUDGED_GUST;
      misjudged = isGust ? gust : (2 * random() - 1) * MOST_MISJUDGED;
    },
    /** What the wind asks for beside that. */
    windRad: (solution: BallisticSolution): number =>
      solution.windageRadSigned + misjudged * misjudgedWindRad(solution),
    /** Nobody shoots group after group in a wind that they can't fail to notice. */
    endGust() {
      misjudged = Math.max(-MOST_MISJUDGED, Math.min(misjudged, MOST_MISJUDGED));
    },
    mount(next: Barrel) {
      barrel = next;
    },
    velocityOf,
    /** The next rounds of a load are faster or slower, and nothing else. */
    changeLot(loadId: string, fasterFps: number) {
      const truth = truths.get(loadId)!;
      truths.set(loadId, { ...truth, muzzleVelocityFps: truth.muzzleVelocityFps + fasterFps });
    },
    turret: () => turret,
    setTurret(next: Click) {
      turret = next;
    },
    /** How far a click really moves, on a rifle of which its record says this. */
    clickRadOf: (rifle: Click) =>
      clickRadians(turret ?? { ...rifle, clickValue: markedClick(rifle) }) * tracking,
    /** Whoever turns the scales back to 0 afterwards, or knocks the scope, does that. */
    turnScales(by: Angles) {
      scalesRad = anglesOf((turret) => scalesRad[turret] + by[turret]);
    },
    /** What the turrets must show to hit without wind. */
    neededRad(loadId: string, distanceM: number): Angles {
      const { besideMoa, bcG7 } = truths.get(loadId)!;
      const load = { ...exampleLoad, bcG7, muzzleVelocityFps: velocityOf(loadId) };
      const solution = calculateBallistics(exampleRifle, load, { ...air, targetDistanceM: distanceM });
      const flown = {
        elevation: solution.elevationRadSigned - liftRad(loadId),
        wind: againstSpinDriftRad(solution, exampleRifle.twistDirection),
      };
      return anglesOf(
        (turret) =>
          flown[turret] -
          (besideMoa[turret] + barrel.besideMoa[turret]) * RADIANS_PER_MOA -
          scalesRad[turret],
      );
    },
  };
}

export type Physics = ReturnType<typeof createPhysics>;
