import { median, roundTo } from '../../shared/numbers';
import { METRES_PER_FOOT } from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';
import { doubtOf } from './plausible';

/** Shots of one load differ by a few per cent, and a whole ladder of charges hardly so much from its middle. */
const FAR_OFF = 0.1;

/** The same string in feet per second, where it only makes sense as one in metres. */
export function readAsMetres(typedFps: readonly number[]): number[] | undefined {
  const fps = typedFps.map((velocity) => roundTo(velocity / METRES_PER_FOOT, 1));
  return typedFps.some((velocity) => doubtOf('muzzleVelocityFps', velocity)) && !stringDoubt(fps)
    ? fps
    : undefined;
}

/** What looks like a slip among the velocities of one string of shots: by itself, or beside what most of them are. */
export function stringDoubt(
  typedFps: readonly number[],
  recordedFps: readonly number[] = [],
): Doubt | undefined {
  const [ownDoubt] = typedFps.flatMap((fps) => doubtOf('muzzleVelocityFps', fps) ?? []);
  if (ownDoubt) return { message: ownDoubt.message };
  const string = [...recordedFps, ...typedFps];
  const usual = median(string);
  const isFar = (fps: number) => Math.abs(fps / usual - 1) > FAR_OFF;
  const far = typedFps.filter(isFar);
  // Where half of them are, nobody knows which ones slipped.
  if (far.length === 0 || string.filter(isFar).length * 2 >= string.length) return undefined;
  return {
    message: `${far.map((fps) => roundTo(fps, 1)).join(', ')} fps: far from the others, which are near ${Math.round(usual)} fps. Is it right?`,
  };
}
