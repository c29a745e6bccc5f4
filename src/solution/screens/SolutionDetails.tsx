/*
 * Draws a toggle and, once it is open, the figures and the provenance of a saved solution. Whether
 * it is open belongs to the parent, which hears of a press through `onToggle`. `Figures` and
 * `Provenance` each derive the corrections from the current document and the saved solution, so
 * what is known since the calculation can show here too. Angles are counted from clicks through
 * the click size saved in the solution's inputs, not through the rifle as it is now.
 */
import { Text, View } from 'react-native';
import { clickRadians, RADIANS_PER_MIL, RADIANS_PER_MOA } from '../../ballistics/angles';
import { hourSaid } from '../../ballistics/condition-fields';
import type { BallisticSolution, SolutionContribution } from '../../ballistics/firing-solution-types';
import { zeroedInAir } from '../../ballistics/zero-air';
import { useDocument } from '../../core/core-context';
import type { DocumentSettings } from '../../document/local-data';
import { dayText, localTimeText } from '../../shared/times';
import {
  angleBeside,
  distanceFirst,
  inScopeUnit,
  pressureText,
  storedText,
  temperatureText,
  unitName,
  velocityText,
  windFirst,
} from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { spaced } from '../../shared/words';
import { Pressable } from '../../ui/Pressable';
import { Stat, Stats } from '../../ui/Stat';
import { textStyles } from '../../ui/styles/text';
import {
  type Correction,
  correctionsOf,
  holdsOf,
  isIncluded,
  largeClicks,
  unrounded,
} from '../beside-clicks';
import { CalibrationCautions } from './CalibrationCautions';
import { solutionCardStyles as styles } from './card-styles';

interface SolutionProps {
  solution: BallisticSolution;
  settings: DocumentSettings;
}

/**
 * `isOfActivePair` lets the cautions about the calibration in. For a solution of another rifle or
 * load they are left out, though its figures are still drawn.
 */
interface SolutionDetailsProps extends SolutionProps {
  isOfActivePair: boolean;
  isOpen: boolean;
  onToggle: () => void;
}

/** How the solution came about, for whoever wants to check it. */
export function SolutionDetails({ isOfActivePair, isOpen, onToggle, ...solution }: SolutionDetailsProps) {
  // The rest parameter named `solution` is an object that holds both the solution and the
  // settings. It is spread into the two parts below and is not the BallisticSolution itself.
  return (
    <>
      <Pressable
        accessibilityLabel={`${isOpen ? 'Hide' : 'Show'} saved solution inputs, solver and provenance`}
        accessibilityRole="button"
        aria-expanded={isOpen}
        onPress={onToggle}
        style={({ pressed }) => [
          styles.solutionDetailsToggle,
          pressed && styles.solutionDetailsTogglePressed,
        ]}
      >
        <View style={styles.solutionDetailsCopy}>
          <Text style={styles.solutionDetailsTitle}>SOLUTION DETAILS</Text>
          <Text style={styles.solutionDetailsSummary}>SAVED INPUTS, SOLVER & PROVENANCE</Text>
        </View>
        <Text style={styles.solutionDetailsAction}>{isOpen ? 'HIDE ▲' : 'OPEN ▼'}</Text>
      </Pressable>
      {isOpen && (
        <View style={styles.solutionDetailsBody}>
          <Figures {...solution} />
          {isOfActivePair && <CalibrationCautions isKept onStrong />}
          <Provenance {...solution} />
        </View>
      )}
    </>
  );
}

function Figures({ solution, settings }: SolutionProps) {
  const { inputs } = solution;
  const { windSpeedKmh, windFromClock } = inputs.environment;
  // Whoever holds with the reticle reads it in the scope's own unit.
  const units = new Set([inScopeUnit(settings, inputs).angularUnit, settings.angularUnit, inputs.clickUnit]);
  // The set drops a unit that is named twice and keeps the order of entry, so the scope's own unit
  // comes first. A scope in mil beside a chosen MOA gives two lines, MIL above MOA, and where all
  // three agree there is one.
  const angle = (moa: number, mil: number) =>
    [...units].map((unit) => `${(unit === 'moa' ? moa : mil).toFixed(2)}\u00a0${unitName(unit)}`).join('\n');
  // Without a saved label, the turret is described from its click, such as "0.25 MOA turret at
  // calculation".
  const turret =
    inputs.scopeAdjustment?.label ??
    `${inputs.clickValue} ${inputs.clickUnit.toUpperCase()} turret at calculation`;
  const corrections = useDocument((document) => correctionsOf(document, solution));
  // Only corrections that are part of the clicks count here, and the one for level wind, which
  // stands as a second hold beside the first. Others that are merely possible stay out of these
  // figures.
  const surely = corrections.filter((each) => isIncluded(each) || each.why === 'level wind');
  const heldAngles = (turret: Correction['turret']) =>
    holdsOf(turret, solution, surely).map(({ clicks, direction }) => {
      // Clicks become radians first, so that both units come from one value: 16 clicks of 0.25 MOA
      // are 4.00 MOA or 1.16 MIL.
      const rad = clicks * clickRadians(inputs);
      return { text: angle(rad / RADIANS_PER_MOA, rad / RADIANS_PER_MIL), direction };
    });
  // The order matters: the first hold is the one for this shot, the second, if there is one, that
  // in level wind.
  const [elevation, levelWind] = heldAngles('elevation');
  // The cast states that there is a hold for the wind turret. Unlike the elevation below, it is
  // read without a fallback.
  const [wind] = heldAngles('wind') as [ReturnType<typeof heldAngles>[number]];
  const inLevelWind =
    levelWind &&
    `${levelWind.text.replace('\n', ' / ')}${levelWind.direction === 'DOWN' ? ' down' : ''} in level wind`;
  // Nearer than the zero distance, the bullet still flies above the line of sight.
  const isDown = largeClicks('elevation', solution, corrections).direction === 'DOWN';
  // Tells where the path is, while `isDown` tells which way to turn. They come from different
  // sources, as corrections can move the clicks.
  const isHigh = solution.elevationRadSigned < 0;
  // A wind hold without a digit from 1 to 9 in its text, such as 0.00 MOA, is called center:
  // rounded to nothing, it has no side to name.
  return (
    <>
      <Text style={textStyles.smallMutedOnDark}>
        Calculated {localTimeText(solution.calculatedAt)} ·{' '}
        {distanceFirst(`${solution.distanceM} m`, solution.distanceM, settings)} ·{' '}
        {windFirst(storedText(windSpeedKmh, 'km/h'), windSpeedKmh, settings)} wind from{' '}
        {hourSaid(windFromClock)} o'clock
      </Text>
      <Stats>
        <Stat
          label="ELEVATION"
          note={[isDown && 'down', inLevelWind, turret].filter(Boolean).join(' · ')}
          value={elevation?.text ?? ''}
        />
        <Stat
          label="WIND HOLD"
          note={/[1-9]/.test(wind.text) ? wind.direction.toLowerCase() : 'center'}
          value={wind.text}
        />
        <Stat
          label="IMPACT SPEED"
          note={`${solution.speedClass} / Mach ${solution.mach}`}
          value={velocityText(solution.impactVelocityFps, settings)}
        />
        <Stat
          label="FLIGHT TIME"
          note={withChosenUnits(
            `${solution.dropCm} cm ${isHigh ? 'above the line of sight' : 'path drop'}`,
            settings,
          )}
          value={`${solution.flightTimeMs} ms`}
        />
        <Stat
          label="IMPACT ENERGY"
          note={`${solution.impactEnergyFtLb} ft-lb`}
          value={`${solution.impactEnergyJ} J`}
        />
      </Stats>
    </>
  );
}

/** Solutions saved by earlier releases may lack some of it. */
function Provenance({ solution, settings }: SolutionProps) {
  const { inputs, solver, contributions } = solution;
  const corrections = useDocument((document) => correctionsOf(document, solution));
  // Goes by the corrections and not by the contribution's own flag. That flag is used further down
  // only where the drift isn't in the clicks.
  const isDriftIncluded = corrections.some(({ why }) => why === 'spin drift');
  // The line below lists parts of the elevation, so a miss at the zero on the wind turret has no
  // place in it.
  const zeroMiss = corrections.find(
    ({ why, turret }) => why === 'miss at the zero' && turret === 'elevation',
  );
  // A missing contribution and one without an elevation both read "n/a", while a real zero reads
  // 0.000.
  const moa = ({ elevationMoa = null }: Partial<SolutionContribution> = {}) =>
    elevationMoa === null
      ? 'n/a'
      : `${elevationMoa.toFixed(3)}${angleBeside(elevationMoa, inScopeUnit(settings, inputs))}`;
  // The miss is taken before rounding to whole clicks and turned into MOA, so that the parts
  // listed add up to the elevation shown above. Minus four clicks of 0.25 MOA read as -1.000.
  const ofZeroMiss = zeroMiss
    ? ` · miss at the zero ${moa({ elevationMoa: (unrounded(zeroMiss) * clickRadians(inputs)) / RADIANS_PER_MOA })}`
    : '';
  const applied = (part?: SolutionContribution) => (part?.applied ? 'applied' : 'not applied');
  const zeroAir = zeroedInAir(solution);
  const ofZero = zeroAir
    ? ` (${temperatureText(zeroAir.temperatureC, settings)}, ${pressureText(zeroAir.stationPressureHpa, settings)}, ${dayText(zeroAir.capturedAt)})`
    : '';
  // Without a stability of its own, the solution's drift rests on a usual barrel, and the line
  // says what to enter to change that.
  const spun = solution.spinStability
    ? 'by your twist and bullet'
    : 'that of a usual barrel: it follows yours once its twist and the bullet’s length are entered';
  const lines = [
    `Profile version: ${inputs.profile.versionId ?? 'legacy'} · Zero atmosphere: ${spaced(inputs.zeroAtmosphere.source ?? 'legacy')}${ofZero}`,
    `Solver ${solver.semanticVersion ?? 'legacy'} · Input ${solver.canonicalInputFingerprint ?? 'unavailable'} · Rounding ${solver.roundingMode ?? 'unavailable'}`,
    `Contributions (elevation MOA): baseline ${moa(contributions.gravity)} · wind ${moa(contributions.wind)} · Coriolis ${moa(contributions.coriolis)}${ofZeroMiss}`,
    `Spin drift: ${isDriftIncluded ? `included in the clicks and the wind hold, ${spun}` : applied(contributions.spinDrift)} · Aerodynamic jump: ${applied(contributions.aerodynamicJump)}`,
  ];
  // Each line begins with a label of its own, which makes its text fit to be the key.
  return lines.map((line) => (
    <Text key={line} selectable style={textStyles.smallMutedOnDark}>
      {line}
    </Text>
  ));
}
