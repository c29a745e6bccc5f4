import { clickRadians, RADIANS_PER_MOA } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { RepeatedMiss } from '../calibration/shots/learned/told-miss';
import type { DocumentSettings } from '../document/local-data';
import { entriesOfMeasured } from '../records/velocity/retold-velocities';
import { grouped } from '../shared/grouped';
import { numberOr, numberOrNull } from '../shared/stored-values';
import { measuredVelocityText, temperatureText, velocityText } from '../shared/units';
import { capitalized, listed } from '../shared/words';
import type { SpokenDoubt } from './announcement';
import { dialledByResults } from './beside-clicks';
import type { FiringContext } from './firing-context';
import type { FlightNotice } from './flight-notices';
import type { SeenByGroup } from './seen-by-group';
import { offByVelocityMoa, showsVelocityError } from './solution-basis';

// Powder burns slower in the cold. What was measured there has that in it, and so has a G7 that was fitted to such shots.

/** By then the powder has changed the clicks at 600 m by one or several. */
export const OTHER_TEMPERATURE_C = 15;
/** Nearer, a velocity that is off shows too little. */
export const NEARLY_AS_FAR = 0.75;
/** Two days that differ by less are as good as each other. */
const CLEARLY_NEARER_C = 5;
/** Most velocities are measured on such a day. */
const USUAL_C = 15;
/** Many loads lose up to 3 fps with each degree. */
const SLOWER_PER_C = 0.001;

export type Measured = Pick<
  FiringContext,
  'calibratedLoad' | 'calibratedAtC' | 'velocityAtC' | 'measuredNearest'
>;

/** Two sessions, one in warmer air and one in colder, tell what a day between them makes of the powder. */
function betweenSessionsText(
  solution: BallisticSolution,
  velocityAtC: number,
  { measuredNearest }: Measured,
  units: DocumentSettings,
): string {
  const { muzzleVelocityFps, environment } = solution.inputs;
  const nowC = environment.temperatureC;
  const own = { fps: muzzleVelocityFps, temperatureC: velocityAtC };
  const nearest = (isAmong: (atC: number) => boolean) =>
    [own, measuredNearest(nowC, isAmong)]
      .flatMap((each) => (each && isAmong(each.temperatureC) ? each : []))
      .sort((one, other) => Math.abs(one.temperatureC - nowC) - Math.abs(other.temperatureC - nowC))[0];
  const [colder, warmer] = [nearest((atC) => atC <= nowC), nearest((atC) => atC > nowC)];
  if (!colder || !warmer) return '';
  const apartC = warmer.temperatureC - colder.temperatureC;
  // Sessions of like air differ by what chronographs do.
  if (apartC < OTHER_TEMPERATURE_C || warmer.fps <= colder.fps) return '';
  const fps = colder.fps + ((warmer.fps - colder.fps) * (nowC - colder.temperatureC)) / apartC;
  const offMoa = offByVelocityMoa(solution, Math.abs(fps / muzzleVelocityFps - 1));
  if (offMoa * RADIANS_PER_MOA < clickRadians(solution.inputs)) return '';
  const [now, ...then] = [nowC, warmer.temperatureC, colder.temperatureC].map((atC) =>
    temperatureText(atC, units),
  );
  return `By what was measured at ${listed(then)}, these rounds leave with about ${velocityText(fps, units)} at ${now}. These clicks are for ${velocityText(muzzleVelocityFps, units)}, and may hit ${fps < muzzleVelocityFps ? 'low' : 'high'}.`;
}

export function temperatureNotices(
  solution: BallisticSolution,
  measured: Measured,
  units: DocumentSettings,
  misses: readonly RepeatedMiss[],
): FlightNotice[] {
  const { loadId, inputs } = solution;
  const nowC = numberOrNull(inputs.environment?.temperatureC);
  if (nowC === null || measured.calibratedLoad?.id !== loadId) return [];
  const isOther = (thenC: number) => Math.abs(thenC - nowC) >= OTHER_TEMPERATURE_C;
  const velocityAtC = measured.velocityAtC() ?? null;
  const shown = dialledByResults('elevation', misses);
  // Whoever has measured it in such weather since knows how fast it is there.
  if (!shown && velocityAtC !== null && !isOther(velocityAtC)) {
    // Clicks that were observed are for no velocity.
    const text = solution.calibrationAdjustment
      ? ''
      : betweenSessionsText(solution, velocityAtC, measured, units);
    return text ? [{ text, aloud: { doubt: 'other temperature' } }] : [];
  }
  const nearest = measured.measuredNearest(nowC);
  const offC = (thenC: number | null = null) =>
    thenC === null ? OTHER_TEMPERATURE_C : Math.abs(thenC - nowC);
  const isOutdated = velocityAtC !== null && isOther(velocityAtC);
  const isBetter =
    nearest && (!shown || isOutdated) && offC(nearest.temperatureC) + CLEARLY_NEARER_C <= offC(velocityAtC);
  const ofVelocity = ['the muzzle velocity was measured', velocityAtC] as const;
  const groups = `the groups behind these clicks were shot${shown?.isMeanWarmth ? ', on average,' : ''}`;
  const sources: (readonly [what: string, thenC: number | null | undefined])[] = shown
    ? // Clicks by results are for the powder of those groups, unless a velocity is known for that of now.
      [isBetter ? ofVelocity : [groups, nowC + (shown.warmerC ?? 0)]]
    : [['the calibration was shot', measured.calibratedAtC().find(isOther)], ofVelocity];
  const others = sources.flatMap(([what, thenC = null]) =>
    thenC !== null && isOther(thenC)
      ? { isColder: thenC < nowC, text: `${what} at ${temperatureText(thenC, units)}` }
      : [],
  );
  const told = [...grouped(others, ({ isColder }) => isColder)].map(([isColder, then]) => {
    const ofPowder = isColder
      ? 'warm powder is faster, and these clicks may hit high'
      : 'cold powder is slower, and these clicks may hit low';
    const change = shown && isBetter ? 'your results may make up for only a part of that' : ofPowder;
    const known = capitalized(listed(then.map(({ text }) => text)));
    return `${known}. Now it is ${temperatureText(nowC, units)}: ${change}.`;
  });
  if (told.length === 0) return [];

  // Nobody is asked to measure what they have measured.
  const isMeasuredSo = [velocityAtC, nearest?.temperatureC].some((atC) => offC(atC) < OTHER_TEMPERATURE_C);
  const toDo = [
    isBetter &&
      `${capitalized(nearest.by)} fits better: ${measuredVelocityText(nearest.fps, units)} at ${temperatureText(nearest.temperatureC, units)}.`,
    !isMeasuredSo && 'Measure the velocity today, or check the clicks with a group.',
    isMeasuredSo && !isBetter && 'Check the clicks with a group.',
  ];
  return [
    {
      text: [...told, ...toDo].filter(Boolean).join(' '),
      aloud: { doubt: 'other temperature' },
      ...(isBetter && { request: { kind: 'load', id: loadId, entries: entriesOfMeasured(nearest) } }),
    },
  ];
}

/** What the maker measures with a long barrel is so much slower from a hunter’s. */
const SLOWER_THAN_BOX = 0.03;

/** What can’t be told of a velocity without knowing how it was measured. */
interface UnsureVelocity {
  text: string;
  /** Nobody has measured it, as far as is known: how warm it was then says nothing by itself. */
  isOnlyTyped?: boolean;
  /** For whoever only hears the clicks; without it, nobody has to do anything about it now. */
  aloud?: SpokenDoubt;
}

function whyUnsure(seen?: SeenByGroup): string {
  if (seen === 'nearer') {
    return 'So far out, a small error of the velocity shows, and your groups were nearer: check these clicks with another one.';
  }
  const [asBefore, group] = seen ? [', as your last group did', 'another group'] : ['', 'a group'];
  return `These clicks may hit low${asBefore}: a velocity from a box is that of a long barrel on a warm day. Check them with ${group}.`;
}

/** Said where the powder may move this hit, or the barrel, and nobody can tell by how much. */
export function unsureVelocity(
  solution: BallisticSolution,
  {
    calibratedLoad: load,
    calibratedAtC,
    calibratedToM,
    velocityAtC,
    isVelocityOnlyTyped,
  }: Pick<
    FiringContext,
    'calibratedLoad' | 'calibratedAtC' | 'calibratedToM' | 'velocityAtC' | 'isVelocityOnlyTyped'
  >,
  seen?: SeenByGroup,
): UnsureVelocity | null {
  if (load?.id !== solution.loadId) return null;
  // A fitted G7 makes up for a wrong velocity only about as far out as it was shot.
  if (calibratedToM > 0 && calibratedToM < NEARLY_AS_FAR * solution.distanceM) {
    return isVelocityOnlyTyped() && seen !== 'hit'
      ? {
          text: `This load was calibrated with hits up to ${calibratedToM} m, and nobody has measured its velocity: so far out, these clicks may be off. Check them with a group, or measure it. If you have, enter that.`,
          isOnlyTyped: true,
          aloud: { doubt: 'calibrated nearer' },
        }
      : null;
  }
  if (calibratedAtC().length > 0) return null;
  const warmerC = numberOr(solution.inputs.environment?.temperatureC, USUAL_C) - USUAL_C;
  const byPowder = Math.abs(warmerC) * SLOWER_PER_C;
  if (velocityAtC() === null && showsVelocityError(solution, byPowder)) {
    return {
      text: 'Cold powder is slower, and nobody has entered how warm it was when this load’s velocity was measured. Enter that, or measure again on a much colder or warmer day.',
    };
  }
  // Where it is warm, faster powder makes up for the barrel.
  const slower = SLOWER_THAN_BOX - warmerC * SLOWER_PER_C;
  const isOpen = seen !== 'hit' && seen !== 'high';
  const isOff = isOpen && showsVelocityError(solution, slower);
  return isOff && isVelocityOnlyTyped()
    ? {
        text: `${whyUnsure(seen)} If you have measured yours with a chronograph, enter that.`,
        isOnlyTyped: true,
        // What stands beside every far shot is soon read by nobody.
        ...(warmerC <= -OTHER_TEMPERATURE_C && { aloud: { doubt: 'typed velocity' } }),
      }
    : null;
}
