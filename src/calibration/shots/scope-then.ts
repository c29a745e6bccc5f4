import { clickRadians } from '../../ballistics/angles';
import { calculateBallistics } from '../../ballistics/firing-solution';
import type { BallisticSolution } from '../../ballistics/firing-solution-types';
import { isNearlyAt } from '../../ballistics/missing-at-zero';
import { fieldTimeOf } from '../../document/items/fields';
import { itemsById } from '../../document/items/items';
import type { LocalData } from '../../document/local-data';
import { asFired } from '../../records/barrel-since';
import { hasSameScope, isSameMounted, mountedOn, scopePartOf } from '../../records/mounted';
import type { RifleProfile } from '../../records/record-types';
import { isOnlyDayKnown } from '../../records/shot-time';
import { isSameClick, isSameHeight, type Sight, wrongSightsOf } from '../../records/sight';
import { preferStored } from '../../shared/prefer-stored';
import { remembered } from '../../shared/remembered';
import type {
  CalibrationLedger,
  DopeObservation,
  InitialDial,
  UsedSolutionShotEvent,
} from '../ledger/ledger-types';
import { axisCorrection } from './observed-evidence';
import type { Zeroing } from './zeroing';

type Scopes = Pick<LocalData, 'rifles' | 'zeroings'>;

/**
 * The shots with what is known by now of the scope that each was fired with. With so many clicks on its scales, the group went
 * there: that is a fact. The zero distance and the size of a click are only what a record said of it then: another phone may not have
 * heard of a new zero yet, and a click may have been measured since.
 */
export const withScopesAsKnown = (
  { rifles, zeroings }: Scopes,
  ledger: CalibrationLedger,
): CalibrationLedger => knownBy(rifles)(zeroings)(ledger);

const knownBy = remembered((rifles: Scopes['rifles']) =>
  remembered((zeroings: Scopes['zeroings']) => {
    const words = zeroings.flatMap(({ replaced = [], ...word }) => [...replaced, word]);
    const distancesOf = remembered((now: RifleProfile): SaidDistance[] => [
      { at: fieldTimeOf(now, 'zero'), zeroDistanceM: now.zeroDistanceM },
      // A word without a load says nothing of a distance.
      ...words.filter(({ rifleId, loadId }) => rifleId === now.id && loadId !== ''),
    ]);
    const known = remembered((shot: UsedSolutionShotEvent) => {
      const now = itemsById(rifles).get(shot.snapshot.rifle.id) as RifleProfile | undefined;
      return now ? withSight(withZero(asFired(shot, now), distancesOf(now)), now) : shot;
    });
    return remembered((ledger: CalibrationLedger): CalibrationLedger => {
      const shotEvents = ledger.shotEvents.map(known);
      const turned = new Map(
        shotEvents.flatMap(({ id, actualInitialDial: now }, index) => {
          const then = ledger.shotEvents[index]!.actualInitialDial;
          return now === then ? [] : [[id, { then, now }] as const];
        }),
      );
      const dopeObservations = ledger.dopeObservations.map((result) => {
        const dials = turned.get(result.shotEventId);
        return dials ? withDial(result, dials.then, dials.now) : result;
      });
      return preferStored(ledger, {
        ...ledger,
        shotEvents: preferStored(ledger.shotEvents, shotEvents),
        dopeObservations: preferStored(ledger.dopeObservations, dopeObservations),
      });
    });
  }),
);

type SaidDistance = Pick<Zeroing, 'at' | 'zeroDistanceM'>;

/** From the distance that was last said before the shot, on whichever phone. */
function withZero(shot: UsedSolutionShotEvent, distances: readonly SaidDistance[]): UsedSolutionShotEvent {
  const { rifle, calculation } = shot.snapshot;
  const isSameAsThen = ({ zeroDistanceM }: SaidDistance) =>
    zeroDistanceM <= 0 || isNearlyAt(zeroDistanceM, calculation.inputs.zeroDistanceM);
  if (distances.every(isSameAsThen)) return shot;
  const entered = { at: fieldTimeOf(rifle, 'zero'), zeroDistanceM: calculation.inputs.zeroDistanceM };
  const last = distances.reduce<SaidDistance>(
    (latest, each) => (each.at > latest.at && each.at < shot.usedAt ? each : latest),
    entered,
  );
  // Of an earlier day, nobody knows how much had been written down by then.
  return isSameAsThen(last) || isOnlyDayKnown(shot) ? shot : countedFrom(shot)(last.zeroDistanceM);
}

/** Each has to be solved anew, and rifles are edited all the time. */
const countedFrom = remembered((shot: UsedSolutionShotEvent) => {
  const known = new Map<number, UsedSolutionShotEvent>();
  return (zeroDistanceM: number): UsedSolutionShotEvent => {
    const counted = known.get(zeroDistanceM) ?? { ...shot, snapshot: solvedFrom(shot, zeroDistanceM) };
    known.set(zeroDistanceM, counted);
    return counted;
  };
});

function solvedFrom({ snapshot }: UsedSolutionShotEvent, zeroDistanceM: number) {
  const rifle = { ...snapshot.rifle, zeroDistanceM };
  let { calculation }: { calculation: BallisticSolution } = snapshot;
  try {
    const { calculatedAt } = calculation;
    calculation = { ...calculateBallistics(rifle, snapshot.load, snapshot.environment), calculatedAt };
  } catch {
    return snapshot;
  }
  return { ...snapshot, rifle, calculation };
}

/** Whoever corrects the height or click of a scope tells of all that was shot with it. */
function withSight(shot: UsedSolutionShotEvent, now: RifleProfile): UsedSolutionShotEvent {
  const { snapshot, actualInitialDial: dial } = shot;
  const { rifle } = snapshot;
  const isAsNow = now.clickValue === dial.clickValue && now.clickUnit === dial.clickUnit;
  if (isAsNow && now.sightHeightMm === rifle.sightHeightMm && !now.formerScopes) return shot;
  const { sightHeightMm, clickUnit, clickValue } = sightKnownBy(now)(shot);
  const isOtherClick = clickValue !== dial.clickValue || clickUnit !== dial.clickUnit;
  if (!isOtherClick && sightHeightMm === rifle.sightHeightMm) return shot;
  return {
    ...shot,
    snapshot: { ...snapshot, rifle: { ...rifle, sightHeightMm } },
    ...(isOtherClick && { actualInitialDial: { ...dial, clickUnit, clickValue } }),
  };
}

/** All that a shot's sight is known again by. */
const MOUNTED = [
  'scope',
  'remountedAt',
  'barrelLengthMm',
  'sightHeightMm',
  'componentAttachments',
  'partNames',
  'ownScope',
  'unnamedBarrel',
  'correctedLength',
] as const satisfies readonly (keyof RifleProfile)[];

/** A record of years has many shots, and few sights. */
const sightKnownBy = remembered((now: RifleProfile) => {
  const known = new Map<string, Sight>();
  return (shot: UsedSolutionShotEvent): Sight => {
    const { snapshot, actualInitialDial: dial } = shot;
    const key = JSON.stringify([
      dial.clickUnit,
      dial.clickValue,
      ...MOUNTED.map((member) => snapshot.rifle[member]),
    ]);
    const sight = known.get(key) ?? { ...clickOf(shot, now), sightHeightMm: heightOf(shot, now) };
    known.set(key, sight);
    return sight;
  };
});

function heightOf({ snapshot: { rifle } }: UsedSolutionShotEvent, now: RifleProfile): number {
  const isOfNow =
    now.sightHeightMm > 0 &&
    isSameMounted(mountedOn(rifle), mountedOn(now)) &&
    [now, ...wrongSightsOf(now)].some((sight) => isSameHeight(sight, rifle));
  return isOfNow ? now.sightHeightMm : rifle.sightHeightMm;
}

/** A scope keeps its click on other rings, and once it is off. */
function clickOf({ snapshot: { rifle }, actualInitialDial: dial }: UsedSolutionShotEvent, now: RifleProfile) {
  const [before, mounted] = [mountedOn(rifle), mountedOn(now)];
  const isNamed = before.scope.trim() !== '' && mounted.scope.trim() !== '';
  const isOn = isSameMounted(before, mounted) || (isNamed && hasSameScope(before, mounted));
  const isThis = (sight: Partial<Sight>) => isSameClick(sight, dial);
  const former = now.formerScopes?.find(({ componentId }) => componentId === scopePartOf(rifle))?.click;
  const isKnown = isOn ? [now, ...wrongSightsOf(now)].some(isThis) : !!former && isThis(former);
  const click = (isKnown && (isOn ? now : former)) || dial;
  const { clickUnit, clickValue } = click.clickValue > 0 ? click : dial;
  return { clickUnit, clickValue };
}

/** What would have centred the shot: the clicks on its scales, and beside them what was measured on the target. */
function withDial(result: DopeObservation, then: InitialDial, dial: InitialDial): DopeObservation {
  const { observedCorrection: centred, rawEvidence } = result;
  if (!centred || rawEvidence.method === 'not_inspected') return result;
  const { scale } = rawEvidence.scopeTracking;
  const [before, now] = [then, dial].map((click) => clickRadians(click) * scale) as [number, number];
  const turned =
    rawEvidence.method === 'dialled_to_centre'
      ? { elevation: rawEvidence.elevation.finalClicks, wind: rawEvidence.wind.finalClicks }
      : { elevation: dial.elevationClicks, wind: dial.windClicks };
  const known = (turret: 'elevation' | 'wind') =>
    axisCorrection(centred[turret].radians + turned[turret] * (now - before), now);
  return { ...result, observedCorrection: { elevation: known('elevation'), wind: known('wind') } };
}
