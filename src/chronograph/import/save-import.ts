/*
 * Turns a reviewed import into the outcome of saving it: either a refusal with a title and a
 * message, or a session with its profile version and a notice for its owner. The load is settled
 * first, then what may forbid the save, and only then is the session built, so a refused import
 * never gets an id. The mode decides whether the session is kept as evidence alone or goes on to
 * the calibration, which gets a fresh profile version id to move to. Whatever fails on the way is
 * returned as a refusal, not thrown.
 */
import type { Actor } from '../../calibration/ledger/step';
import type { Notice } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { nameAmong } from '../../records/names/name-among';
import { dayInFile } from '../../records/names/session-words';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import type { ChronographEvidenceScope } from '../../records/velocity/chronograph-session';
import { errorText } from '../../shared/error-text';
import { makeId } from '../../shared/ids';
import { roundTo } from '../../shared/numbers';
import { createApparentG7FitEvidence, isQualifiedApparentG7Fit } from '../labradar/g7-evidence';
import { withoutTraceRows } from '../labradar/trace-rows';
import { figureTexts } from '../report-lines';
import { applyChronographCalibration, deviceName, METRICS } from '../session/calibration-events';
import { newToLoad, scopeAt } from '../session/evidence-scope';
import type { CalibrationMetric, EvidenceSession } from '../session/evidence-session';
import { goOnWithBox, otherRounds, unsaidRounds } from '../session/from-box';
import type { SessionAttempt, SessionStep } from '../session/session-step';
import { writtenMean } from '../session/written-mean';
import { measuredIn } from './apply-question';
import {
  chronographImportDestinations,
  requireChronographImportDestination,
  visibleSetups,
} from './destinations';
import type { ChronographImportDraft } from './import-file';

export type SaveMode = 'record_only' | 'apply_mean_velocity' | 'apply_apparent_g7';

/**
 * Null means that nothing is applied, and the code below tests for just that. Since the record
 * must name every mode, a new one does not compile until its metric is settled here.
 */
const APPLIED: Readonly<Record<SaveMode, CalibrationMetric | null>> = {
  record_only: null,
  apply_mean_velocity: 'mean_v0',
  apply_apparent_g7: 'apparent_g7',
};

/** The reviewed import as a session of its load, bound to what the load is today; with a value applied if asked. */
export function saveImport(
  document: LocalData,
  draft: ChronographImportDraft,
  mode: SaveMode,
  { actorId, at }: Actor,
): SessionAttempt {
  const setups = visibleSetups(document);
  let loadId: string;
  // This has a try of its own so that a load that is missing or can't be used asks for another
  // choice, instead of ending under the titles of the later catch.
  try {
    const destinations = chronographImportDestinations(document);
    loadId = requireChronographImportDestination(destinations, draft.targetLoadId).loadId;
  } catch (error) {
    const fallback = 'Choose the exact destination rifle and load before continuing.';
    return { refusal: { title: 'Choose import destination', message: errorText(error, fallback) } };
  }
  // Both assertions rely on the destinations and the visible setups agreeing, which is why they
  // are read from the same document. If a destination could name a load or rifle outside these
  // setups, the next lines would fail outside either try.
  const load = setups.loads.find(({ id }) => id === loadId)!;
  const rifle = setups.rifles.find(({ id }) => id === load.rifleId)!;
  const metric = APPLIED[mode];
  const { saved = {} } = measuredIn(draft);
  const other = otherRounds(load, saved);
  // Rounds that still need a word from the owner stop every mode. Rounds that differ from the
  // load's stop only the mean V0; a plain save goes on and uses them for its message below.
  const refusal = unsaidRounds(load, saved, document) ?? (metric === 'mean_v0' ? other : null);
  if (refusal) return { refusal };
  // Checked before any session exists, because the draft's fit may be null or may fall short of
  // what can be applied.
  if (metric === 'apparent_g7' && !isQualifiedApparentG7Fit(draft.apparentG7Fit)) {
    return { refusal: NO_QUALIFIED_G7 };
  }
  try {
    const { evidenceScope, profileVersion } = scopeAt(document.calibration, rifle, load, at);
    const session = sessionOf(draft, { rifle, load }, evidenceScope, at);
    if (!metric) {
      // Other rounds than the load's lead to an offer to enter them in the load; otherwise the
      // message, if there is one, comes from comparing the session with the load.
      const written = other
        ? withBoxToGoOn(other, load, session, document)
        : writtenMean(session, load, document);
      // The spread stands last, so a message or next step found above replaces the plain one, and
      // an empty result leaves the defaults.
      const { message, next } = { message: AS_EVIDENCE, next: undefined, ...written };
      return { session, profileVersion, notice: { title: 'Session saved', message }, next };
    }
    // The event leads from the version that the session was measured under to a new one, so both
    // must come from the same call of scopeAt as the session's evidence scope.
    const applied = applyChronographCalibration({
      session,
      load,
      metric,
      eventId: makeId('chrono-calibration-apply'),
      fromVersionId: profileVersion.id,
      toVersionId: makeId('chrono-profile'),
      at,
      actorId,
      reason:
        metric === 'mean_v0'
          ? `User explicitly applied the reviewed ${deviceName(draft)} mean V0.`
          : 'User explicitly applied the qualified private apparent G7.',
      acknowledgement: METRICS[metric].acknowledgement,
    });
    // Named after the spread, the profile version from scopeAt and this notice take precedence
    // over members of the same name in the applied result.
    return { ...applied, profileVersion, notice: appliedNotice(draft, metric, load, document) };
  } catch (error) {
    const message = errorText(error, 'The calibration could not be applied.');
    return { refusal: { title: metric ? 'Apply blocked' : 'Session not saved', message } };
  }
}

/** Whoever has opened the next tin of a powder gives its velocity to the load that they go on with. */
function withBoxToGoOn(
  { message }: Notice,
  ...measured: Parameters<typeof goOnWithBox>
): { message: string } & Pick<SessionStep, 'next'> {
  // Without a request, only the message of the notice is passed on, and no next step is offered.
  const request = goOnWithBox(...measured);
  return request
    ? {
        message: `${message} If you shoot these from now on, enter them in the load.`,
        next: { label: 'ENTER THESE ROUNDS', request },
      }
    : { message };
}

const AS_EVIDENCE = 'The chronograph session was saved as evidence. No calculator input was changed.';

const NO_QUALIFIED_G7: Notice = {
  title: 'G7 not applied',
  message: 'This import does not have a qualified, finite apparent-G7 proposal. No load value was changed.',
};

function appliedNotice(
  { analysis, apparentG7Fit }: ChronographImportDraft,
  metric: CalibrationMetric,
  load: LoadProfile,
  document: LocalData,
): Notice {
  const name = nameAmong('load', load, document);
  return metric === 'mean_v0'
    ? {
        title: 'V0 applied',
        message: `The reviewed mean ${figureTexts(analysis, document.settings).mean} was applied to ${name}. No BC value was changed.`,
      }
    : {
        title: 'Apparent G7 applied',
        message: `The qualified private apparent G7 ${apparentG7Fit?.fittedBcG7?.toFixed(4)} was applied only to ${name}. Muzzle velocity and global solver data were not changed.`,
      };
}

/**
 * Builds the session without storing it. Trace rows are taken out of a LabRadar import, optional
 * parts are left off when the draft has none, and evidence of a fit needs both the fit and the air
 * it was made in. The members from newToLoad come last, so they win over equal names from the
 * analysis.
 */
function sessionOf(
  draft: ChronographImportDraft,
  pair: Readonly<{ rifle: RifleProfile; load: LoadProfile }>,
  evidenceScope: ChronographEvidenceScope,
  at: string,
): EvidenceSession {
  const { id: loadId, publishedBcG7 } = pair.load;
  const { analysis, facts, source, fileName, apparentG7Fit, apparentG7Atmosphere, airOrigin } = draft;
  const fittedBcG7 = apparentG7Fit?.fittedBcG7;
  // A missing, null or NaN coefficient becomes null here, so the session never holds a number that
  // can't be compared.
  const estimatedBcG7 = Number.isFinite(fittedBcG7) ? fittedBcG7! : null;
  return {
    id: makeId('chrono'),
    loadId,
    source,
    fileName,
    capturedAt: dayInFile(facts.firedOn),
    ...analysis,
    facts,
    ...(draft.fromBox && { fromBox: draft.fromBox }),
    estimatedBcG7,
    bcDifferencePct: bcDifferencePct(estimatedBcG7, publishedBcG7),
    ...(draft.labradarImport && { labradarImport: withoutTraceRows(draft.labradarImport) }),
    ...(draft.garminShotViewImport && { garminShotViewImport: draft.garminShotViewImport }),
    apparentG7FitEvidence:
      apparentG7Fit && apparentG7Atmosphere
        ? createApparentG7FitEvidence({
            id: makeId('g7-fit'),
            loadId,
            sourceFileName: fileName,
            fittedAt: at,
            atmosphere: apparentG7Atmosphere,
            airOrigin,
            result: apparentG7Fit,
          })
        : null,
    ...newToLoad(pair, evidenceScope, at),
  };
}

/** How far a measured coefficient lies from the published one; null without one of them. */
export function bcDifferencePct(measuredBcG7: number | null, publishedBcG7: number): number | null {
  // Written as a negation so that NaN is turned away along with zero and negative values, and
  // nothing is divided by zero. Measured 0.25 against published 0.24 gives 4.17; a lower
  // measurement gives a negative figure.
  if (measuredBcG7 === null || !(publishedBcG7 > 0)) return null;
  return roundTo(((measuredBcG7 - publishedBcG7) / publishedBcG7) * 100, 2);
}
