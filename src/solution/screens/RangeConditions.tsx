import { useEffect, useRef } from 'react';
import { hourSaid, shotAngleText } from '../../ballistics/condition-fields';
import type { Condition } from '../../ballistics/firing-solution-inputs';
import { numberOr } from '../../shared/stored-values';
import { distanceText, temperatureText, windText } from '../../shared/units';
import { Button } from '../../ui/Button';
import { DisclosureSection } from '../../ui/DisclosureSection';
import type { Focusable } from '../../ui/Field';
import { Section } from '../../ui/Section';
import { ToggleLine } from '../../ui/ToggleLine';
import { coriolisNotices } from '../condition-notices';
import {
  ConditionFields,
  type ConditionsProps,
  RANGE_CONDITIONS,
  TRAJECTORY_REFINEMENTS,
} from './ConditionFields';
import { MixedConditions } from './MixedConditions';
import { type ShotAnglePlace, useWayToShotAngle } from './shot-angle-way';
import { solutionTabStyles as styles } from './styles';

interface RangeConditionsProps extends ConditionsProps {
  expanded: boolean;
  onToggle: () => void;
  /** Each new one was made to type there. */
  visits: number;
  /** What it was made for. */
  wanted: Condition;
}

/** What changes from shot to shot, in one line until it is opened. Then the next distance can be typed at once. */
export function RangeConditions({ expanded, onToggle, visits, wanted, ...conditions }: RangeConditionsProps) {
  const field = useRef<Focusable>(null);
  const lastVisit = useRef(visits);
  const toShotAngle = useWayToShotAngle();
  useEffect(() => {
    const isNew = visits !== lastVisit.current;
    lastVisit.current = visits;
    if (!isNew) return;
    if (RANGE_CONDITIONS.includes(wanted)) field.current?.focus();
    else toShotAngle?.();
  }, [visits, wanted, toShotAngle]);
  return (
    <DisclosureSection
      expanded={expanded}
      eyebrow="LIVE INPUTS"
      notice={<MixedConditions style={styles.cardNotice} />}
      onToggle={onToggle}
      summary={summaryOf(conditions)}
      title="Range conditions"
    >
      <ConditionFields conditions={RANGE_CONDITIONS} field={field} wanted={wanted} {...conditions} />
      {toShotAngle && (
        <Button
          label={`SHOT ANGLE: ${shotAngleEntry(conditions)}\u00a0›`}
          onPress={toShotAngle}
          variant="ghost"
        />
      )}
    </DisclosureSection>
  );
}

/** What was typed but is no angle must not look like its readable beginning. */
function shotAngleEntry({ environment, unreadable }: ConditionsProps): string {
  const typed = unreadable.textIn('shotAngleDeg');
  return typed === null ? shotAngleText(environment.shotAngleDeg).toUpperCase() : `“${typed}”`;
}

function summaryOf({ environment, settings, unreadable }: ConditionsProps): string {
  const [fault] = unreadable.faults();
  if (fault) return fault;
  return [
    distanceText(environment.targetDistanceM, settings),
    temperatureText(environment.temperatureC, settings),
    `${windText(environment.windSpeedKmh, settings)} from ${hourSaid(environment.windFromClock)} o'clock`,
    environment.shotAngleDeg ? shotAngleText(environment.shotAngleDeg) : [],
  ]
    .flat()
    .join(' · ');
}

/** What matters at long range. */
export function TrajectoryRefinements({ place, ...conditions }: ConditionsProps & { place: ShotAnglePlace }) {
  const [example] = coriolisNotices(conditions);
  const { environment, lastSolution, unreadable, onEdit, onCalculate } = conditions;
  // Whoever comes here by themselves is as far from the other button.
  const isOther =
    !!lastSolution && numberOr(lastSolution.inputs?.environment.shotAngleDeg, 0) !== environment.shotAngleDeg;
  const calculateSo = () => {
    // Whoever came here for the angle and leaves it so has said that it is this target's.
    if (unreadable.textIn('shotAngleDeg') === null) onEdit({ shotAngleDeg: environment.shotAngleDeg });
    onCalculate();
  };
  return (
    <Section
      accent="blue"
      anchorRef={place.section}
      eyebrow="ADVANCED EFFECTS"
      title="Trajectory refinements"
    >
      <ConditionFields
        conditions={TRAJECTORY_REFINEMENTS}
        field={place.field}
        wanted="shotAngleDeg"
        {...conditions}
        onCalculate={place.isVisited ? calculateSo : onCalculate}
      />
      {(place.isVisited || isOther) && <Button label="CALCULATE WITH THIS ANGLE" onPress={calculateSo} />}
      <ToggleLine
        label="Coriolis"
        note={example ? `${example.text} ${example.advice}` : 'Uses latitude, azimuth and time of flight.'}
        onChange={(coriolisEnabled) => conditions.onEdit({ coriolisEnabled })}
        value={conditions.environment.coriolisEnabled}
      />
    </Section>
  );
}
