import { displayDistance, displayTemperature, displayWind } from '../../shared/units';
import { DisclosureSection } from '../../ui/DisclosureSection';
import { Section } from '../../ui/Section';
import { ToggleLine } from '../../ui/ToggleLine';
import {
  ConditionFields,
  type ConditionsProps,
  RANGE_CONDITIONS,
  TRAJECTORY_REFINEMENTS,
} from './ConditionFields';

interface RangeConditionsProps extends ConditionsProps {
  expanded: boolean;
  onToggle: () => void;
}

/** What changes from shot to shot, in one line until it is opened. */
export function RangeConditions({ expanded, onToggle, ...conditions }: RangeConditionsProps) {
  return (
    <DisclosureSection
      expanded={expanded}
      eyebrow="LIVE INPUTS"
      onToggle={onToggle}
      summary={summaryOf(conditions)}
      title="Range conditions"
    >
      <ConditionFields conditions={RANGE_CONDITIONS} {...conditions} />
    </DisclosureSection>
  );
}

function summaryOf({ environment, settings }: ConditionsProps): string {
  const { distanceUnit, temperatureUnit, windUnit } = settings;
  const distance = displayDistance(environment.targetDistanceM, distanceUnit);
  const temperature = displayTemperature(environment.temperatureC, temperatureUnit);
  const wind = displayWind(environment.windSpeedKmh, windUnit);
  return [
    `${distance} ${distanceUnit}`,
    `${temperature} °${temperatureUnit.toUpperCase()}`,
    `${wind} ${windUnit} from ${environment.windFromClock} o'clock`,
  ].join(' · ');
}

/** What matters at long range. */
export function TrajectoryRefinements(conditions: ConditionsProps) {
  return (
    <Section accent="blue" eyebrow="ADVANCED EFFECTS" title="Trajectory refinements">
      <ConditionFields conditions={TRAJECTORY_REFINEMENTS} {...conditions} />
      <ToggleLine
        label="Coriolis"
        note="Uses latitude, azimuth and time of flight."
        onChange={(coriolisEnabled) => conditions.onEdit({ coriolisEnabled })}
        value={conditions.environment.coriolisEnabled}
      />
    </Section>
  );
}
