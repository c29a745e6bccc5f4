/*
 * Times firing solutions and apparent G7 fits. The solving cases raise one shared muzzle velocity
 * before they calculate, while the fits work on rounds made once at load. Those rounds come from
 * the same predictor that the fit is given, so it is the added reading error that sets them apart
 * from its model.
 */
import { createDefaultEnvironment } from '../../src/ballistics/environment/environment';
import { calculateBallistics } from '../../src/ballistics/firing-solution';
import { fitPrivateApparentG7 } from '../../src/ballistics/solver/apparent-g7';
import type { ApparentG7Shot } from '../../src/ballistics/solver/apparent-g7-types';
import { standardG7VelocityPredictor } from '../../src/ballistics/solver/velocity-predictor';
import { exampleLoad, exampleRifle } from '../../src/ballistics/testing/firing-solution-examples';
import type { BenchCase } from '../harness';

/** Every run has its own muzzle velocity, so that no run finds the zero of another. */
let muzzleVelocityFps = 2700;
function solveAt(targetDistanceM: number): void {
  muzzleVelocityFps += 0.001;
  calculateBallistics(
    exampleRifle,
    { ...exampleLoad, muzzleVelocityFps },
    { ...createDefaultEnvironment(), targetDistanceM },
  );
}

/**
 * The velocity rises once for all ten solutions, from 300 to 750 m, so what depends on rifle and
 * load alone could be reused between them.
 */
function solveTenDistances(): void {
  muzzleVelocityFps += 0.001;
  const load = { ...exampleLoad, muzzleVelocityFps };
  for (let targetDistanceM = 300; targetDistanceM < 800; targetDistanceM += 50) {
    calculateBallistics(exampleRifle, load, { ...createDefaultEnvironment(), targetDistanceM });
  }
}

const atmosphere = { temperatureC: 24, stationPressureHpa: 900, relativeHumidityPercent: 17 };

/** Rounds that slow down as G7 0.25 would, read by a chronograph that is a few feet per second off. */
function measuredRounds(roundCount: number, gateCount: number): ApparentG7Shot[] {
  return Array.from({ length: roundCount }, (_, round) => {
    // Gives 2690, 2704 and 2695 for the first three rounds, and stays within 2690 to 2712.
    const muzzleFps = 2690 + ((round * 37) % 23);
    const points = Array.from({ length: gateCount }, (_, gate) => {
      // Counting from gate + 1 leaves out the muzzle: five gates stand 20 m apart up to 100 m,
      // eight stand 12.5 m apart.
      const distanceM = ((gate + 1) * 100) / gateCount;
      const trueFps = standardG7VelocityPredictor.predictVelocityFps({
        bcG7: 0.25,
        muzzleVelocityFps: muzzleFps,
        distanceM,
        atmosphere,
      });
      // The error is the same at each load and lies between -4 and +4: round 1 at gate 1 gives 12
      // % 9 - 4 = -1.
      return { distanceM, velocityFps: trueFps + ((round * 7 + gate * 5) % 9) - 4 };
    });
    return { shotId: `shot-${round}`, muzzleVelocityFps: muzzleFps, points };
  });
}

const tenRounds = measuredRounds(10, 5);
const twentyRounds = measuredRounds(20, 8);
const options = { atmosphere, predictor: standardG7VelocityPredictor };

export const cases: BenchCase[] = [
  { name: 'firing solution at 600 m', run: () => solveAt(600) },
  { name: 'firing solution at 1500 m', run: () => solveAt(1500) },
  { name: 'ten firing solutions, only the distance differs', run: solveTenDistances },
  { name: 'apparent G7 fit, 10 rounds x 5 gates', run: () => fitPrivateApparentG7(tenRounds, options) },
  { name: 'apparent G7 fit, 20 rounds x 8 gates', run: () => fitPrivateApparentG7(twentyRounds, options) },
];
