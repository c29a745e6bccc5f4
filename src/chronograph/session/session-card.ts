/*
 * A saved session and the document become the finished texts and flags of the session's card.
 * sessionCard hands out a kept card while the parts it compares are the same objects, and
 * otherwise has createCard build a new one. createCard finds the load and rifle, then gathers
 * figures, doubts, links and the report. The status lines come from scopeLine and appliedLines,
 * which set the values once applied against those that the load has now. Nothing here changes the
 * session or the document.
 */
import { calibrationActorId } from '../../calibration/ledger/step';
import { calibratedBcG7 } from '../../calibration/profiles/calibrated-values';
import type { DocumentSettings, LocalData } from '../../document/local-data';
import type { FormRequest } from '../../records/form-requests';
import { linkedName } from '../../records/names/former-records';
import { loadOfSession } from '../../records/names/load-then';
import { nameAmong } from '../../records/names/name-among';
import type { LoadProfile } from '../../records/record-types';
import type { FromBox } from '../../records/rounds/boxes';
import { isSameNumber } from '../../records/velocity/applied-values';
import { toldSource } from '../../records/velocity/chronograph-session';
import { isOtherVelocity } from '../../records/velocity/other-velocity';
import { takenVelocityOf } from '../../records/velocity/retold-velocities';
import { toldVelocity } from '../../records/velocity/session-figures';
import { roundTo } from '../../shared/numbers';
import { listOf, numberOr, textOf } from '../../shared/stored-values';
import { leftOutOf, otherFiguresLines } from '../left-out';
import { type LabradarReportModel, labradarReportModelFromSession } from '../report/report-model';
import { figureTexts } from '../report-lines';
import { factsByNow, warmthText } from '../session-facts';
import { GARMIN_G7_AVAILABILITY } from '../shotview/parse-shotview';
import { deviceOfRounds, garminEvidenceLines } from '../shotview/shotview-lines';
import { body, muted, quiet, type StatusLine, success, warning } from '../status-line';
import { roundsDoubts } from './apply-doubts';
import { activeChronographCalibrationEvents, calibrationsIn, METRICS } from './calibration-events';
import { activeChronographEvidenceLinks, type ChronographEvidenceLinkCandidate } from './evidence-links';
import type {
  CalibrationMetric,
  ChronographCalibrationEvent,
  ChronographEvidenceLinkEvent,
  EvidenceSession,
} from './evidence-session';
import { boxesOfRounds, goOnWithBox, otherRounds, type ToldBoxes } from './from-box';
import { laterShotsNote, linkCandidatesOf } from './link-actions';
import { rifleIdOf, setupOf, setupText } from './session-setup';

/** What a saved session's card shows; the report is there for structured LabRadar sessions only. */
export interface SessionCard {
  title: string;
  /**
   * Taken from the session as it is, so it may name a load that the document no longer has.
   */
  loadId: string;
  /** What it was shot with, and when. */
  setup: string;
  /** Where the load has boxes with other rounds. */
  boxes: ToldBoxes | null;
  fromBox: FromBox | undefined;
  /**
   * File name, accepted rounds and ignored rounds, as in "labradar-series.zip | 9 accepted | 1
   * ignored".
   */
  meta: string;
  /**
   * The line with SD, ES and G7 comes first; lines on other figures may follow.
   */
  figures: StatusLine[];
  /** What it is evidence for, and what of it is in its load. */
  status: StatusLine[];
  /** The rounds of a structured Garmin session, and whether their mean may be applied. */
  garmin: { device: 'GARMIN ' | ''; lines: StatusLine[]; canApplyMeanV0: boolean } | null;
  /** Its mean may be applied, and its load has another velocity. */
  isMeanV0Open: boolean;
  /** For whoever goes on with the box that its rounds came from. */
  goOn: FormRequest | undefined;
  /** The applies whose values its load still has. */
  activeEvents: ChronographCalibrationEvent[];
  /**
   * The links in force by the session's own log, whatever its load has now.
   */
  activeLinks: ChronographEvidenceLinkEvent[];
  /**
   * Where there are candidates, linkNote is null.
   */
  linkCandidates: ChronographEvidenceLinkCandidate[];
  /** How shots can be linked that the session itself can't offer. */
  linkNote: string | null;
  report: LabradarReportModel | null;
}

/**
 * Keyed by the session object, so a session has to be replaced and not changed in place, or its
 * old card would stay. An entry can go when its session is no longer held elsewhere.
 */
const cards = new WeakMap<EvidenceSession, { drawnFrom: unknown[]; card: SessionCard }>();

/** The very same card until something that it shows has changed. */
export function sessionCard(session: EvidenceSession, document: LocalData): SessionCard {
  const { calibration, targetPhotoWorkspace, loads, rifles, reloadBatches, publishedCharges, settings } =
    document;
  const generatedBy = calibrationActorId(document);
  // A change of anything that isn't in this list doesn't redraw the card: another activeLoadId
  // keeps it, a new loads array doesn't. Whatever createCard comes to depend on needs a place
  // here. Of the settings just the two units are taken, so that other settings don't redraw every
  // card.
  const drawnFrom = [
    calibration,
    targetPhotoWorkspace,
    loads,
    rifles,
    reloadBatches,
    publishedCharges,
    generatedBy,
    settings.velocityUnit,
    settings.temperatureUnit,
  ];
  const known = cards.get(session);
  // Parts are compared by identity and place, so a copied array counts as changed even with equal
  // contents.
  if (known?.drawnFrom.every((part, i) => part === drawnFrom[i])) return known.card;
  const card = createCard(session, document, generatedBy);
  cards.set(session, { drawnFrom, card });
  return card;
}

/**
 * Builds the whole card from one reading of the document. The load may be gone: then there are no
 * doubts, no active events and no mean to apply, while names still come from former records.
 */
function createCard(session: EvidenceSession, document: LocalData, generatedBy: string): SessionCard {
  const { source, garminShotViewImport: garmin } = session;
  const { load } = setupOf(session, document);
  const rifleName = linkedName(document, 'rifle', rifleIdOf(session, document));
  // Set where the rounds don't go with what the load has now. It then adds its message to the
  // status, and neither isMeanV0Open nor canApplyMeanV0 can be true.
  const ofBox = load && otherRounds(load, session);
  const doubts = load ? roundsDoubts({ facts: factsByNow(session), saved: session }, load, document) : [];
  // A missing G7 and a zero both read "not fitted". The rounded number isn't padded: 0.25 here is
  // 0.2500 in the status lines.
  const measuredG7 = session.estimatedBcG7 ? roundTo(session.estimatedBcG7, 4) : 'not fitted';
  const said = (member: keyof EvidenceSession) => textOf(session[member]);
  const { mean, sd, es } = figureTexts(session, document.settings);
  const linkCandidates = linkCandidatesOf(session, document);
  // The report's time is the session's own and not the clock's, so drawing the card again doesn't
  // by itself change the report.
  const report =
    source === 'labradar' && session.labradarImport
      ? labradarReportModelFromSession(session, {
          rifleName,
          loadName: loadOfSession(document, session),
          cartridgeName: load?.cartridge,
          generatedAt: session.updatedAt || session.createdAt,
          generatedBy,
        })
      : null;
  // With 2700 in the load and a mean of 2711.8 the mean is open to apply; once the load has 2711.8
  // it no longer is.
  const isOtherInLoad =
    !!load && !ofBox && isOtherVelocity(load.muzzleVelocityFps, numberOr(session.meanFps, 0));
  const countOf = (member: keyof EvidenceSession) => listOf(session[member]).length;
  // In the status, the scope comes first and the lines on applied values directly after it; the
  // tests find them by these places.
  return {
    title: `${textOf(toldSource(session)).toUpperCase()} | ${mean}`,
    loadId: session.loadId,
    setup: setupText(session, document) + warmthText(session, document.settings),
    boxes: boxesOfRounds(load, session, document),
    fromBox: session.fromBox,
    meta: `${said('fileName')} | ${countOf('acceptedVelocitiesFps')} accepted | ${leftOutOf(session).length} ignored`,
    figures: [
      muted(`SD ${sd} | ES ${es} | G7 ${source === 'garmin' ? GARMIN_G7_AVAILABILITY : measuredG7}`),
      ...otherFiguresLines(session, document.settings),
    ],
    status: [
      scopeLine(session, rifleName),
      ...appliedLines(session, load, document),
      ...(ofBox ? [body(ofBox.message)] : []),
      ...doubts.map(({ message }) => warning(message)),
    ],
    garmin: garmin
      ? {
          device: deviceOfRounds(garmin),
          lines: garminEvidenceLines(garmin, session),
          canApplyMeanV0: garmin.applyMeanV0Eligible && !ofBox,
        }
      : null,
    isMeanV0Open: isOtherInLoad && !!report?.calibrationEligibility.meanV0.eligible,
    goOn: ofBox ? goOnWithBox(load, session, document) : undefined,
    activeEvents: load ? calibrationsIn(load, session) : [],
    activeLinks: activeChronographEvidenceLinks(session),
    linkCandidates,
    linkNote: linkCandidates.length > 0 ? null : laterShotsNote(session, document),
    report,
  };
}

/**
 * A scope is told quietly, with the rifle's ID where it has no name. Without one the line is a
 * warning, with the stored reason if there is one.
 */
function scopeLine(
  { evidenceScope: scope, evidenceScopeIntegrityError }: EvidenceSession,
  rifleName: string,
): StatusLine {
  if (scope) {
    const { rifleId, profileVersionId, profileFingerprint } = scope;
    const text = `EVIDENCE SCOPE: rifle ${rifleName || rifleId} · profile ${profileVersionId} · fingerprint ${profileFingerprint}`;
    return quiet(text);
  }
  return warning(
    evidenceScopeIntegrityError
      ? `EVIDENCE SCOPE LOCKED: ${evidenceScopeIntegrityError}`
      : 'LEGACY UNSCOPED SESSION — historical Range Day links require re-importing the original source; TallowVane will not infer a profile from the current load.',
  );
}

/**
 * The common form of a logged apply and of the older fields, so that appliedLines needn't know
 * which it came from.
 */
interface AppliedValue {
  metric: CalibrationMetric;
  /**
   * Zero or missing is told as NONE.
   */
  before: number;
  now: number;
  /**
   * Empty for a velocity from the older fields; the text shows it for G7 alone.
   */
  evidenceId: string;
}

/** What of the session was put into its load, by the events in force; sessions of older releases kept no events. */
function appliedValues(session: EvidenceSession): AppliedValue[] {
  const { appliedVelocity: v0, appliedG7: g7, calibrationEvents } = session;
  // One logged event is enough to leave the older fields unread. If all events are reverted the
  // list is empty, and appliedVelocity can't bring a reverted value back.
  if (calibrationEvents.length > 0) {
    return activeChronographCalibrationEvents(session).map(({ from, to, sourceEvidence }) => ({
      metric: to.metric,
      before: from.value,
      now: to.value,
      evidenceId: sourceEvidence.fitEvidenceId,
    }));
  }
  const legacy: AppliedValue[] = [];
  if (v0) legacy.push({ metric: 'mean_v0', before: v0.previousFps, now: v0.appliedFps, evidenceId: '' });
  if (g7) {
    const { previousG7, appliedG7, fitEvidenceId } = g7;
    legacy.push({ metric: 'apparent_g7', before: previousG7, now: appliedG7, evidenceId: fitEvidenceId });
  }
  return legacy;
}

/** Whoever takes a mean over in a load's own form applies nothing here. */
function takenLines({ id, loadId }: EvidenceSession, document: LocalData): StatusLine[] {
  // All loads are searched, since a load other than the session's own may have taken the mean;
  // that one gets a warning.
  const taken = document.loads.filter((load) => takenVelocityOf(load)?.sessionId === id);
  if (taken.length === 0) return [muted('RECORD ONLY — calculator inputs unchanged')];
  return taken.map((load) => {
    const velocity = toldVelocity(load.muzzleVelocityFps, document.settings);
    const told = `${nameAmong('load', load, document)} has its ${velocity} from these rounds`;
    return load.id === loadId
      ? success(`${told}.`)
      : warning(`${told}, and they were shot with another load.`);
  });
}

/** What solutions of the load count with. */
const valuesInUse = (load: LoadProfile, document: LocalData): Record<CalibrationMetric, number> => ({
  mean_v0: load.muzzleVelocityFps,
  apparent_g7: calibratedBcG7(document, load) ?? load.bcG7,
});

/**
 * A velocity from 2700 to 2711.8 reads "V0 APPLIED: 2700 → 2711.8 fps"; G7 values get four
 * decimals and the evidence that they rest on.
 */
const appliedText = ({ metric, before, now, evidenceId }: AppliedValue, units: DocumentSettings): string =>
  metric === 'mean_v0'
    ? `V0 APPLIED: ${before ? toldVelocity([before, now], units, ' → ') : `NONE → ${toldVelocity(now, units)}`}`
    : `G7 APPLIED: ${before ? before.toFixed(4) : 'NONE'} → ${now.toFixed(4)} · evidence ${evidenceId}`;

/** Only what solutions use is called applied: a copy of the session may not have heard that its value was reverted. */
function appliedLines(
  session: EvidenceSession,
  load: LoadProfile | undefined,
  document: LocalData,
): StatusLine[] {
  // Undefined without a load. There is nothing to compare with then, and the value is still told
  // as applied.
  const inUse = load && valuesInUse(load, document);
  const applied = appliedValues(session);
  const lines = applied.map((value) => {
    const { metric, now } = value;
    const told = (each: number) => METRICS[metric].told(each, document.settings);
    // If 2711.8 was applied and the load has 2700 again, the muted line tells both numbers.
    return !inUse || isSameNumber(now, inUse[metric])
      ? success(appliedText(value, document.settings))
      : muted(
          `${told(now)} was applied once. ${nameAmong('load', load, document)} has ${told(inUse[metric])} now.`,
        );
  });
  // Values applied once count too, so "RECORD ONLY" doesn't appear beside a line on an earlier
  // apply.
  if (applied.length === 0) lines.push(...takenLines(session, document));
  const fit = session.apparentG7FitEvidence?.result;
  // An apply of G7 already names its evidence, so the retained fit gets no line of its own then.
  if (fit && !applied.some(({ metric }) => metric === 'apparent_g7')) {
    const fitted = fit.fittedBcG7 === null ? '' : ` · ${fit.fittedBcG7.toFixed(4)}`;
    // Compared with false, so a fit that says nothing of its air isn't called one from other air.
    const isOtherAir = session.apparentG7FitEvidence?.airOrigin?.isOfRounds === false;
    // Without a fitted number the fit's own status is told: null gives "BLOCKED" for a blocked
    // fit, 0.25 gives "FITTED IN OTHER AIR · 0.2500".
    const status = isOtherAir && fitted ? 'FITTED IN OTHER AIR' : fit.status.toUpperCase();
    lines.push(muted(`Apparent G7 evidence retained · ${status}${fitted}`));
  }
  return lines;
}
