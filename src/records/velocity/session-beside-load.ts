import { lifecycleOf } from '../../document/items/lifecycle';
import { numberOr } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { listed } from '../../shared/words';
import { sessionTime } from '../names/session-words';
import type { LoadProfile } from '../record-types';
import { type Barrelled, isOfThisBarrel } from '../rifle/barrel';
import { chargesInFile, SAME_CHARGE_GRAINS } from '../rounds/charges-in-file';
import { formerRoundText, otherRecipeOf, type Remade, recipeWhenFired } from '../rounds/former-recipes';
import { appliedMeans } from './applied-values';
import type { ChronographSession } from './chronograph-session';
import { isOtherVelocity } from './other-velocity';
import { takenVelocityOf } from './retold-velocities';
import { risesSteadily } from './rising-velocities';
import { meanForLoad } from './session-figures';
import { type LoadValueProvenance, sessionLabel } from './value-source';
import { roundOfVelocity } from './velocity-time';

// What one session says of a load's velocity, and what has changed since it was shot.

export type MeasuredLoad = Pick<LoadProfile, 'id' | 'muzzleVelocityFps'> &
  Partial<
    Pick<
      LoadProfile,
      'velocityAt' | 'createdAt' | 'velocityOfShots' | 'muzzleVelocityTemperatureC' | 'temperatureOfFps'
    >
  > &
  (Remade | { formerRecipes?: undefined });

/** Whoever writes a mean down leaves its decimals out. */
export const ROUNDED_BY_FPS = 1;

/** Why nobody knows yet that a velocity is the load's: "measured with 41.5 gr Harrier". */
export type VelocityGap = 'never measured' | `measured ${'with' | 'on'} ${string}`;

/** What of a load or its rifle is another since a session was shot. */
export interface Change extends LoadValueProvenance {
  gap: VelocityGap;
  /** What its owner can say that the velocity holds for. */
  of?: 'barrel' | 'round' | 'shots';
  /** They were told so before they put the velocity into the load. */
  isTold?: boolean;
  /** It may be another one, or the same: nobody knows. */
  isOpen?: boolean;
}

export const ANOTHER_BARREL = 'measured with another barrel';

export const UNKNOWN_BARREL = 'measured on an unknown day, perhaps with another barrel';

/** The mean of several charges is the velocity of none of them. */
export const isOfLadder = ({ acceptedVelocitiesFps = [] }: ChronographSession): boolean =>
  risesSteadily(acceptedVelocitiesFps);

export const gaveVelocity = (session: ChronographSession, load: MeasuredLoad): boolean =>
  takenVelocityOf(load)?.sessionId === session.id ||
  appliedMeans(session).some(({ value }) => !isOtherVelocity(value, load.muzzleVelocityFps));

/** Whether a load has this very mean, and not only one that is nearly the same. */
export const hasMeanOf = (session: ChronographSession, load: MeasuredLoad): boolean =>
  takenVelocityOf(load)?.sessionId === session.id ||
  Math.abs((meanForLoad(session) ?? 0) - load.muzzleVelocityFps) < ROUNDED_BY_FPS;

/** Whether a session gave its load this velocity, and its owner has corrected its rounds since: they say another one now. */
export function isCorrectedSince(session: ChronographSession, load: MeasuredLoad): boolean {
  const now = meanForLoad(session);
  return gaveVelocity(session, load) && now !== null && isOtherVelocity(now, load.muzzleVelocityFps);
}

/** Whether a session gave its load this velocity, or confirms what was typed. */
export const saysVelocity = (session: ChronographSession, load: MeasuredLoad): boolean =>
  (gaveVelocity(session, load) && !isCorrectedSince(session, load)) ||
  // Its rounds may have been moved to the load that fired them.
  (lifecycleOf(session).state !== 'trashed' &&
    !isOtherVelocity(numberOr(session.meanFps, 0), load.muzzleVelocityFps) &&
    // Other charges confirm nothing that was typed: that they come to the same is chance.
    !isOfLadder(session) &&
    !otherCharges(session, load));

/** "41 gr, 41.5 gr and 42 gr", where a session's mean is that of several charges, or of another one than the load's. */
function otherCharges(session: ChronographSession, load: MeasuredLoad): string {
  const { firedGrains = [] } = session;
  if (firedGrains.length === 0) {
    const loadThen = () => recipeWhenFired(load as Remade, session) ?? (load as Remade);
    return listed(chargesInFile(session, loadThen).map(weighed));
  }
  const { powderChargeGrains: own = 0 } = load as Partial<Remade>;
  const isOfLoad =
    firedGrains.length <= 1 &&
    firedGrains.every((grains) => !own || Math.abs(grains - own) <= SAME_CHARGE_GRAINS);
  return isOfLoad ? '' : listed(firedGrains.map(weighed));
}

/** What was only kept for the record gave no load its velocity, however well it agrees. */
export const sourceOf = (session: ChronographSession, load: MeasuredLoad): string =>
  session.source === 'manual' || gaveVelocity(session, load) ? 'MEASURED' : 'CONFIRMED';

export function changeSince(
  session: ChronographSession,
  load: MeasuredLoad,
  rifle: Barrelled | undefined,
): Change | undefined {
  const label = sessionLabel(session);
  const measured = sourceOf(session, load);
  const isOfThis = isOfThisBarrel(rifle, session);
  if (isOfThis === null) {
    return {
      gap: UNKNOWN_BARREL,
      of: 'barrel',
      isOpen: true,
      badge: `${measured} ON AN UNKNOWN DAY · ${label}`,
      detail:
        'The rifle has had another barrel. Enter the day of these rounds in MY WORKSPACE, or measure again.',
    };
  }
  if (!isOfThis) {
    return {
      gap: ANOTHER_BARREL,
      of: 'barrel',
      badge: `${measured} WITH ANOTHER BARREL · ${label}`,
      detail: 'The rifle has had another barrel since. Measure again with this one.',
    };
  }
  const charges = otherCharges(session, load);
  if (charges) {
    // What load development knows of its charges may have come later than the mean into the load.
    const isInFile = !session.firedGrains?.length;
    const said = isInFile ? ', as its file says' : '';
    return {
      gap: `measured with ${charges}${said}`,
      of: 'shots',
      isTold: isInFile && appliedMeans(session).length > 0,
      badge: `${measured} WITH ${charges}${said.toUpperCase()} · ${label}`,
      detail: 'Only shots of its own charge tell how fast this load is. Measure it with that.',
    };
  }
  const then = otherRecipeOf(load as Remade, session);
  if (then === undefined) return undefined;
  // Nobody is offered the velocity of another box, so its owner has said only later which one it was.
  const isCorrected =
    (session.fromBox ?? 'load') !== 'load' && gaveVelocity(session, load) && !roundOfVelocity(load);
  if (then === null) {
    const shot = sessionTime(session);
    const isOfBox = session.fromBox === 'unknown';
    return {
      // Whoever can't tell the box has said so: these are kept for the record only.
      isOpen: !isOfBox,
      ...(isCorrected && { of: 'shots' }),
      gap: `measured with rounds ${shot}, ${isOfBox ? 'from an unknown box' : 'before the load was last edited'}`,
      badge: `${measured === 'MEASURED' ? 'MEASURED / APPLIED' : measured} · ${label} · ${shot}, ${isOfBox ? 'from an unknown box' : 'load edited since'}`,
      detail: isOfBox
        ? 'Other boxes of this load have other rounds. Measure again with what it has now.'
        : 'What the load had then is not known. If another charge or part is in it now, measure again.',
    };
  }
  const round = formerRoundText(then, load as Remade);
  return {
    gap: `measured with ${round}`,
    of: isCorrected ? 'shots' : 'round',
    badge: `${measured} WITH ${round} · ${label}`,
    detail: 'The load has been changed since. Measure again with what it has now.',
  };
}

/** The session since which least has changed; of several, the first. One of an unknown day speaks only where no other does. */
export function nearest(
  sessions: readonly ChronographSession[],
  load: MeasuredLoad,
  rifle: Barrelled | undefined,
): { session: ChronographSession; change: Change | undefined } | undefined {
  const all = sessions.map((session) => ({ session, change: changeSince(session, load, rifle) }));
  return (
    all.find(({ change }) => !change) ??
    all.find(({ change }) => change && change.of !== 'barrel') ??
    all.find(({ change }) => change?.gap === ANOTHER_BARREL) ??
    all[0]
  );
}
