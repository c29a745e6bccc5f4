import type { Environment } from '../ballistics/environment/environment';
import { isSameWeather } from '../ballistics/environment/provenance';
import { lastInMeasuredAir } from '../calibration/shots/measured-air';
import type { LocalData } from '../document/local-data';
import { firedAt } from '../records/shot-time';
import { numberOrNull, type Stored } from '../shared/stored-values';
import { datesMeant } from '../ui/form/typed-date';
import type { LabradarShot } from './labradar/labradar-types';

// Whoever wonders what a cold morning would do types that on the SOLUTION tab, too. So what stands there is the air of no rounds by itself: a
// weather station has observed it while they were fired, or somebody has recorded a shot in it.

/** Where the air of a fit came from: a coefficient that was fitted in other air is none. */
export interface AirOrigin {
  /** The rounds flew in it: it was found while they were fired, or the owner says so. */
  isOfRounds: boolean;
  /** Null for the example of a new phone. */
  foundAt: string | null;
}

type FiredRounds = readonly Pick<LabradarShot, 'date' | 'time'>[];

/** Whether the air that was found then is that of all rounds. A file that names no hour can't say so. */
export const isAirOf = (rounds: FiredRounds, foundAt: string): boolean =>
  rounds.length > 0 &&
  rounds.every(({ date, time }) =>
    // "01-05-2026" may be the first of May.
    datesMeant(`${date} ${time}`).some(
      (moment) => moment.length > 10 && isSameWeather(foundAt, moment.replace(' ', 'T')),
    ),
  );

const AIR = ['temperatureC', 'pressureHpa', 'humidityPct'] as const;

interface FoundAir extends Pick<Environment, (typeof AIR)[number]> {
  foundAt: string;
}

/** Undefined where a part of it is missing. */
function airIn(conditions: Stored, foundAt: string): FoundAir | undefined {
  const [temperatureC = null, pressureHpa = null, humidityPct = null] = AIR.map((name) =>
    numberOrNull(conditions[name]),
  );
  if (temperatureC === null || pressureHpa === null || humidityPct === null) return undefined;
  return { temperatureC, pressureHpa, humidityPct, foundAt };
}

/** The air in which these rounds were fired, as far as anything tells it. */
export function airWhileFired(
  rounds: FiredRounds,
  { environmentProvenance, calibration }: Pick<LocalData, 'environmentProvenance' | 'calibration'>,
): FoundAir | undefined {
  const shot = lastInMeasuredAir(calibration, (at) => isAirOf(rounds, at));
  if (shot) return airIn({ ...shot.snapshot.environment }, firedAt(shot));
  const { lastSuggestion: observed } = environmentProvenance;
  return observed && isAirOf(rounds, observed.observationAt)
    ? airIn(observed.values, observed.observationAt)
    : undefined;
}

/** Of the air that stands on the SOLUTION tab, where nothing tells that it is that of the rounds. */
export function airOfSolutionTab({
  environmentProvenance: { fields },
}: Pick<LocalData, 'environmentProvenance'>): AirOrigin {
  const found = [fields.temperatureC, fields.pressureHpa];
  const isExample = found.some(({ source }) => source === 'default');
  return { isOfRounds: false, foundAt: isExample ? null : fields.temperatureC.updatedAt };
}
