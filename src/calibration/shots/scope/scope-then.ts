import { calculateBallistics } from '../../../ballistics/firing-solution';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { fieldTimeOf } from '../../../document/items/fields';
import { itemsById } from '../../../document/items/items';
import type { LocalData } from '../../../document/local-data';
import type { RifleProfile } from '../../../records/record-types';
import { zeroByNow } from '../../../records/rifle/corrected-zero';
import { firedAt, isOnlyDayKnown, recordedAt } from '../../../records/shot-time';
import { isNearlyAt } from '../../../shared/near';
import { preferStored } from '../../../shared/prefer-stored';
import { remembered } from '../../../shared/remembered';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { withDial, withSight } from '../../ledger/sight-then';
import { asZeroedByNow, trueSince, type Zeroing } from '../zero/zeroing';
import { distancesShown, type ZeroedAt } from './zero-shown';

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
    const distancesOf = remembered((now: RifleProfile) => distancesSaid(now, zeroings));
    return withShots(
      rifles,
      (shot, now, shown) => withSight(withZero(shot, now, [...distancesOf(now), ...shown]), now),
      distancesShown,
    );
  }),
);

/** The same of their clicks alone: a calibration is fitted with all else as its plan was frozen. */
export const withClicksAsKnown = ({ rifles }: Pick<Scopes, 'rifles'>, ledger: CalibrationLedger) =>
  clicksKnownBy(rifles)(ledger);

const clicksKnownBy = remembered((rifles: Scopes['rifles']) =>
  withShots(rifles, (shot, now) => {
    const { actualInitialDial } = withSight(shot, now);
    return preferStored(shot, { ...shot, actualInitialDial });
  }),
);

const NOTHING_SHOWN: readonly ZeroedAt[] = [];

/** The ledger with each shot as it is known by now, and with what its result says then; `shownBy`: what its groups show of a rifle’s zeros. */
function withShots(
  rifles: Scopes['rifles'],
  asKnown: (
    shot: UsedSolutionShotEvent,
    now: RifleProfile,
    shown: readonly ZeroedAt[],
  ) => UsedSolutionShotEvent,
  shownBy?: typeof distancesShown,
): (ledger: CalibrationLedger) => CalibrationLedger {
  const knownBeside = remembered((shown: readonly ZeroedAt[]) =>
    remembered((shot: UsedSolutionShotEvent) => {
      const now = itemsById(rifles).get(shot.snapshot.rifle.id) as RifleProfile | undefined;
      return now ? asKnown(shot, now, shown) : shot;
    }),
  );
  return remembered((ledger) => {
    const shown = new Map(rifles.map((rifle) => [rifle.id, shownBy?.(ledger, rifle) ?? NOTHING_SHOWN]));
    const shotEvents = ledger.shotEvents.map((shot) =>
      knownBeside(shown.get(shot.snapshot.rifle.id) ?? NOTHING_SHOWN)(shot),
    );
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
}

/** For which distances the owner has said that the rifle is zeroed, in its record or of a load that hits there. */
export const distancesSaid = (rifle: RifleProfile, zeroings: readonly Zeroing[]): ZeroedAt[] => [
  { at: fieldTimeOf(rifle, 'zero'), zeroDistanceM: rifle.zeroDistanceM },
  // A word without a load says nothing of a distance.
  ...zeroings
    .flatMap(({ replaced = [], ...word }) => [...replaced, word])
    .filter(({ rifleId, loadId }) => rifleId === rifle.id && loadId !== '')
    .map((word) => ({ at: trueSince(word), zeroDistanceM: asZeroedByNow(word, rifle).zeroDistanceM })),
];

/** At which distance its rifle was zeroed by the record of then, as that is known by now. */
export const zeroOfShotByNow = (now: RifleProfile, shot: UsedSolutionShotEvent): number =>
  zeroByNow(now, {
    at: recordedAt(shot),
    zeroDistanceM: shot.snapshot.calculation.inputs.zeroDistanceM,
  });

/** From the distance that was last said before the shot, on whichever phone. */
function withZero(
  kept: UsedSolutionShotEvent,
  now: RifleProfile,
  distances: readonly ZeroedAt[],
): UsedSolutionShotEvent {
  const zeroDistanceM = zeroOfShotByNow(now, kept);
  const isCorrected = zeroDistanceM !== kept.snapshot.calculation.inputs.zeroDistanceM;
  const shot = isCorrected ? countedFrom(kept)(zeroDistanceM) : kept;
  const { rifle, calculation } = shot.snapshot;
  const isSameAsThen = ({ zeroDistanceM }: ZeroedAt) =>
    zeroDistanceM <= 0 || isNearlyAt(zeroDistanceM, calculation.inputs.zeroDistanceM);
  if (distances.every(isSameAsThen)) return shot;
  const entered = { at: fieldTimeOf(rifle, 'zero'), zeroDistanceM: calculation.inputs.zeroDistanceM };
  const at = firedAt(shot);
  const last = distances.reduce<ZeroedAt>(
    (latest, each) => (each.at > latest.at && each.at < at ? each : latest),
    entered,
  );
  // Of an earlier day, nobody knows how much had been written down by then.
  return isSameAsThen(last) || isOnlyDayKnown(shot) ? shot : countedFrom(shot)(last.zeroDistanceM);
}

/** A shot as if it had been solved from that zero. Each has to be solved anew, and rifles are edited all the time. */
export const countedFrom = remembered((shot: UsedSolutionShotEvent) => {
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
