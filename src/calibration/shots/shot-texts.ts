import { centringClicks, clickRadians, wholeClicks } from '../../ballistics/angles';
import { hourSaid } from '../../ballistics/condition-fields';
import { dialText, TURRET_SIDES, turretText } from '../../ballistics/dial-text';
import type { Environment } from '../../ballistics/environment/environment';
import type { DocumentSettings } from '../../document/local-data';
import type { RifleProfile } from '../../records/record-types';
import { isSameClick } from '../../records/rifle/sight';
import { firedAtText, isOnlyDayKnown } from '../../records/shot-time';
import { roundCalculated, roundTo } from '../../shared/numbers';
import { numberOr, numberOrNull, type Stored } from '../../shared/stored-values';
import { distanceFirst, storedText } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { inWords } from '../../shared/words';
import type { UsedSolutionShotEvent, UsedSolutionSnapshot } from '../ledger/ledger-types';
import { withSight } from '../ledger/sight-then';
import { formerClick, formerSetupText, type SetupNow } from './scope/former-setup';

/** A card of a list, as it is read. */
export interface ListCard {
  id: string;
  title: string;
  lines: readonly string[];
  /** What somebody should do something about. */
  warning?: string;
  /** Where it comes from, which is rarely read. */
  quiet?: readonly string[];
}

/** "600 m 25° up": what was dialled or hit there goes for no level shot. */
export const whereShot = (
  { target: { distanceM }, snapshot }: UsedSolutionShotEvent,
  distance = `${distanceM} m`,
): string => [distance, slopeText(snapshot.environment)].filter(Boolean).join(' ');

export const distanceOf = (shot: UsedSolutionShotEvent, settings: DocumentSettings): string =>
  whereShot(shot, distanceFirst(`${shot.target.distanceM} m`, shot.target.distanceM, settings));

export const pairName = ({ snapshot }: Pick<UsedSolutionShotEvent, 'snapshot'>) =>
  `${snapshot.rifle.name} / ${snapshot.load.name}`;

/** Shots among others that wait for their results. Those of one minute are told apart by their dials and wind. */
export function shotLabels(shots: readonly UsedSolutionShotEvent[], settings: DocumentSettings): string[] {
  const labels = shots.map((shot) =>
    [distanceOf(shot, settings), pairName(shot), firedAtText(shot), inWords(shot.evidenceRole)].join(' · '),
  );
  return labels.map((label, index) => {
    if (labels.indexOf(label) === labels.lastIndexOf(label)) return label;
    const { actualInitialDial: dial, snapshot } = shots[index]!;
    const known = measuredThen({ ...snapshot.environment }, snapshot);
    const wind = withChosenUnits(windOfShot(known), settings);
    return [dialText(dial.elevationClicks, dial.windClicks), wind, label].filter(Boolean).join(' · ');
  });
}

/** What a shot was calculated for. */
export const airText = ({ snapshot }: Pick<UsedSolutionShotEvent, 'snapshot'>): string =>
  conditionsText(snapshot.environment);

/** "25° up"; empty for a level shot. */
export const slopeText = ({ shotAngleDeg }: Pick<Environment, 'shotAngleDeg'>): string =>
  shotAngleDeg ? `${Math.abs(shotAngleDeg)}° ${shotAngleDeg > 0 ? 'up' : 'down'}` : '';

/**
 * "wind 15 km/h from 3 o'clock": without it, a hit that the wind has moved looks like bad dope. Empty where there was none from a
 * side; on a slope, a head or tail wind may move it, too.
 */
export function windOfShot({ windSpeedKmh, windFromClock, shotAngleDeg }: Stored): string {
  const [speed, clock] = [roundTo(numberOr(windSpeedKmh, 0), 1), numberOr(windFromClock, 12)];
  return speed > 0 && (clock % 6 !== 0 || shotAngleDeg)
    ? `wind ${speed} km/h from ${hourSaid(clock)} o'clock`
    : '';
}

/** What is no question of its own: it moves clicks by next to nothing, or says nothing alone. */
const FOUND_WITH: Readonly<Record<string, string>> = {
  temperatureC: 'humidityPct',
  windSpeedKmh: 'windFromClock',
};

/** The conditions of a shot, without what nobody had measured: the examples of a new phone, and the weather of the day that it was written down on. */
export const measuredThen = <Conditions extends object>(
  conditions: Conditions,
  { unmeasured }: Partial<Pick<UsedSolutionSnapshot, 'unmeasured'>> = {},
): { [Field in keyof Conditions]: Conditions[Field] | null } => ({
  ...conditions,
  ...Object.fromEntries(
    (unmeasured?.examples ?? [])
      .flatMap((field) => [field, FOUND_WITH[field] ?? []].flat())
      .map((field) => [field, null]),
  ),
});

/** "at 24 °C, 900 hPa": clicks that centred a group are for its air. */
export function airOfShot({ temperatureC, pressureHpa }: Stored): string {
  const told = (value: unknown, unit: '°C' | 'hPa') => {
    const found = numberOrNull(value);
    return found == null ? [] : storedText(found, unit);
  };
  const air = [told(temperatureC, '°C'), told(pressureHpa, 'hPa')].flat();
  return air.length > 0 ? `at ${air.join(', ')}` : '';
}

/** "24 °C · 900 hPa": a level shot has no angle. */
export function conditionsText({ temperatureC, pressureHpa, shotAngleDeg }: Environment): string {
  const air = `${storedText(temperatureC, '°C')} · ${storedText(pressureHpa, 'hPa')}`;
  return [air, slopeText({ shotAngleDeg })].filter(Boolean).join(' · ');
}

/** Where a group was, in words that no sign can turn round: "6 cm LOW / 2 cm RIGHT". */
export function impactText(verticalCm: number, horizontalCm: number): string {
  const told = (cm: number, positive: string, negative: string) => {
    const size = roundCalculated(Math.abs(cm), 2);
    return size < 0.05 ? [] : `${size} cm ${cm > 0 ? positive : negative}`;
  };
  const sides = [told(verticalCm, 'HIGH', 'LOW'), told(horizontalCm, 'RIGHT', 'LEFT')].flat();
  return sides.join(' / ') || 'dead centre';
}

export type Turret = Pick<RifleProfile, 'clickUnit' | 'clickValue'> & Partial<RifleProfile>;

/** What to dial on the turret that is mounted now, which the shot may not have known. Empty where an angle is missing. */
export function clicksFirst(...told: Parameters<typeof dialOnTurret>): string {
  const dial = dialOnTurret(...told);
  return dial && `${dial} clicks · `;
}

/** On both turrets, or on the one for the height where nothing is to be told of the other. `fired`: what was dialled for that shot. */
export function dialOnTurret(
  turret: Turret,
  elevationRad: number,
  windRad: number | null,
  fired?: UsedSolutionShotEvent['actualInitialDial'],
): string {
  const dialled = fired && isSameClick(fired, turret) ? fired : undefined;
  const clicks = (rad: number, firedClicks?: number) =>
    firedClicks === undefined
      ? wholeClicks(rad, turret)
      : centringClicks(firedClicks, rad / clickRadians(turret));
  const up = clicks(elevationRad, dialled?.elevationClicks);
  const right = windRad === null ? 0 : clicks(windRad, dialled?.windClicks);
  if (![up, right].every(Number.isFinite)) return '';
  return windRad === null ? turretText(up, ...TURRET_SIDES.elevationClicks) : dialText(up, right);
}

export const WEATHER_UNKNOWN = 'The weather of that day is not known.';

/** What was fired, before its result is entered. */
export function shotCard(
  fired: UsedSolutionShotEvent,
  settings: DocumentSettings,
  { rifle = fired.snapshot.rifle, ...now }: Partial<SetupNow> = {},
): ListCard {
  const shot = withSight(fired, rifle);
  const former = formerSetupText(shot, { rifle, ...now }, settings);
  const click = formerClick(shot, rifle);
  const { id, snapshot, actualInitialDial: dial } = shot;
  const isWeatherKnown = !(isOnlyDayKnown(shot) && snapshot.unmeasured?.examples.length);
  const weather = [airText(shot), windOfShot({ ...snapshot.environment })].filter(Boolean).join(' · ');
  return {
    id,
    title: `${distanceOf(shot, settings)} · ${pairName(shot)}`,
    lines: [
      `Fired ${firedAtText(shot)} with ${dialText(dial.elevationClicks, dial.windClicks)} clicks${click && ` of ${click}`} · ${inWords(shot.evidenceRole)}`,
      ...(former ? [`Shot${former}`] : []),
      isWeatherKnown ? withChosenUnits(weather, settings) : WEATHER_UNKNOWN,
    ],
    quiet: [
      `Initial dial: elevation ${dial.elevationClicks} clicks · wind ${dial.windClicks} clicks. Later profile or weather edits cannot change this record.`,
      `Calculation ${snapshot.calculationId} · profile ${snapshot.ballisticProfileVersionId}`,
    ],
  };
}

/** Why what was typed for a shot can't be saved as its result any more, and where it can go. */
export function orphanText(
  shot: UsedSolutionShotEvent | undefined,
  choices: readonly UsedSolutionShotEvent[],
  settings: DocumentSettings,
  wasMistake = false,
): string {
  const name = shot ? `The shot at ${distanceOf(shot, settings)}` : 'The shot that you typed this for';
  const isItself = choices.some(({ id }) => id === shot?.id);
  const ways = [
    wasMistake && 'record the shot again on the Solution tab and enter this for it',
    isItself && 'choose that shot to correct its result',
    choices.length > (isItself ? 1 : 0) && 'choose another one that it belongs to',
  ].filter(Boolean);
  const way = ways.length > 0 ? `${ways.join(', ')}, or discard it` : 'discard it once you have read it';
  return `${name} no longer waits for a result. What you typed is still here: ${way}.`;
}

/** Asked while another shot is chosen that has no result yet. */
export const waitingText = (shot: UsedSolutionShotEvent | undefined, settings: DocumentSettings): string =>
  `What you entered for ${shot ? `the shot at ${distanceOf(shot, settings)}, ${firedAtText(shot)},` : 'another shot'} is still here. Does it belong to this one?`;
