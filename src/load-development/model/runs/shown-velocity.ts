import { METRES_PER_FOOT } from '../../../shared/units';

const isWhole = (value: number): boolean => Math.abs(value - Math.round(value)) < 0.001;

/** Whether a velocity may have been typed from the display that shows this one: it may round it to whole feet or metres. */
export function mayShow(typedFps: number, measuredFps: number): boolean {
  const isInMetres = !isWhole(typedFps) && isWhole(typedFps * METRES_PER_FOOT);
  return Math.abs(measuredFps - typedFps) <= (isInMetres ? 1 / METRES_PER_FOOT : 1) * 0.55;
}
