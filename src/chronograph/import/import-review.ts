import type { ApparentG7FitResult } from '../../ballistics/solver/apparent-g7-types';
import { calibrationActorId } from '../../calibration/ledger/step';
import type { DocumentChange } from '../../document/document-store';
import type { DocumentSettings, LocalData } from '../../document/local-data';
import { nameAmong } from '../../records/names/name-among';
import { dayInFile, sessionTime, shotOn } from '../../records/names/session-words';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { barrelOfRounds } from '../../records/rifle/barrel-words';
import { saidOfThisBarrel } from '../../records/rifle/said-since';
import { figuresInFull, toldVelocity } from '../../records/velocity/session-figures';
import { roundCalculated } from '../../shared/numbers';
import { measuredVelocityText, storedText } from '../../shared/units';
import { chosenFigure } from '../../shared/units-in-text';
import { capitalized } from '../../shared/words';
import { type ApparentG7Atmosphere, isQualifiedApparentG7Fit } from '../labradar/g7-evidence';
import type { LabradarImport } from '../labradar/labradar-types';
import { fitAlsoHolds, otherFiguresLines } from '../left-out';
import {
  createLabradarReportModel,
  type LabradarReportContext,
  type LabradarReportModel,
  rememberedReport,
} from '../report/report-model';
import { reportByNow } from '../report-lines';
import { roundsDoubts, tiesText } from '../session/apply-doubts';
import { boxesOfRounds, otherRounds, type ToldBoxes, unsaidRounds } from '../session/from-box';
import { savedBeforeText, setupNames } from '../session/session-setup';
import { warmthText } from '../session-facts';
import { GARMIN_G7_AVAILABILITY } from '../shotview/parse-shotview';
import {
  deviceOfRounds,
  type GarminRoundLines,
  garminParserLine,
  garminRoundLines,
  garminSourceLines,
} from '../shotview/shotview-lines';
import { body, failure, muted, type StatusLine, success, warning } from '../status-line';
import { robustVelocityFilter } from '../velocity-filter';
import { measuredIn } from './apply-question';
import { destinationChoices, visibleSetups } from './destinations';
import type { ChronographImportDraft } from './import-file';
import { bcDifferencePct } from './save-import';

/** What the user sees of a pending import before deciding what becomes of it. */
export interface ImportReview {
  /** On which day, as far as that is known: a mistyped one can still be corrected. */
  fired: StatusLine[];
  destinations: { value: string; label: string }[];
  destination: StatusLine[];
  /** What its owner can say where the rounds count for a former barrel only because the one of now was entered late. */
  ofThisBarrel: DocumentChange | null;
  /** Where the same rounds are in the record already. */
  savedBefore: StatusLine[];
  /** Where the load has boxes with other rounds; null where there is no doubt. */
  boxes: ToldBoxes | null;
  /** How warm it was while they were shot, where nothing else asks for it; null for what nobody has said. */
  temperatureC: number | null | undefined;
  /** What follows from the chosen box. */
  ofBox: StatusLine[];
  /** A load is chosen, and the rounds are known: only then may the import be saved or applied. */
  canSave: boolean;
  /** Only what a device has written is applied; whoever has typed a velocity here can type it in the load. */
  offersMean: boolean;
  /** The fit qualifies, in the air of its rounds: only then is applying it offered at all. */
  offersG7: boolean;
  source: StatusLine[];
  figures: { label: string; value: string; note?: string }[];
  /** The velocities that count, and those that don't. */
  velocities: StatusLine[];
  rounds: ReviewedRound[];
  /** What was read and left out, in sentences. */
  lines: StatusLine[];
  garmin: { device: 'GARMIN ' | ''; rounds: GarminRoundLines[]; parser: StatusLine } | null;
  apparentG7: StatusLine[];
  /** What the fit took, where the rounds may have flown in something else. */
  airToEnter: AirToEnter | null;
  /** What the fit took, also where nothing has to be entered: a slip in it must not stay. */
  fittedAir: ApparentG7Atmosphere | null;
  /** For the evidence panel. */
  report: LabradarReportModel | null;
}

/** A round that the owner can leave out, or count again. */
export interface ReviewedRound {
  /** In the chosen unit. */
  velocity: string;
  counts: boolean;
  isMisread: boolean;
}

export function importReview(document: LocalData, draft: ChronographImportDraft): ImportReview {
  const { apparentG7Fit: fit, labradarImport, garminShotViewImport: garmin } = draft;
  const setups = visibleSetups(document);
  const load = setups.loads.find(({ id }) => id === draft.targetLoadId);
  const rifle = setups.rifles.find(({ id }) => id === load?.rifleId);
  const [rifleName, loadName] = setupNames({ load, rifle }, setups);
  const savedBefore = savedBeforeText(draft, document);
  const { saved = {} } = measuredIn(draft);
  const other = load && otherRounds(load, saved);
  const context = {
    rifleName: rifle?.name,
    loadName: load && nameAmong('load', load, setups),
    cartridgeName: load?.cartridge,
    generatedAt: draft.importedAt,
    generatedBy: calibrationActorId(document),
  };
  return {
    fired: shotOn(saved)
      ? [body(`${capitalized(sessionTime(saved))}${warmthText(draft, document.settings)}`)]
      : [],
    destinations: destinationChoices(document),
    destination: load
      ? [
          success(`REVIEWED DESTINATION: ${rifleName ?? 'RIFLE UNAVAILABLE'} · ${loadName}`),
          ...roundsDoubts(measuredIn(draft), load, document).map(({ message }) => failure(message)),
          ...barrelLines(draft, rifle, document),
        ]
      : [failure('NO DESTINATION SELECTED — SAVE AND APPLY ARE LOCKED')],
    ofThisBarrel: rifle ? saidOfThisBarrel(rifle, saved) : null,
    savedBefore: savedBefore ? [warning(savedBefore)] : [],
    boxes: boxesOfRounds(load, saved, document),
    temperatureC:
      draft.source === 'manual' || labradarImport ? undefined : (draft.facts.temperatureC ?? null),
    ofBox: other ? [body(other.message)] : [],
    canSave: load !== undefined && !unsaidRounds(load, saved, document),
    offersMean: draft.source !== 'manual' && !other,
    offersG7: isQualifiedApparentG7Fit(fit) && draft.airOrigin?.isOfRounds !== false,
    source: garmin
      ? garminSourceLines(garmin, document.settings)
      : labradarImport
        ? [tracksLine(labradarImport)]
        : [],
    figures: figuresOf(draft, document.settings),
    velocities: velocityLines(draft, document.settings),
    rounds: reviewedRounds(draft, document.settings),
    lines: reportByNow(draft.analysis, document.settings).map((text) =>
      labradarImport?.warnings.includes(text) ? warning(text) : body(text),
    ),
    garmin: garmin
      ? {
          device: deviceOfRounds(garmin),
          rounds: garmin.rounds.map((round) => garminRoundLines(round, garmin.velocityUnit)),
          parser: garminParserLine(garmin),
        }
      : null,
    apparentG7: fit ? apparentG7Lines(fit, draft, load) : [],
    airToEnter: airToEnter(draft),
    fittedAir: draft.apparentG7Atmosphere ?? null,
    report: labradarImport ? pendingReport(draft, labradarImport, context) : null,
  };
}

/** A velocity is that of one barrel. */
function barrelLines(
  draft: ChronographImportDraft,
  rifle: RifleProfile | undefined,
  document: LocalData,
): StatusLine[] {
  const barrel = rifle && barrelOfRounds(rifle, measuredIn(draft).saved ?? {}, document);
  if (!barrel) return [];
  const { name, isFormer, isCertain } = barrel;
  if (isFormer) return [warning(`These rounds count for a former barrel: ${name}.`)];
  return [
    isCertain
      ? body(`These rounds count for the barrel of now: ${name}.`)
      : warning(
          `It isn’t certain on which day these rounds were fired, so they may be a former barrel’s. Save them, and enter their day in MY WORKSPACE.`,
        ),
  ];
}

/** Conditions to be entered; null for those that nobody has found yet. */
export type AirToEnter = { readonly [Name in keyof ApparentG7Atmosphere]: number | null };

/** Asked where the air isn't that of the rounds, or such that no fit is possible in it. */
function airToEnter({
  airOrigin,
  apparentG7Fit,
  apparentG7Atmosphere: air,
}: ChronographImportDraft): AirToEnter | null {
  if (!air) return null;
  // What stood there would be confirmed unread.
  if (airOrigin?.isOfRounds === false) return { ...air, temperatureC: null, pressureHpa: null };
  return apparentG7Fit?.blockers.some(({ code }) => code === 'invalid_atmosphere') ? air : null;
}

const tracksLine = ({ reportShotCount, joinedTrackCount, trackFileCount }: LabradarImport): StatusLine =>
  success(
    `${reportShotCount} PHYSICAL ROUNDS · ${joinedTrackCount}/${trackFileCount} DOWNRANGE TRACKS JOINED`,
  );

function figuresOf(
  { analysis, leftOut, garminShotViewImport: garmin, apparentG7Fit: fit, airOrigin }: ChronographImportDraft,
  settings: DocumentSettings,
) {
  const labels = garmin
    ? [leftOut.length > 0 ? 'MEAN' : 'ALL-ROUND MEAN', 'RECOMPUTED SAMPLE SD', 'RECOMPUTED ES']
    : ['CLEAN MEAN', 'SD', 'ES'];
  const { mean, sd, es } = figuresInFull(analysis);
  const values = [mean, sd, es];
  const fitted = Number.isFinite(fit?.fittedBcG7)
    ? `${fit!.fittedBcG7!.toFixed(4)} · ${airOrigin?.isOfRounds === false ? 'IN OTHER AIR' : fit!.status.toUpperCase()}`
    : fit
      ? 'Not qualified'
      : 'Not fitted';
  return [
    ...labels.map((label, i) => {
      const fps = values[i] ?? null;
      if (fps === null) return { label, value: '—' };
      const told = `${roundCalculated(fps, 1)} fps`;
      return { label, ...chosenFigure(told, settings, `${fps} fps`) };
    }),
    garmin
      ? { label: 'APPARENT G7', value: '—', note: GARMIN_G7_AVAILABILITY }
      : { label: 'APPARENT G7', value: fitted },
  ];
}

function velocityLines(
  { analysis, garminShotViewImport: garmin }: ChronographImportDraft,
  settings: DocumentSettings,
): StatusLine[] {
  const ignored = analysis.rejectedVelocitiesFps;
  return [
    success(
      `${garmin ? 'PHYSICAL ROUNDS INCLUDED' : 'ACCEPTED'}: ${toldVelocity(analysis.acceptedVelocitiesFps, settings)}`,
    ),
    ...(garmin
      ? []
      : [failure(`IGNORED OUTLIERS: ${ignored.length > 0 ? toldVelocity(ignored, settings) : 'None'}`)]),
    ...otherFiguresLines(analysis, settings),
  ];
}

function reviewedRounds(
  { analysis, leftOut }: ChronographImportDraft,
  settings: DocumentSettings,
): ReviewedRound[] {
  const usual = robustVelocityFilter(analysis.rawVelocitiesFps).accepted;
  return analysis.rawVelocitiesFps.map((fps, place) => ({
    velocity: measuredVelocityText(fps, settings),
    counts: !leftOut.includes(place),
    isMisread: !usual.includes(fps),
  }));
}

function apparentG7Lines(
  fit: ApparentG7FitResult,
  draft: ChronographImportDraft,
  load: LoadProfile | undefined,
): StatusLine[] {
  const { apparentG7Atmosphere: air, airOrigin, labradarImport, analysis } = draft;
  const { confidence, reference, residualRmsFps, fittedBcG7 } = fit;
  const { lower95BcG7: lower, upper95BcG7: upper } = confidence;
  const interval =
    lower === null || upper === null ? '' : ` · 95% interval ${lower.toFixed(4)}–${upper.toFixed(4)}`;
  const difference = fittedBcG7 && load ? bcDifferencePct(fittedBcG7, load.publishedBcG7) : null;
  return [
    isQualifiedApparentG7Fit(fit)
      ? airOrigin?.isOfRounds === false
        ? warning('THIS MAY NOT BE THE AIR OF THE ROUNDS: ENTER IT BEFORE YOU APPLY THE G7')
        : success('QUALIFIED PRIVATE APPARENT-G7 PROPOSAL')
      : warning('APPARENT G7 IS EVIDENCE ONLY — APPLY IS LOCKED'),
    body(tiesText(measuredIn(draft))),
    body(
      `${fit.acceptedShotCount} accepted round(s)${labradarImport ? fitAlsoHolds(fit, labradarImport, analysis) : ''} · ${fit.acceptedPointCount} downrange gate(s) · ${(fit.rangeSpanM ?? 0).toFixed(1)} m span`,
    ),
    body(
      `Residual RMS ${residualRmsFps?.toFixed(2) ?? 'unavailable'} fps · confidence ${confidence.level.toUpperCase()}${interval}`,
    ),
    ...(air
      ? [
          muted(
            `Fit atmosphere: ${storedText(air.temperatureC, '°C')} · ${storedText(air.pressureHpa, 'hPa')} station pressure · ${air.humidityPct}% RH · ${air.shotAngleDeg}° angle · ${storedText(air.windSpeedKmh, 'km/h')} wind`,
          ),
        ]
      : []),
    ...(reference
      ? [muted(`Reference: ${reference.referenceDataId} · SHA-256 ${reference.sha256.slice(0, 12)}…`)]
      : []),
    ...fit.blockers.map(({ message }) => failure(message)),
    muted(
      'This proposal belongs only to this private import. It never changes a load, another user, or global solver data until you explicitly apply it.',
    ),
    ...(difference === null ? [] : [warning(`BC difference from published: ${difference}%`)]),
  ];
}

/** The report that the import will have, under a name that lasts while its destination changes. */
function pendingReport(
  draft: ChronographImportDraft,
  importData: LabradarImport,
  context: LabradarReportContext,
): LabradarReportModel {
  const { importedAt, fileName, facts, analysis, apparentG7Fit } = draft;
  const key = importData.parserManifest?.parsedModelSha256.slice(0, 16) || importedAt;
  return rememberedReport(draft, context, () =>
    createLabradarReportModel({
      id: `pending-labradar-${key}`,
      sessionId: `pending-${key}`,
      sourceFileName: fileName,
      capturedAt: dayInFile(facts.firedOn),
      createdAt: importedAt,
      importData,
      ...analysis,
      reportNotes: analysis.report,
      fitResult: apparentG7Fit,
      context,
    }),
  );
}
