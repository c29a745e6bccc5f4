import { createStore } from 'zustand/vanilla';
import type { Core } from '../../core/core';
import { roundTo } from '../../shared/numbers';
import { capitalized } from '../../shared/words';
import type { LoadProfile, VelocityOfShots } from '../record-types';

/** The shots that a load's velocity was taken over from; undefined for one that was typed, though it may be the same. */
export const takenVelocityOf = ({
  muzzleVelocityFps,
  velocityOfShots,
}: Pick<LoadProfile, 'muzzleVelocityFps'> & Partial<Pick<LoadProfile, 'velocityOfShots'>>):
  | VelocityOfShots
  | undefined => (velocityOfShots?.fps === muzzleVelocityFps ? velocityOfShots : undefined);

/** Whoever gets a load in a file gets none of the shots that measured it, only the word that nothing speaks against it. */
export const isSettledBySender = (load: Parameters<typeof takenVelocityOf>[0]): boolean => {
  const taken = takenVelocityOf(load);
  return !!taken && !taken.analysisId && !taken.sessionId && taken.unsettled === undefined;
};

/** What takes a measured velocity over into a load's form, with where it comes from. */
export const entriesOfMeasured = ({
  fps,
  analysisId,
  testPointId,
  sessionId,
  temperatureC,
}: VelocityOfShots) => ({
  velocity: String(fps),
  velocityOfShots: { fps, analysisId, testPointId, sessionId, temperatureC },
});

/** What the shots behind a load's velocity say by now; null where none of them counts any more. */
export type RetoldVelocity = VelocityOfShots | null;

/**
 * The loads whose velocity came out of load development, where its shots have moved to another charge or were left out since. Load
 * development tells them; by the load's id.
 */
export const createRetoldVelocities = () =>
  createStore<{ byLoad: ReadonlyMap<string, RetoldVelocity> }>(() => ({ byLoad: new Map() }));

export interface DevelopedVelocity extends VelocityOfShots {
  /** Whether with the one that the rifle has now; null where that isn't certain. */
  isOfThisBarrel: boolean | null;
}

/** By the load's id. */
export type DevelopedByLoad = ReadonlyMap<string, DevelopedVelocity>;

/** What load development measured last of each load, with the recipe of now; whether or not the load has that velocity. */
export const createDevelopedVelocities = () =>
  createStore<{ byLoad: DevelopedByLoad }>(() => ({ byLoad: new Map() }));

/** What load development says of one load, once somebody has looked there. */
export interface Developed {
  measured?: DevelopedVelocity;
  /** Undefined while its shots are those that gave the load its velocity. */
  retold?: RetoldVelocity;
}

export const developedOf = ({ subject }: Pick<Core, 'subject'>, loadId: string): Developed => ({
  measured: subject(createDevelopedVelocities).getState().byLoad.get(loadId),
  retold: subject(createRetoldVelocities).getState().byLoad.get(loadId),
});

export function retoldText(
  { name, muzzleVelocityFps }: Pick<LoadProfile, 'name' | 'muzzleVelocityFps'>,
  retold: RetoldVelocity,
): string {
  const shots = `the shots behind the ${roundTo(muzzleVelocityFps, 1)} fps of “${name}”`;
  return retold
    ? `${capitalized(shots)} say ${roundTo(retold.fps, 1)} fps by now.`
    : `None of ${shots} counts any more.`;
}
