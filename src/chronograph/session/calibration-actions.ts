/*
 * Builds the questions a user confirms before a measured chronograph value goes into a load or is
 * taken out again, each paired with the attempt that runs on confirmation. The question is worded
 * from the document as it stands when asked, while the attempt is handed a document of its own and
 * looks up session and load there again, since either may have changed in between. Attempts throw
 * when something no longer holds, and leave the change itself to the functions of
 * calibration-events. An apply can be refused before a question is built; a revert is checked only
 * once it is confirmed.
 */
import { baselineCalibrationProfileVersion } from '../../calibration/profiles/baseline-profile';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { nameAmong } from '../../records/names/name-among';
import type { LoadProfile } from '../../records/record-types';
import { makeId } from '../../shared/ids';
import { isAirOf } from '../air-while-fired';
import { misreadings } from '../left-out';
import { figureTexts } from '../report-lines';
import { type LoadedAs, type Measured, withTies } from './apply-doubts';
import {
  applyChronographCalibration,
  applyEligibility,
  deviceName,
  METRICS,
  revertChronographCalibration,
  valueBefore,
} from './calibration-events';
import type { CalibrationMetric, ChronographCalibrationEvent, EvidenceSession } from './evidence-session';
import { otherRounds, unsaidRounds } from './from-box';
import {
  attempted,
  findSession,
  requireSession,
  type SessionAction,
  type SessionAttempt,
} from './session-step';

export function revertAction(
  { chronographSessions, settings }: LocalData,
  sessionId: string,
  applied: ChronographCalibrationEvent,
): SessionAction {
  // Takes the sessions of the whole document, because the value that was replaced may have come
  // from another session. The attempt works this out again from its own document.
  const before = valueBefore(applied, chronographSessions as EvidenceSession[]);
  const { versionId } = before;
  // The applied value comes first and the returning one second, to match the destructuring. After
  // 2700 was replaced by 2711.8, the first is what goes and 2700 is what comes back.
  const [goes, comes] = [applied.to, before].map(({ metric, value }) =>
    METRICS[metric].told(value, settings),
  );
  return {
    question: {
      title: 'Revert this chronograph calibration?',
      message: `Restore ${comes} from profile version ${versionId}? Revert is blocked if this load has changed since Apply, and the original Apply remains in the audit.\n\n${goes} goes, ${comes} comes back.`,
      confirm: 'REVERT',
      isDestructive: true,
    },
    attempt: attempted(
      'Revert blocked',
      'The calibration could not be reverted.',
      (document, { at, actorId }) => {
        const session = requireSession(document, sessionId);
        // Also one that was archived since: its value was changed, and can be changed back.
        const load = document.loads.find(({ id }) => id === session.loadId);
        if (!load) throw new Error('The linked load is no longer available.');
        // The apply is passed by ID only and looked up again in the log, so one that was reverted
        // while the question stood open is refused.
        const reverted = revertChronographCalibration({
          session,
          load,
          sessions: document.chronographSessions as EvidenceSession[],
          appliedEventId: applied.id,
          eventId: makeId('chrono-calibration-revert'),
          toVersionId: makeId('chrono-profile'),
          at,
          actorId,
          reason: 'User explicitly reverted this chronograph calibration.',
          acknowledgement: 'REVERT CHRONOGRAPH CALIBRATION',
        });
        return {
          ...reverted,
          notice: {
            title: 'Calibration reverted',
            message: `${comes} was restored and a versioned Revert event was appended.`,
          },
        };
      },
    ),
  };
}

/** Puts a saved session's value into its load; refused at once when the session doesn't qualify. */
export function applyAction(
  document: LocalData,
  sessionId: string,
  metric: CalibrationMetric,
  loadedAs: LoadedAs,
): (SessionAction & { refusal?: undefined }) | Extract<SessionAttempt, { refusal: object }> {
  const session = findSession(document, sessionId);
  // Without a session the ID is undefined and no load matches, so a missing session and a missing
  // load end in the same refusal.
  const load = document.loads.find(({ id }) => id === session?.loadId);
  if (!session || !load || !(session.labradarImport || session.garminShotViewImport)) {
    const message = 'The structured chronograph session or linked load is unavailable.';
    return { refusal: { title: 'Apply unavailable', message } };
  }
  // The same check runs again on the latest session inside applyChronographCalibration; here it
  // stops before a question is built.
  const { eligible, reason } = applyEligibility(session, metric);
  if (!eligible) return { refusal: { title: 'Apply locked', message: reason } };
  // Which rounds were fired matters to the mean V0 only. otherRounds is asked only if unsaidRounds
  // returns nothing, so the user sees one refusal at a time.
  const refusal =
    metric === 'mean_v0' ? (unsaidRounds(load, session, document) ?? otherRounds(load, session)) : null;
  if (refusal) return { refusal };
  // The notice after the apply uses this text again, which holds because the attempt first
  // compares the measured values. A G7 has four decimals, so 0.3 reads as 0.3000.
  const valueText =
    metric === 'mean_v0'
      ? figureTexts(session, document.settings).mean
      : `G7 ${session.apparentG7FitEvidence?.result.fittedBcG7?.toFixed(4)}`;
  const canLeaveOut = metric === 'mean_v0' && misreadings(session).length > 0;
  const question = {
    title: metric === 'mean_v0' ? 'Apply saved reviewed mean V0?' : 'Apply saved private apparent G7?',
    message: `Apply ${valueText} only to ${nameAmong('load', load, document)}? The current value, exact source checksum and before/after profile version IDs will be preserved.${canLeaveOut ? ' To leave a round out first, edit this session in MY WORKSPACE.' : ''}`,
    confirm: 'APPLY',
  };
  // loadedAs is spread last, so its members win over those of the same name from measuredBy.
  return {
    question: withTies(question, { ...measuredBy(session, metric), ...loadedAs }, load, document),
    attempt: attempted(
      'Apply blocked',
      'The calibration could not be applied.',
      (latest, { at, actorId }) => {
        const saved = findSession(latest, sessionId);
        const target = latest.loads.find(({ id }) => id === saved?.loadId);
        // Compares the one measured number and not the whole session, so an edit that leaves the
        // value alone doesn't block the apply. A session that is gone makes this falsy as well.
        const isAsShown = saved && METRICS[metric].measured(saved) === METRICS[metric].measured(session);
        if (!isAsShown || !target) throw new Error('The session or load changed before Apply.');
        // Works on the session and load just looked up, not on those of the question, so that
        // events logged in the meantime stay in the log.
        return {
          ...applyChronographCalibration({
            session: saved,
            load: target,
            metric,
            eventId: makeId('chrono-calibration-apply'),
            fromVersionId: currentVersionId(latest, target),
            toVersionId: makeId('chrono-profile'),
            at,
            actorId,
            reason:
              metric === 'mean_v0'
                ? `User explicitly applied the saved reviewed ${deviceName(saved)} mean V0.`
                : 'User explicitly applied the saved qualified private apparent G7.',
            acknowledgement: METRICS[metric].acknowledgement,
          }),
          notice: {
            title: 'Calibration applied',
            message: `${valueText} was applied with a versioned audit event.`,
          },
        };
      },
    ),
  };
}

/** Fits of older releases took the air that stood on the SOLUTION tab when they were made. */
function measuredBy(session: EvidenceSession, metric: CalibrationMetric): Measured {
  const { facts, labradarImport, apparentG7FitEvidence: fit } = session;
  const firedOn = facts?.firedOn ?? labradarImport?.shots[0]?.date ?? '';
  const firedFrom = labradarImport?.shots[0]?.time;
  // The order of the spread matters: facts may replace the null bullet weight, but firedOn comes
  // after it so that the date of the first LabRadar shot can stand in for a missing one.
  const measured = { saved: session, facts: { bulletWeightGrains: null, ...facts, firedOn }, firedFrom };
  if (metric === 'mean_v0') return { ...measured, velocities: session };
  if (!fit) return measured;
  const { temperatureC, stationPressureHpa: pressureHpa } = fit.atmosphere;
  // A fit that recorded where its air came from keeps that. For others the time of the fit stands
  // for when the air was found, and isAirOf judges from the shots and that time whether it is the
  // air of the rounds.
  const origin = fit.airOrigin ?? {
    isOfRounds: isAirOf(labradarImport?.shots ?? [], fit.fittedAt),
    foundAt: fit.fittedAt,
  };
  return { ...measured, air: { temperatureC, pressureHpa, origin } };
}

/**
 * Names the version that the load is at before an apply, which the event keeps on its from side.
 */
function currentVersionId({ rifles, calibration }: LocalData, load: LoadProfile): string {
  const rifle = rifles.find(({ id }) => id === load.rifleId);
  if (rifle && isPersonalItemVisible(rifle)) {
    return baselineCalibrationProfileVersion(calibration, rifle, load).id;
  }
  // Without a visible rifle there is no baseline profile to name, so the load's ID and last change
  // serve instead, and an edit that moves updatedAt gives another version.
  return `load-${load.id}-${load.updatedAt || load.createdAt}`;
}
