import { roundCalculated, roundTo } from '../../shared/numbers';
import { listOf, numberOrNull } from '../../shared/stored-values';
import { summaryOf } from '../../shared/summary';
import {
  type AllUnits,
  METRES_PER_FOOT,
  measuredVelocityFirst,
  measuredVelocityText,
} from '../../shared/units';

// A session's record keeps its figures to a tenth of feet per second, as chronographs tell them. Half a tenth may make another one in
// metres, so whoever shows or uses a figure takes it from the rounds.

export interface SessionFigures {
  acceptedVelocitiesFps?: readonly number[];
  meanFps?: number | null;
  standardDeviationFps?: number | null;
  extremeSpreadFps?: number | null;
}

const tenths = (fps: number): number => roundCalculated(fps, 1);

/** A record may have been edited, or say nothing of its rounds: then its own figure holds. */
function inFull(stored: unknown, measured: number | null = null): number | null {
  const kept = numberOrNull(stored);
  return measured !== null && tenths(measured) === kept ? measured : kept;
}

/** One round alone has no spread; its record keeps 0 for it. */
export const spreadFps = (
  spread: number | null | undefined,
  { acceptedVelocitiesFps }: SessionFigures,
): number | null => (acceptedVelocitiesFps?.length === 1 ? null : (spread ?? null));

/** What the rounds that count amount to. */
export function figuresInFull(session: SessionFigures) {
  const {
    n = 0,
    mean,
    sampleStandardDeviation,
    extremeSpread,
  } = summaryOf(listOf(session.acceptedVelocitiesFps) as number[]) ?? {};
  const sd = inFull(spreadFps(session.standardDeviationFps, session), sampleStandardDeviation);
  return {
    mean: inFull(session.meanFps, mean),
    sd,
    populationSd: sd === null ? null : sd * Math.sqrt((n - 1) / n),
    es: inFull(spreadFps(session.extremeSpreadFps, session), extremeSpread),
  };
}

/** Measured velocities in a text: in feet per second, with the chosen unit before them where one is given. */
export function toldVelocity(
  fps: number | readonly number[],
  units?: Pick<AllUnits, 'velocityUnit'>,
  between = ', ',
): string {
  const told = `${[fps].flat().map(tenths).join(between)} fps`;
  return units ? measuredVelocityFirst(told, fps, units, between) : told;
}

/** Whether one may be what somebody has read of the other, in whichever unit. */
export const isToldAlike = (a: number, b: number): boolean =>
  ['fps', 'mps'].some(
    (velocityUnit) => measuredVelocityText(a, { velocityUnit }) === measuredVelocityText(b, { velocityUnit }),
  );

/** A session's mean for its load: to a tenth, unless that would read otherwise there than here in metres per second. */
export function meanForLoad(session: SessionFigures): number | null {
  const { mean } = figuresInFull(session);
  if (mean === null) return null;
  // As strictly as any other reader of the load converts it.
  const inMetres = (fps: number) => roundTo(fps * METRES_PER_FOOT, 1);
  return inMetres(tenths(mean)) === inMetres(mean) ? tenths(mean) : mean;
}
