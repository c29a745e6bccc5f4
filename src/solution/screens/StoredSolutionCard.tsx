/*
 * Draws the card of the saved solution: a prompt while there is none, otherwise the clicks with
 * whatever speaks for or against them. The saved inputs are compared with the rifle, load,
 * environment and zero air of now, and the list of differences decides whether the solution is
 * current. That one answer colours the panel and the badge, shows or hides the holds and several
 * cautions, and enables announcing and recording. Cautions about the rifle and load hang on a
 * weaker test, that the solution still belongs to the pair in use, so they stay when merely the
 * weather has changed.
 */
import type { RefObject } from 'react';
import { Text, View } from 'react-native';
import { hourSaid, shotAngleText } from '../../ballistics/condition-fields';
import type { Environment } from '../../ballistics/environment/environment';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isZeroAirOther, zeroedInAir } from '../../ballistics/zero-air';
import { learnedMisses } from '../../calibration/shots/learned/learned-miss';
import { resultsText } from '../../calibration/shots/learned/of-sender';
import { zeroAirOf } from '../../calibration/shots/zero/zero-air';
import {
  countFromText,
  isMissOnlyDialled,
  isZeroLost,
  isZeroOfOther,
} from '../../calibration/shots/zero/zero-texts';
import { useDocument, useSubject } from '../../core/core-context';
import { useDrawnInFront } from '../../core/use-drawn-in-front';
import type { DocumentSettings } from '../../document/local-data';
import type { Clock } from '../../platform/clock';
import { createFormRequests } from '../../records/form-requests';
import { scopeAdjustmentBasisLabel } from '../../records/rifle/scope-click';
import { roundTo } from '../../shared/numbers';
import type { Timers } from '../../shared/timers';
import {
  chosenUnit,
  distanceFirst,
  distanceText,
  inScopeUnit,
  moaFirst,
  pressureText,
  temperatureText,
  windText,
} from '../../shared/units';
import { Button, buttonStyles } from '../../ui/Button';
import { useShownWhole } from '../../ui/form/use-shown-whole';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { correctionsOf, isOpen } from '../beside-clicks';
import { openCautions } from '../calibration-cautions';
import { conditionNotices } from '../condition-notices';
import { distanceDoubt } from '../distance-doubt';
import { type FiringContext, firingContext } from '../firing-context';
import { flightNotices } from '../flight-notices';
import { assessSolutionFreshness } from '../freshness';
import { holdByResults, reticleHold } from '../reticle-hold';
import { sealedRowText } from '../sheet-being-shot';
import type { SpeechStatus } from '../speech-playback';
import { CalibrationCautions } from './CalibrationCautions';
import { CautionLine } from './CautionLine';
import { ChangedInputs } from './ChangedInputs';
import { ChargeCaution } from './ChargeCaution';
import { ClickTile } from './ClickTile';
import { solutionCardStyles as styles } from './card-styles';
import { KeptDoubts } from './KeptDoubts';
import { MixedConditions } from './MixedConditions';
import { NewerCopy, useNewerCopy } from './NewerCopy';
import { OtherRounds } from './OtherRounds';
import { ProfileUsed } from './ProfileUsed';
import { ShotNews } from './ShotNews';
import { SolutionAge } from './SolutionAge';
import { SolutionDetails } from './SolutionDetails';
import { SolutionNotices } from './SolutionNotices';
import { UsedSolution } from './UsedSolution';
import { useOtherBoxBeingShot } from './use-box-being-shot';
import { useCard } from './use-card';
import { useCautionsNow } from './use-cautions-now';
import { useVelocityDoubt, VelocityCaution } from './VelocityCaution';
import { VelocityTemperature } from './VelocityTemperature';
import { ZeroCaution } from './ZeroCaution';

interface StoredSolutionCardProps {
  /**
   * Null as long as there is nothing to show; the card then asks for the conditions.
   */
  solution: BallisticSolution | null;
  /** Where what belongs to a new solution begins: it comes into view together with the clicks. */
  head?: RefObject<View | null>;
  /**
   * The conditions as they stand now. Those that the solution was calculated with are in its own
   * inputs, and the two are compared to find out whether it still holds.
   */
  environment: Environment;
  /** Whether every condition that is typed is a number. */
  isReadable: boolean;
  /**
   * The rifle, load and profile of now, which may differ from those that the solution was made
   * with.
   */
  context: FiringContext;
  settings: DocumentSettings;
  speechStatus: SpeechStatus;
  /**
   * Held by the parent, so the card merely passes it on together with its toggle.
   */
  detailsOpen: boolean;
  onToggleDetails: () => void;
  onRecalculate: () => void;
  onAnnounce: (solution: BallisticSolution) => void;
  clock: Clock;
  timers: Timers;
}

/** The saved solution: what to dial, in the largest type of the app, and whether it still holds. */
export function StoredSolutionCard({ solution, head, ...props }: StoredSolutionCardProps) {
  // The hook runs before the solution is looked at, because React needs the same hooks in the same
  // order at each drawing. Without a solution it gets undefined as its key; a new calculation
  // brings a new time. The ref that it returns ends at the view around both click tiles.
  const clicks = useShownWhole(solution?.calculatedAt, head);
  // A component of its own for the saved case, so that its many hooks can rely on a solution and
  // are not called conditionally here.
  if (solution) return <SavedSolution clicks={clicks} solution={solution} {...props} />;
  return (
    <View style={styles.solutionEmpty}>
      <Text style={styles.solutionEmptyText}>
        Enter the current conditions, then calculate. The final click counts will appear here in large type.
      </Text>
    </View>
  );
}

/**
 * The head is used up by the hook of the outer card; what travels on in its place is the ref for
 * the clicks.
 */
interface SavedSolutionProps extends Omit<StoredSolutionCardProps, 'head'> {
  /**
   * Narrows the type: null has been dealt with before this component is drawn.
   */
  solution: BallisticSolution;
  clicks: RefObject<View | null>;
}

/**
 * Works out three separate answers first: whether the solution is current, whether it could be
 * calculated anew, and whether it belongs to the rifle and load in use. What is drawn below then
 * depends on one of these, or on none where the text is about the saved result itself, such as its
 * age, its conditions and its details.
 */
function SavedSolution({
  clicks,
  solution,
  environment,
  isReadable,
  context,
  settings,
  speechStatus,
  detailsOpen,
  onToggleDetails,
  onRecalculate,
  onAnnounce,
  clock,
  timers,
}: SavedSolutionProps) {
  const { calibratedRifle, calibratedLoad, baselineProfileVersionId, activeLoad, profileReadiness } = context;
  // The air of the zero belongs to a rifle together with a load, so with either of them absent
  // there is none, and the comparison below gets undefined.
  const zeroAir = useDocument((document) =>
    calibratedRifle && calibratedLoad ? zeroAirOf(document, calibratedRifle, calibratedLoad) : undefined,
  );
  // Compares what the solution was made from with what holds now. Anything that should make old
  // clicks invalid has to reach this call or be added to the reasons below, since nothing else
  // takes the solution out of use.
  const freshness = assessSolutionFreshness(
    solution,
    calibratedRifle,
    calibratedLoad,
    environment,
    baselineProfileVersionId,
    zeroAir,
  );
  // A field that is empty or not a number makes the solution out of date by itself, even where the
  // comparison finds no difference. The text is added last and copied into a new array, so the
  // list of the comparison stays unchanged.
  const reasons = isReadable
    ? freshness.reasons
    : [...freshness.reasons, 'a condition is empty or not a number'];
  // Derived from the very list that is shown to the shooter, so the warning and the disabled
  // buttons can't disagree: no reason, no warning.
  const isCurrent = reasons.length === 0;
  // Independent of whether the solution is current: current clicks may be calculated again, and
  // old ones can't be while the load is missing or the profile still has something open in its
  // readiness list. The text under the buttons explains the second case.
  const canRecalculate = activeLoad !== undefined && profileReadiness.length === 0;
  // Compares ids alone. A rifle that was edited is still the same rifle here, although the edit
  // may have made the solution out of date. So cautions about the pair remain beside old clicks,
  // but vanish when another rifle or load is chosen.
  const isOfActivePair = solution.rifleId === calibratedRifle?.id && solution.loadId === calibratedLoad?.id;
  // Taken from the saved inputs, as the heading describes the saved shot. A level shot, at 0
  // degrees, adds nothing to the heading.
  const { shotAngleDeg } = solution.inputs.environment;
  const { open: openForm } = useSubject(createFormRequests);
  const countFrom = useDocument((document) => countFromText(document, solution));
  // These go into the flight notices below, so that the notices can take into account what earlier
  // shots have taught.
  const misses = useDocument((document) => learnedMisses(document, solution));
  const doubtOfDistance = useDocument((document) => distanceDoubt(document, solution)?.text);
  // Both ways of failing get the same hint about volume and voice; other states are shown as their
  // bare word.
  const hasSpeechFailed = speechStatus === 'failed' || speechStatus === 'timed_out';
  // The order matters on a low screen: a caution moved further up is the first to be lost from
  // view. A flight notice that carries a request becomes a line with a button which opens that
  // form, while one without is plain text. Each is keyed by its text, so two notices of one
  // solution need different words. The button to recalculate turns primary once the clicks are
  // old, and announcing is then disabled, so old clicks are not spoken from here.
  return (
    <View style={[styles.solutionPanel, !isCurrent && styles.solutionPanelStale]}>
      <View style={styles.solutionStatusRow}>
        <StatusBadge isCurrent={isCurrent} solution={solution} />
        <SolutionAge calculatedAt={solution.calculatedAt} clock={clock} timers={timers} />
      </View>
      {!isCurrent && (
        <Text aria-live="polite" style={styles.solutionPreviousText}>
          Saved result only: {reasons.join(', ')}. Recalculate before using these clicks.
        </Text>
      )}
      <View>
        <Text style={textStyles.smallMutedOnDark}>{clickBasis(solution, context)}</Text>
        <Text style={textStyles.smallMutedOnDark}>{conditionsUsed(solution, settings)}</Text>
        <ProfileUsed solution={solution} />
      </View>
      {/* What a low screen has no room for is lost from the top: the gravest stands nearest to the clicks. */}
      <ChangedInputs isCurrent={isCurrent} solution={solution} />
      {isCurrent && <MixedConditions isShort style={cardStyles.warning} />}
      {isOfActivePair && <NewerCopy />}
      {isOfActivePair && <OtherRounds solution={solution} />}
      {isOfActivePair && <ChargeCaution only="next shot" style={styles.solutionDanger} />}
      {doubtOfDistance && <Text style={cardStyles.warning}>{doubtOfDistance}</Text>}
      <Text accessibilityRole="header" style={styles.solutionKicker}>
        {solutionHeading(solution, settings)}
        {shotAngleDeg !== 0 && ` · ${shotAngleText(shotAngleDeg).toUpperCase()}`}
      </Text>
      <View ref={clicks} style={styles.clickGrid}>
        <ClickTile isCurrent={isCurrent} solution={solution} turret="elevation" />
        <ClickTile isCurrent={isCurrent} solution={solution} turret="wind" />
      </View>
      {isCurrent && <ReticleHold settings={settings} solution={solution} />}
      {isCurrent && <SealedRow />}
      <Text style={textStyles.smallMutedOnDark}>{countFrom}</Text>
      {flightNotices(solution, context, settings, misses).map(({ text, request }) =>
        request ? (
          <CautionLine action="TAKE IT" key={text} onPress={() => openForm(request)} onStrong text={text} />
        ) : (
          <Text key={text} style={cardStyles.warning}>
            {text}
          </Text>
        ),
      )}
      <VelocityTemperature context={context} solution={solution} />
      {isCurrent && <ZeroCaution solution={solution} />}
      {isCurrent && <KeptDoubts solution={solution} />}
      {isOfActivePair && <VelocityCaution />}
      {isOfActivePair && <CalibrationCautions onStrong />}
      {isCurrent && <ShotNews solution={solution} />}
      <ObservedDope settings={settings} solution={solution} />
      <SolutionDetails
        isOfActivePair={isOfActivePair}
        isOpen={detailsOpen}
        onToggle={onToggleDetails}
        settings={settings}
        solution={solution}
      />
      <UsedSolution
        canBeUsed={isCurrent && !!solution.inputs && !!solution.solver}
        reasons={reasons}
        solution={solution}
      />
      <View style={buttonStyles.buttonRow}>
        <Button
          disabled={!canRecalculate}
          label="RECALCULATE CURRENT SETUP"
          onPress={onRecalculate}
          onStrong
          style={buttonStyles.buttonGrow}
          variant={isCurrent ? 'secondary' : 'primary'}
        />
        <Button
          disabled={!isCurrent}
          label={isCurrent ? 'ANNOUNCE CLICKS AGAIN' : 'RECALCULATE TO ANNOUNCE'}
          onPress={() => onAnnounce(solution)}
          onStrong
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
      </View>
      {!canRecalculate && (
        <Text style={textStyles.smallMutedOnDark}>
          Select a complete active rifle and load to recalculate. The saved result remains visible for
          reference.
        </Text>
      )}
      <Text aria-live="polite" style={textStyles.smallMutedOnDark}>
        Spoken feedback: {speechStatus}
        {hasSpeechFailed && '. Check the phone text-to-speech volume and voice settings.'}
      </Text>
      <SolutionNotices solution={solution} />
    </View>
  );
}

/** Green would say that all is well, beside the weather of last week or a value whose proof has ended. */
function StatusBadge({ isCurrent, solution }: { isCurrent: boolean; solution: BallisticSolution }) {
  // One old condition is enough to take the green away.
  const isOld = useDocument((document) => conditionNotices(document).some((notice) => notice.isOld));
  // Cautions marked as standing beside are left out here, so they don't change the badge.
  const cautions = useCautionsNow().filter(({ isBeside }) => !isBeside);
  // A caution that names neither a batch nor runs isn't tied to certain boxes, so it is taken to
  // concern the load as a whole and gets the graver words below.
  const isLoadInDoubt = cautions.some(({ batchId, runIds }) => !batchId && !runIds);
  // Builds the context from the document itself instead of taking it as a prop, so the badge
  // follows each change that the document brings.
  const isCalibrationInDoubt = useDocument(
    (document) => openCautions(firingContext(document), document.settings).length > 0,
  );
  const isVelocityInDoubt = useVelocityDoubt() !== undefined;
  // Three separate signs lead to the same question about the zero: it was lost, a miss was merely
  // dialled away, or a correction is still open. Any one of them suffices.
  const isZeroOpen = useDocument(
    (document) =>
      isZeroLost(document, solution) ||
      isMissOnlyDialled(document, solution) ||
      correctionsOf(document, solution).some(isOpen),
  );
  const isOfOther = useDocument((document) => isZeroOfOther(document, solution));
  // The same question as the warning text above the heading, but here just whether there is an
  // answer; null stands for no doubt.
  const isDistanceInDoubt = useDocument((document) => distanceDoubt(document, solution) !== null);
  const isOfOtherRounds = useOtherBoxBeingShot() !== undefined;
  const hasNewerCopy = useNewerCopy() !== undefined;
  useDrawnInFront();
  // The badge has room for one doubt, so the order of this list is its ranking: the first that
  // applies is told. With both the velocity in doubt and the conditions old, it reads CHECK THE
  // VELOCITY, and the old conditions come up once that is settled. If none applies, the filtered
  // list is empty and the doubt is undefined, which is what lets the badge say CURRENT.
  const [doubt] = [
    isLoadInDoubt && 'CHECK THE LOAD FIRST',
    cautions.length > 0 && 'CHECK YOUR BOXES FIRST',
    isOfOtherRounds && 'FOR OTHER ROUNDS',
    hasNewerCopy && 'A NEWER COPY IS HERE',
    isDistanceInDoubt && 'CHECK THE DISTANCE',
    isCalibrationInDoubt && 'CHECK THE CALIBRATION',
    isVelocityInDoubt && 'CHECK THE VELOCITY',
    isZeroOpen && 'ZEROED SINCE?',
    isOfOther && 'ZERO OF ANOTHER LOAD',
    isOld && 'OLD CONDITIONS — CHECK',
  ].filter((text) => text !== false);
  // Being out of date outranks each doubt: the badge then says PREVIOUS whatever the list holds.
  // The style for current clicks needs both, a current solution and no doubt, so a current
  // solution in doubt has the doubt as its text and the look of a previous one.
  return (
    <Text
      style={[
        styles.solutionStatusBadge,
        isCurrent && !doubt ? styles.solutionStatusBadgeCurrent : styles.solutionStatusBadgePrevious,
      ]}
    >
      {isCurrent ? (doubt ?? 'CURRENT') : 'PREVIOUS — RECALCULATE'}
    </Text>
  );
}

/** Nobody waits for a candidate with a shot that has nothing to do with it. */
function SealedRow() {
  // The selector is passed as it is, since it needs nothing but the document. Without a text, or
  // on a card that stands beside a plan, nothing is drawn.
  const sealedRow = useDocument(sealedRowText);
  const { isBesidePlan } = useCard();
  return sealedRow === '' || isBesidePlan ? null : <Text style={cardStyles.warning}>{sealedRow}</Text>;
}

/** "640 M FIRING SOLUTION", "700 YD FIRING SOLUTION (640 m)" */
function solutionHeading({ distanceM }: BallisticSolution, settings: DocumentSettings): string {
  // Undefined when distances are shown in metres. Otherwise the stored metres go to the shown unit
  // and back, which recovers what was typed: 710.5 m shows as 777 yd, that is 710.49 m again, and
  // rounds to 710. Rounding 710.5 directly would give 711.
  const yards = chosenUnit('m', settings);
  // A solution holds tenths: 777 yd, which are 710.49 m, would be told as 711.
  const metres = `${Math.round(yards ? yards.store(yards.show(distanceM)) : distanceM)} m`;
  // In metres the bracket would repeat the distance, so it is left out. Capitals are applied to
  // the leading distance alone, which is why the bracket keeps its small m.
  const isInMetres = settings.distanceUnit === 'm';
  const distance = isInMetres ? metres : distanceText(distanceM, settings);
  return `${distance.toUpperCase()} FIRING SOLUTION${isInMetres ? '' : ` (${metres})`}`;
}

/** What was heard wrongly, or is of another range, shows beside the clicks. */
function conditionsUsed({ inputs }: BallisticSolution, settings: DocumentSettings): string {
  // Read from the saved inputs and not from the fields of now, so that the line tells what these
  // clicks rest on even after the weather was typed anew.
  const { temperatureC, pressureHpa, windSpeedKmh, windFromClock, azimuthDeg, latitudeDeg, coriolisEnabled } =
    inputs.environment;
  // May be absent. It is told just when it differs from the air of the shot; otherwise it would
  // repeat the first two values.
  const zeroAir = zeroedInAir({ inputs });
  // A part that doesn't apply stands as an empty array, which flat removes. An empty string in its
  // place would survive and leave a doubled separator in the joined line.
  return [
    temperatureText(temperatureC, settings),
    pressureText(pressureHpa, settings),
    `Wind ${windText(windSpeedKmh, settings)} from ${hourSaid(windFromClock)} o'clock`,
    zeroAir && isZeroAirOther({ inputs })
      ? `Zeroed in ${temperatureText(zeroAir.temperatureC, settings)}, ${pressureText(zeroAir.stationPressureHpa, settings)}`
      : [],
    // East and west are up to three clicks apart at 1000 m.
    coriolisEnabled ? `Coriolis at azimuth ${azimuthDeg}°, latitude ${roundTo(latitudeDeg, 1)}°` : [],
  ]
    .flat()
    .join(' · ');
}

/** The turret that the clicks were counted for. */
function clickBasis({ inputs }: BallisticSolution, { calibratedRifle }: FiringContext): string {
  // The adjustment saved with the solution comes first, because the clicks were counted with it
  // and the rifle may have another turret by now.
  if (inputs.scopeAdjustment) return inputs.scopeAdjustment.label;
  // A solution without a saved adjustment falls back on the rifle in use, and without a rifle on
  // the bare click value: 0.25 with the unit moa gives "0.25 MOA/CLICK", and a missing value gives
  // a dash in its place.
  if (calibratedRifle) return scopeAdjustmentBasisLabel(calibratedRifle);
  return `${inputs.clickValue ?? '—'} ${inputs.clickUnit.toUpperCase()}/CLICK`;
}

/**
 * Shared by the hold and the observed dope below.
 */
interface ShownSolutionProps {
  solution: BallisticSolution;
  settings: DocumentSettings;
}

/** For who leaves the turrets alone, with all that the clicks above ask for. */
function ReticleHold({ solution, settings }: ShownSolutionProps) {
  // Corrections and misses are read here as well, so that the hold changes with them while the
  // saved solution stays as it is.
  const corrections = useDocument((document) => correctionsOf(document, solution));
  const misses = useDocument((document) => learnedMisses(document, solution));
  // Empty when there is nothing to hold. It is shown just where the results give no hold of their
  // own, so that two different holds never stand side by side.
  const hold = reticleHold(solution, corrections, settings);
  // Null when the results of earlier shots lead to no hold; otherwise it replaces the calculated
  // one above.
  const byResults = holdByResults(solution, corrections, misses, settings);
  // The first miss that carries a source for its results; the sentence names it. There may be
  // none, and the text function then gets undefined.
  const sent = misses.find(({ resultsOf }) => resultsOf);
  return (
    <>
      {hold !== '' && byResults === null && (
        <Text style={styles.reticleHold}>Or leave both turrets at zero, and hold {hold}</Text>
      )}
      {byResults && (
        <Text style={styles.reticleHold}>
          Or leave both turrets at zero and, by {resultsText(sent)}, hold {byResults}
        </Text>
      )}
      {(hold !== '' || byResults) && (
        <Text style={textStyles.smallMutedOnDark}>
          Many hunting scopes have true marks only at their highest magnification.
        </Text>
      )}
    </>
  );
}

/** Tells that the clicks are observed ones, and keeps the calculated ones in sight. */
function ObservedDope({ solution: { calibrationAdjustment, inputs }, settings }: ShownSolutionProps) {
  // Most of the card works without a calibration adjustment; this part exists just for solutions
  // that carry one.
  if (!calibrationAdjustment) return null;
  // This distance is that of the adjustment and is not read from the solution. The applied values
  // carry their sign, while the calculated elevation comes with a word for its direction.
  const { distanceM, applied, theoretical } = calibrationAdjustment;
  // Brings applied and calculated angles into the same form, that of the scope which the solution
  // was made for, so that the two can be compared at a glance.
  const moa = (angle: number) => moaFirst(angle, inScopeUnit(settings, inputs), 2);
  return (
    <View style={styles.observedDope}>
      <Text style={styles.observedDopeTitle}>PRIMARY CLICKS USE APPLIED OBSERVED DOPE</Text>
      <Text style={textStyles.smallMutedOnDark}>
        {distanceFirst(`${distanceM} m`, distanceM, settings)} applied: {moa(applied.elevationMoaSigned)}{' '}
        elevation · {moa(applied.windMoaSigned)} wind. The unmodified G7 result remains preserved here:{' '}
        {moa(theoretical.elevationMoa)} / {theoretical.elevationClicks} {theoretical.elevationDirection}{' '}
        clicks.
      </Text>
    </View>
  );
}
