import { roundTo } from '../../shared/numbers';

/** Another lot of powder, the next barrel's first rounds and a hot day together make a load faster by less. */
const MOST_GAIN = 0.05;

/** What a chronograph shows first where too much powder has got into a batch; empty for a velocity that is no reason to stop. */
export function tooFastText(measuredFps: number, knownFps: number): string {
  const gain = knownFps > 0 ? measuredFps / knownFps - 1 : 0;
  return gain > MOST_GAIN
    ? `That is ${roundTo(gain * 100, 0)} % faster, more than another lot of powder or a warm day explains: the rounds may hold too much. See what is in the rest of the box before you fire it.`
    : '';
}
