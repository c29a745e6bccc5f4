/*
 * Turns fired shots and the results noted for them into the words that a shooter reads: the
 * readback of a saved result, the history of a rifle and load, and a card for one entry of it.
 * dopeHistory joins the ledger's observations to their shots and works out how each one stands
 * (corrected, put away, disputed, noted anew). resultCard takes such an entry and turns its flags
 * into lines and a warning. No state is kept here: the functions work from their arguments and
 * return texts, questions or cards. Texts are mostly built as lists in which a part that doesn't
 * apply is false or empty and is filtered out before the rest is joined.
 */
import { clickRadians, roundedClicks } from '../../ballistics/angles';
import { hourSaid } from '../../ballistics/condition-fields';
import { dialText } from '../../ballistics/dial-text';
import type { Question } from '../../core/asking';
import type { DocumentSettings } from '../../document/local-data';
import { ownNote } from '../../records/app-notes';
import { asHeld } from '../../records/charges/held-rounds';
import type { Maxima } from '../../records/charges/known-charge';
import type { RifleProfile } from '../../records/record-types';
import { clickTextOf } from '../../records/rifle/scope-click';
import { firedAtText } from '../../records/shot-time';
import { madeAt } from '../../shared/ids';
import { fixedText } from '../../shared/numbers';
import { isSameContent } from '../../shared/same-content';
import { localTimeText } from '../../shared/times';
import { moaFirst, onTargetFirst, storedText } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { counted, inWords, spaced } from '../../shared/words';
import { NO_ZERO_FROM_TRACKING } from '../../targets/calibration/tracking-sheet';
import { findShot } from '../ledger/ledger-lookup';
import type {
  AxisCorrection,
  CalibrationLedger,
  DopeObservation,
  UsedSolutionShotEvent,
} from '../ledger/ledger-types';
import { isOfOtherRounds, isShotWithOthers, otherResultOf, type ShotResult } from '../ledger/shot-results';
import { isBesideFilledRow, notedAnew, saysMistake } from '../ledger/standing-shots';
import { otherRoundsText, otherRoundsWarning, roundsShotText } from './entry/other-rounds';
import { ofWind } from './learned/wind-then';
import { centringDial } from './result-texts';
import {
  formerClickText,
  formerSetupText,
  formerZeroText,
  type SetupNow,
  zeroOfShot,
} from './scope/former-setup';
import {
  airOfShot,
  clicksFirst,
  distanceOf,
  impactText,
  type ListCard,
  measuredThen,
  pairName,
  whereShot,
  windOfShot,
} from './shot-texts';
import { isTurretTest } from './turret-tests';
import type { Zeroing } from './zero/zeroing';

/** What would have centred a shot, on both turrets. A turret that moves less than it says needs more clicks for the same angle. */
const centringRad = (
  { actualInitialDial }: Pick<UsedSolutionShotEvent, 'actualInitialDial'>,
  { elevation, wind }: Readonly<Record<'elevation' | 'wind', AxisCorrection>>,
) =>
  [elevation, wind].map(({ clicks }) => clicks * clickRadians(actualInitialDial)) as [
    elevationRad: number,
    windRad: number,
  ];

/** What was saved: the last look before it counts. Beside clicks that are told already, others would be too many. */
export function resultReadback(
  shot: UsedSolutionShotEvent,
  observation: DopeObservation,
  areClicksTold: boolean,
): string {
  const { rawEvidence, observedCorrection } = observation;
  const { elevationClicks, windClicks } = shot.actualInitialDial;
  const fired = dialText(elevationClicks, windClicks);
  // Without a correction the fired dial stands in for the right one, so the comparison below finds
  // no difference and no centring dial is told.
  const right = observedCorrection ? dialText(...centringDial({ shot, observation })) : fired;
  // The evidence is in millimetres and the text is made from centimetres: 80 mm goes in as 8.
  const hit =
    rawEvidence.method === 'measured_impact'
      ? `hit ${impactText(rawEvidence.canonicalImpact.verticalMm / 10, rawEvidence.canonicalImpact.horizontalMm / 10)}`
      : '';
  // The two dials are compared as texts, so a difference that doesn't show in the wording isn't
  // told. Where the clicks were told already, a measured hit is enough by itself; without a hit
  // the dial is still told, as nothing else would say what came out.
  const isRightTold = right !== fired && !(hit && areClicksTold);
  const told = [hit, isRightTold && `${right} would have centred it`].filter(Boolean).join(', ');
  // With nothing to tell, a correction means that the centring dial reads like the fired one,
  // hence the centre. With no correction either, the method's name is all that is left to say.
  return `Fired with ${fired}: ${told || (observedCorrection ? 'that hit the centre' : spaced(rawEvidence.method))}.`;
}

/** Which shot a result went to. */
export const resultOrigin = ({ shot, observation }: ShotResult): string =>
  [
    `${pairName(shot)}, ${firedAtText(shot)}.`,
    `${whereShot(shot)} was linked to its exact used solution.`,
    shot.evidenceRole !== 'record_only' &&
      !isShotWithOthers(observation) &&
      `It counts as ${inWords(shot.evidenceRole)}.`,
  ]
    .filter(Boolean)
    .join(' ');

/**
 * The flags are worked out in dopeHistory because they need the whole ledger, which resultCard
 * doesn't get.
 */
interface HistoryEntry extends ShotResult {
  /**
   * Another result names this one as the one it supersedes.
   */
  isCorrected: boolean;
  /** Another phone's result of the same shot, which doesn't count. */
  other: DopeObservation | null;
  /** Its owner has put away the record of it. */
  isPutAway: boolean;
  /**
   * The card then shows a fixed sentence in place of the correction, and leaves out the texts
   * about clicks and wind that go with it.
   */
  isTurretTest: boolean;
  /** How the shot stands there once more, as it was fired. */
  anew: UsedSolutionShotEvent | undefined;
  /** Another phone's shot is the one that its Range Day goes by. */
  isBesideFilledRow: boolean;
}

/** `told`: the ledger without the results that were put away. */
export const isPutAwayIn = (told: CalibrationLedger, ledger: CalibrationLedger, shotId: string): boolean =>
  !findShot(told, shotId) && !isOfOtherRounds(ledger, shotId);

/**
 * Both may be left out: the ledger is then compared with itself, and the set of turret tests is
 * empty.
 */
interface HistoryBeside {
  /** The ledger without the results that were put away. */
  told?: CalibrationLedger;
  turretTests?: ReadonlySet<string>;
}

/** Every result of a rifle and load, the newest first; a correction stands with the result that it corrects. */
export function dopeHistory(
  ledger: CalibrationLedger,
  rifleId: string,
  loadId: string,
  { told = ledger, turretTests = new Set() }: HistoryBeside = {},
): HistoryEntry[] {
  const { shotEvents, dopeObservations } = ledger;
  const correctedIds = new Set(
    dopeObservations.map(({ supersedesObservationId }) => supersedesObservationId),
  );
  // Rifle and load are judged by the ids in the shot's own snapshot. The map is also the filter: a
  // result whose shot isn't in it is dropped below.
  const ofPair = new Map(
    shotEvents
      .filter(({ snapshot }) => snapshot.rifle.id === rifleId && snapshot.load.id === loadId)
      .map((shot) => [shot.id, shot]),
  );
  // When each shot got its first result. Sorting by this keeps a correction with what it corrects:
  // of two shots fired on one day, one noted at 10:00 and corrected at 18:00 still stands below
  // one first noted at 12:00.
  const firstAt = new Map<string, string>();
  for (const { shotEventId, observedAt } of dopeObservations) {
    const known = firstAt.get(shotEventId);
    // Times are compared as texts, which gives their true order only while they are all written in
    // the same format.
    if (!known || observedAt < known) firstAt.set(shotEventId, observedAt);
  }
  // An old notebook's shot is entered last, and is none of the latest.
  const order = ({ shot, observation }: ShotResult) =>
    `${shot.usedAt.slice(0, 10)} ${firstAt.get(shot.id)} ${observation.observedAt}`;
  // The sort key is read from left to right: the day of firing, then the shot's first result, then
  // this result. In descending order a correction therefore comes above the result that it
  // corrects.
  return dopeObservations
    .flatMap((observation) => {
      // An empty list makes flatMap leave the result out.
      const shot = ofPair.get(observation.shotEventId);
      if (!shot) return [];
      const isCorrected = correctedIds.has(observation.id);
      // A corrected result no longer counts, so no dispute is looked up for it, and its card can't
      // carry that warning.
      const other = isCorrected ? null : otherResultOf(ledger, observation);
      return {
        ...{ shot, observation, isCorrected, other },
        isPutAway: isPutAwayIn(told, ledger, shot.id),
        isTurretTest: isTurretTest(turretTests, ledger, shot, observation),
        anew: isCorrected ? undefined : notedAnew(ledger, shot),
        isBesideFilledRow: isBesideFilledRow(ledger, shot),
      };
    })
    .sort((a, b) => (order(a) < order(b) ? 1 : -1));
}

/**
 * An unknown length becomes a dash instead of an empty text, so the label before it still has
 * something beside it. Zero is a length like others, hence the test against null.
 */
const millimetres = (length: number | null, settings: DocumentSettings): string =>
  length === null ? '—' : onTargetFirst(`${fixedText(length, 1)} mm`, length, settings);

const centreText = (
  { verticalMm, horizontalMm }: Record<'verticalMm' | 'horizontalMm', number>,
  settings: DocumentSettings,
): string => `V ${millimetres(verticalMm, settings)} · H ${millimetres(horizontalMm, settings)}`;

/**
 * Either measure may be unknown by itself: with just the spread entered, the mean radius shows as
 * a dash.
 */
export const sizeText = (
  { extremeSpreadMm, meanRadiusMm }: NonNullable<DopeObservation['group']['size']>,
  settings: DocumentSettings,
): string => `ES ${millimetres(extremeSpreadMm, settings)} · MR ${millimetres(meanRadiusMm, settings)}`;

/** Names it as "the shot at 400 m (Range rifle / Match load, 25 December 2026, 14:03)". */
export const disputedResultText = (shot: UsedSolutionShotEvent, settings: DocumentSettings): string =>
  `Two phones entered different results of the shot at ${distanceOf(shot, settings)} (${pairName(shot)}, ${firedAtText(shot)}).`;

/**
 * The part of a HistoryEntry that a dispute needs. Here `other` can't be null, so callers check it
 * first.
 */
interface Disputed {
  /** The result that the shot has by now. */
  observation: DopeObservation;
  /**
   * The result of the other phone, which reached the server later.
   */
  other: DopeObservation;
  /** Its owner has put away the record of it. */
  isPutAway: boolean;
}

/** Two phones entered the result of one shot, and perhaps the one that had less of it was first. */
const otherResultText = (
  { observation, other, isPutAway }: Disputed,
  settings: DocumentSettings,
  way: string,
): string =>
  [
    'Two phones entered different results of this shot.',
    saysMistake(other)
      ? 'The other one says that it was recorded by mistake.'
      : `The other one says: ${factsBeside(other, observation, settings)}.`,
    saysMistake(observation)
      ? 'It counts as recorded by mistake, because that reached the server first.'
      : isPutAway
        ? 'This one reached the server first, and its DOPE record was put away: neither counts.'
        : 'This one counts, because it reached the server first.',
    way,
  ].join(' ');

/** The same where its shooter says which is true. */
export const whichIsTrueText = (disputed: Disputed, settings: DocumentSettings): string =>
  otherResultText(
    disputed,
    settings,
    saysMistake(disputed.other)
      ? 'If it was a mistake, press RECORDED BY MISTAKE. If this one is true, save it as it stands.'
      : saysMistake(disputed.observation)
        ? 'If that one is true, enter it here. If it was a mistake, press RECORDED BY MISTAKE.'
        : 'If that one is true, enter it here. If this one is, save it as it stands.',
  );

/** Somebody corrects a result that has been corrected since, mostly on another phone: both may be right. */
export const newerResultQuestion = (
  newer: DopeObservation,
  corrected: DopeObservation,
  settings: DocumentSettings,
): Question => ({
  title: 'This result was corrected meanwhile',
  message: `It now says: ${factsBeside(newer, corrected, settings)}. Yours would take its place.`,
  confirm: 'SAVE MINE',
  cancel: 'KEEP EDITING',
});

/** What a result says, and of how it was shot, what another one of the same shot doesn’t. */
function factsBeside(other: DopeObservation, counting: DopeObservation, settings: DocumentSettings): string {
  // Count, hit and size are told whatever the counting result says. Confidence, calm wind and the
  // note are told only where they differ from it, so that the reader sees what sets the two apart.
  const { group, rawEvidence, observedCorrection, confidence, wasCalm } = other;
  const { shotCount, centre, size } = group;
  const { elevation, wind } = observedCorrection ?? {};
  // The first of these that is known is told: the group's centre, then the clicks of the
  // correction, and the name of the method if there is neither. The centre goes from millimetres
  // to centimetres, so 80 becomes 8.
  const hit = centre
    ? withChosenUnits(impactText(centre.verticalMm / 10, centre.horizontalMm / 10), settings)
    : elevation &&
      wind &&
      `${dialText(roundedClicks(elevation.clicks), roundedClicks(wind.clicks))} would have centred it`;
  // Both notes go through ownNote before they are compared, so a difference in what it leaves out
  // isn't taken for another note.
  const note = ownNote(other.notes);
  const told = [
    shotCount !== null && counted(shotCount, 'shot'),
    hit || spaced(rawEvidence.method),
    size && sizeText(size, settings),
    confidence.level !== counting.confidence.level && `${inWords(confidence.level)} confidence`,
    wasCalm && !counting.wasCalm && 'no wind from a side',
    isShotWithOthers(other) && `shot with ${roundsShotText(other)}`,
    note !== ownNote(counting.notes) && note && `“${note}”`,
  ];
  return told.filter(Boolean).join(', ');
}

/** What was wrong of a shot as it was noted first, and where it stands by now. */
function notedAnewText(
  { snapshot, rangeDayRowId, actualInitialDial: dial }: UsedSolutionShotEvent,
  anew: UsedSolutionShotEvent,
): string {
  // The first difference found is the one that is told, so the order of the checks matters: rifle,
  // load, turrets, pressure, wind, box. A sentence further down is reached only if everything
  // above it is the same.
  const { rifle, load } = anew.snapshot;
  const { elevationClicks, windClicks } = anew.actualInitialDial;
  // Has to come before the check of the load: with another rifle the load may differ too, and this
  // sentence names both.
  if (rifle.id !== snapshot.rifle.id)
    return `It was shot with the rifle “${rifle.name}”, and stands in the history of its load “${load.name}”.`;
  // Ids are compared, so a load that merely got another name isn't told as another load.
  if (load.id !== snapshot.load.id)
    return `It was shot with “${load.name}”, and stands in the history of that load.`;
  // The dials are separate objects, so they are compared by content; comparing them with !== could
  // find a difference between equal clicks.
  if (!isSameContent(dial, anew.actualInitialDial))
    return `The turrets stood at ${dialText(elevationClicks, windClicks)}: this shot stands here once more, with these clicks.`;
  const { environment, fromBox } = anew.snapshot;
  if (environment.pressureHpa !== snapshot.environment.pressureHpa)
    return `The air weighed ${storedText(environment.pressureHpa, 'hPa')}: this shot stands here once more, with that pressure.`;
  if (environment.windFromClock !== snapshot.environment.windFromClock)
    return `The wind came from ${hourSaid(environment.windFromClock)} o’clock: this shot stands here once more, with that wind.`;
  // Needs a box on the shot that was noted anew. The first one may have had none, and that counts
  // as a difference as well.
  if (fromBox && fromBox.id !== snapshot.fromBox?.id)
    return `Its rounds came from “${fromBox.name}”: this shot stands here once more, with that box.`;
  // None of the checks above found a difference. What remains is told by whether the first shot
  // belonged to a row of a Range Day.
  return rangeDayRowId
    ? 'It was no shot of the Range Day: it stands here once more, as RECORD ONLY.'
    : 'Its sheet was named later: this shot stands here once more, with that sheet.';
}

/**
 * What the card is told beside the entry itself. The rifle is left out because resultCard takes it
 * as an argument of its own, and puts it back for formerSetupText.
 */
interface ShownBeside extends Omit<SetupNow, 'rifle'> {
  zeroings?: readonly Zeroing[];
  maxima?: Maxima;
}

export function resultCard(
  {
    shot,
    observation,
    isCorrected,
    other,
    isPutAway,
    isTurretTest,
    anew,
    isBesideFilledRow: isBeside,
  }: HistoryEntry,
  settings: DocumentSettings,
  rifle: RifleProfile,
  { zeroings = [], maxima, ...now }: ShownBeside = {},
): ListCard {
  const { id, rawEvidence, evidenceRole, confidence, group, observedCorrection, notes } = observation;
  const { centre, size } = group;
  const moa = (angle: number) => moaFirst(angle, settings);
  const { elevation, wind } = observedCorrection ?? {};
  // centringRad takes the click size from the dial noted with the shot, not from the rifle as it
  // is now. A scope changed since then thus doesn't alter the angle. The text stays undefined
  // unless both axes are known.
  const corrected =
    elevation &&
    wind &&
    `Observed correction: ${clicksFirst(rifle, ...centringRad(shot, { elevation, wind }), shot.actualInitialDial)}${moa(elevation.moa)} elevation · ${moa(wind.moa)} wind${withChosenUnits(formerZeroText(zeroOfShot(shot), rifle, zeroings), settings)}`;
  // The spread hands over a fresh object, so the environment in the shot's snapshot isn't the one
  // passed on.
  const environment = measuredThen({ ...shot.snapshot.environment }, shot.snapshot);
  const [airThen, windThen] = [airOfShot(environment), windOfShot(environment)];
  // Either part may be missing. With wind alone the line below starts with “Shot in”; with
  // neither, this is empty and the line is left out.
  const conditionsThen = [airThen, windThen && `in ${windThen}`].filter(Boolean).join(', ');
  const { actualInitialDial: dial, snapshot } = shot;
  // A copy for the text about the setup only: its load is seen together with this result, while
  // the shot used elsewhere on the card stays as it was noted.
  const asFired = { ...shot, snapshot: { ...snapshot, load: asHeld(snapshot.load, observation) } };
  // Goes straight into a template below, so it has to be an empty text where there is nothing to
  // say: null would be printed as a word.
  const click = clickTextOf(dial);
  // The order here is the order on the card. A shot with other rounds, or beside a filled row, is
  // headed as record only whatever role the result holds. A result that wasn't inspected shows its
  // notes in full, unless the shot was noted anew and the next line explains it; otherwise they go
  // through ownNote.
  const lines = [
    [
      inWords(isShotWithOthers(observation) || isBeside ? 'record_only' : evidenceRole),
      `${inWords(confidence.level)} confidence`,
      // Nobody has to count them.
      ...(group.shotCount === null ? [] : [counted(group.shotCount, 'shot')]),
    ].join(' · '),
    isTurretTest ? NO_ZERO_FROM_TRACKING : corrected,
    !isTurretTest && corrected && formerClickText(shot, rifle),
    !isTurretTest &&
      !isShotWithOthers(observation) &&
      withChosenUnits(ofWind({ shot, observation })?.why ?? '', settings),
    `Fired ${firedAtText(shot)}${formerSetupText(asFired, { rifle, ...now }, settings)}`,
    `Dialled: ${dialText(dial.elevationClicks, dial.windClicks)} clicks${click && ` of ${click}`}`,
    conditionsThen && withChosenUnits(`Shot ${conditionsThen}`, settings),
    centre && `Group centre: ${centreText(centre, settings)} (${spaced(centre.source)})`,
    size && `Group size: ${sizeText(size, settings)}`,
    rawEvidence.method === 'not_inspected' && !anew ? notes : ownNote(notes),
    anew && notedAnewText(shot, anew),
    isBeside &&
      'Two phones shot this distance for the Range Day. That goes by the other result: this one tells only of later clicks.',
    otherRoundsText({ observation }),
    isCorrected && 'Corrected: the later result of this shot counts.',
    isPutAway && 'Its DOPE record was put away: it tells nothing of later clicks.',
  ];
  // The filter drops false, null, undefined and empty texts alike. An empty warning becomes
  // undefined, so a card without one has no warning at all. The warning about other rounds needs
  // the maxima and is left out for a corrected result, which no longer counts.
  return {
    id,
    title: `${distanceOf(shot, settings)} · ${inWords(rawEvidence.method)}`,
    lines: lines.filter((line): line is string => !!line),
    warning:
      [
        !isCorrected && maxima && otherRoundsWarning({ shot, observation }, maxima),
        other &&
          otherResultText(
            { observation, other, isPutAway },
            settings,
            'To say which is true, press CORRECT RESULT.',
          ),
      ]
        .filter(Boolean)
        .join(' ') || undefined,
    quiet: [
      `Result of ${localTimeText(madeAt({ ...observation, at: observation.observedAt }))}`,
      `Calculation ${shot.snapshot.calculationId} · snapshot ${shot.snapshotFingerprint}`,
    ],
  };
}
