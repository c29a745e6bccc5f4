import { remembered } from '../../shared/remembered';
import { isRecord, membersOf, textOf } from '../../shared/stored-values';
import { compareText } from '../../shared/text-order';
import type { LoadProfile } from '../record-types';
import type { ChronographSession } from './chronograph-session';

type AppliedMetric = 'mean_v0' | 'apparent_g7';

/** A measured value that the user put into a load from a chronograph session. */
export interface AppliedValue {
  metric: string;
  value: number;
  at: string;
  sequence: number;
  session: ChronographSession;
  legacy: boolean;
}

/** The latest apply that still explains the load's value: changing the value by hand ends the match. */
export const latestMatchingApply = (...match: Parameters<typeof matchingApplies>): AppliedValue | undefined =>
  matchingApplies(...match)[0];

/** All of them, the latest first. */
export const matchingApplies = (
  sessions: readonly ChronographSession[],
  loadId: string,
  metric: AppliedMetric,
  loadValue: number,
): AppliedValue[] =>
  (appliedValuesByLoad(sessions).get(loadId) ?? [])
    .filter((applied) => applied.metric === metric && isSameNumber(applied.value, loadValue))
    .sort((one, other) => (isLater(one, other) ? -1 : 1));

/** The velocities that a session gave its load. */
export const appliedMeans = (session: Partial<ChronographSession>): AppliedValue[] =>
  appliedValuesOf(session as ChronographSession).filter(({ metric }) => metric === 'mean_v0');

/** Whether a load still has a value that a session of it was applied with. */
export const hasAppliedValue = (
  load: Pick<LoadProfile, 'muzzleVelocityFps' | 'bcG7'>,
  session: ChronographSession,
): boolean =>
  appliedValuesOf(session).some(({ metric, value }) =>
    isSameNumber(value, metric === 'mean_v0' ? load.muzzleVelocityFps : load.bcG7),
  );

/** Equal but for what storing and adding up does to a number's last digits. */
export function isSameNumber(value: number, loadValue: number): boolean {
  return Math.abs(value - loadValue) <= Math.max(1e-9, 1e-9 * Math.abs(loadValue));
}

function isLater(applied: AppliedValue, other: AppliedValue): boolean {
  const difference = Date.parse(applied.at) - Date.parse(other.at) || applied.sequence - other.sequence;
  return difference ? difference > 0 : compareText(applied.session.id, other.session.id) > 0;
}

/** A load form asks at every key, so a list of sessions is gone through only once. */
const appliedValuesByLoad = remembered((sessions: readonly ChronographSession[]) => {
  const byLoad = new Map<string, AppliedValue[]>();
  for (const session of sessions) {
    const values = byLoad.get(session.loadId) ?? [];
    values.push(...appliedValuesOf(session));
    byLoad.set(session.loadId, values);
  }
  return byLoad;
});

function appliedValuesOf(session: ChronographSession): AppliedValue[] {
  const events = (session.calibrationEvents ?? []).filter(isRecord);
  const values = events.length ? activeEventValues(session, events) : legacyValues(session);
  return values.filter(({ value }) => Number.isFinite(value));
}

function activeEventValues(session: ChronographSession, events: Record<string, unknown>[]): AppliedValue[] {
  const reverted = new Set(events.map((event) => event.revertsEventId));
  return events
    .filter(({ type, id }) => type === 'applied' && !reverted.has(id))
    .filter(({ sessionId, loadId }) => sessionId === session.id && loadId === session.loadId)
    .map(({ to, at, sequence }) => {
      const { metric, value } = membersOf(to);
      return {
        session,
        metric: textOf(metric),
        value: value as number,
        at: textOf(at),
        sequence: Number(sequence),
        legacy: false,
      };
    });
}

/** Sessions from before applies were kept as events hold the last one of each kind. */
const LEGACY_MEMBERS = [
  { metric: 'mean_v0', member: 'appliedVelocity', value: 'appliedFps' },
  { metric: 'apparent_g7', member: 'appliedG7', value: 'appliedG7' },
] as const;

function legacyValues(session: ChronographSession): AppliedValue[] {
  return LEGACY_MEMBERS.flatMap(({ metric, member, value }) => {
    const applied = session[member];
    if (!isRecord(applied)) return [];
    return {
      session,
      metric,
      value: applied[value] as number,
      at: textOf(applied.appliedAt),
      sequence: 0,
      legacy: true,
    };
  });
}
