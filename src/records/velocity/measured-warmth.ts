import type { LocalData } from '../../document/local-data';
import { isReadLater } from '../../shared/read-later';
import { membersOf, numberOrNull, type Stored } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import type { LoadProfile } from '../record-types';
import type { ChronographSession } from './chronograph-session';
import {
  meansOfLoad,
  type OtherMean,
  sessionsSaying,
  type ToldOfVelocities,
  toldMean,
} from './measured-velocity';
import { hasMeanOf } from './session-beside-load';
import { temperatureOfVelocity } from './velocity-time';

// How warm it was when a velocity was measured belongs to the shots: it comes back with their mean, whatever the load had meanwhile.

type Told = ToldOfVelocities & Pick<LocalData, 'rifles'>;

const rifleOf = ({ rifleId }: LoadProfile, { rifles }: Told) => rifles.find(({ id }) => id === rifleId);

/** As far as somebody has said so, or has fitted a G7 to these rounds in their own air. */
function firedAtC({ facts, apparentG7FitEvidence }: Stored): number | null {
  const { airOrigin, atmosphere } = membersOf(apparentG7FitEvidence);
  const isOfRounds = membersOf(airOrigin).isOfRounds === true;
  return (
    numberOrNull(membersOf(facts).temperatureC) ??
    (isOfRounds ? numberOrNull(membersOf(atmosphere).temperatureC) : null)
  );
}

/** The sessions that a load's velocity comes from, or those that say nearly the same. */
function measuring(load: LoadProfile, document: Told): ChronographSession[] {
  const saying = sessionsSaying(load, document, rifleOf(load, document));
  const own = saying.filter((session) => hasMeanOf(session, load));
  return own.length > 0 ? own : saying;
}

/** How warm it was when a load's velocity was measured, by its own record or by the session that says it. */
export function measuredAtC(load: LoadProfile, document: Told): number | null {
  const known = temperatureOfVelocity(load);
  // Nobody waits for years of sessions.
  if (known !== null || isReadLater(document.chronographSessions)) return known;
  const measured = measuring(load, document).map(firedAtC);
  return measured.find((atC) => atC !== null) ?? null;
}

/** The same of another velocity that it has had, or that solutions take in its place. */
export const velocityMeasuredAtC = (
  muzzleVelocityFps: number,
  load: LoadProfile,
  document: Told,
): number | null =>
  measuredAtC(
    { ...load, temperatureOfFps: load.temperatureOfFps ?? load.muzzleVelocityFps, muzzleVelocityFps },
    document,
  );

/** What was measured of a load's rounds in some other air than its velocity. */
export interface MeasuredInAir extends OtherMean {
  temperatureC: number;
}

/** The session of a load's rounds and barrel of now that was shot nearest to this temperature, among those of such air. */
export function measuredNearest(
  temperatureC: number,
  load: LoadProfile,
  document: Told,
  isAmong: (atC: number) => boolean = () => true,
): MeasuredInAir | undefined {
  const { chronographSessions } = document;
  if (isReadLater(chronographSessions)) return undefined;
  const offC = (measured: MeasuredInAir) => Math.abs(measured.temperatureC - temperatureC);
  return meansOfLoad(load, chronographSessions, rifleOf(load, document))
    .flatMap((session) => {
      const atC = firedAtC(session);
      return atC === null || !isAmong(atC) ? [] : { ...toldMean(session), temperatureC: atC };
    })
    .sort((one, other) => offC(one) - offC(other))[0];
}

/** What was entered at a load, before and now, also stays with the shots that measured it: the load only keeps the last. */
export function withWarmthAtShots(document: LocalData, before: LoadProfile): LocalData {
  const now = document.loads.find(({ id }) => id === before.id);
  const chronographSessions = [before, now ?? before].reduce((sessions, load) => {
    const temperatureC = numberOrNull(load.muzzleVelocityTemperatureC);
    if (temperatureC === null) return sessions;
    // Which shots were its own, the edited load tells only once it is stored.
    const then = { ...before, muzzleVelocityFps: load.temperatureOfFps ?? load.muzzleVelocityFps };
    const [measured, other] = measuring(then, { ...document, chronographSessions: sessions });
    // Of several that say nearly the same, nobody knows which one was meant.
    if (!measured || other) return sessions;
    const known = firedAtC(measured);
    // Whoever has only saved the load again doesn't overrule what was said of the shots.
    const isEntered = temperatureC !== numberOrNull(before.muzzleVelocityTemperatureC);
    if (known === temperatureC || (known !== null && !isEntered)) return sessions;
    const facts = { ...membersOf(measured.facts), temperatureC };
    return sessions.map((session) =>
      session === measured ? { ...session, facts, updatedAt: nowIso() } : session,
    );
  }, document.chronographSessions);
  return { ...document, chronographSessions };
}

/** Somebody says how warm it was when the velocity was measured that a load is fired with, or that they have measured another one. */
export function withMeasuredVelocity(
  document: LocalData,
  { id, muzzleVelocityFps: firedFps }: LoadProfile,
  { temperatureC, velocityFps = firedFps }: { temperatureC: number; velocityFps?: number },
): LocalData {
  const said = {
    muzzleVelocityTemperatureC: temperatureC,
    temperatureOfFps: velocityFps,
    // A calibration may fire it with another one than its record has.
    ...(velocityFps !== firedFps && { muzzleVelocityFps: velocityFps }),
    updatedAt: nowIso(),
  };
  const loads = document.loads.map((load) => (load.id === id ? { ...load, ...said } : load));
  const before = document.loads.find((load) => load.id === id);
  return before ? withWarmthAtShots({ ...document, loads }, before) : document;
}
