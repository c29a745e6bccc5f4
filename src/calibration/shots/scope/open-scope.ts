import { clickRadians } from '../../../ballistics/angles';
import type { LocalData } from '../../../document/local-data';
import type { FormerMounted, RifleProfile } from '../../../records/record-types';
import { isSameClick, type Sight } from '../../../records/rifle/sight';
import { remembered } from '../../../shared/remembered';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { shotsByRifle, withShownScope } from './shown-scope';

// Whoever enters a new scope late has shot with it by then. Until they say since when it is on, what looks like that speaks for nothing.

/** The ledger without the shots that were fired with the former scope by its record, and with the next one by where they went. */
export const withoutOpenScopes = remembered((rifles: LocalData['rifles']) =>
  remembered((ledger: CalibrationLedger): CalibrationLedger => {
    const open = shotsOfOpenScope(rifles)(ledger);
    if (open.size === 0) return ledger;
    return { ...ledger, shotEvents: ledger.shotEvents.filter((shot) => !open.has(shot)) };
  }),
);

export const shotsOfOpenScope = remembered((rifles: LocalData['rifles']) =>
  remembered((ledger: CalibrationLedger) => openShots(rifles, ledger)),
);

function openShots(
  rifles: LocalData['rifles'],
  ledger: CalibrationLedger,
): ReadonlySet<UsedSolutionShotEvent> {
  const byRifle = shotsByRifle(ledger.shotEvents);
  return new Set(
    rifles.flatMap((rifle) => {
      const ofRifle = byRifle.get(rifle.id) ?? [];
      return unsaidChanges(withShownScope(rifle, ofRifle)).flatMap(({ former, next }) => {
        const { remountedAt: since = '', until } = former;
        const shots = ofRifle.filter(({ usedAt }) => since <= usedAt && usedAt < until);
        return lastWithNext(ledger, shots, next);
      });
    }),
  );
}

/** The scopes with other clicks of which nobody has said since when they are on. */
const unsaidChanges = ({ formerMounted = [], ...rifle }: RifleProfile) =>
  formerMounted.flatMap((former, i): { former: FormerMounted; next: Sight }[] => {
    const next = formerMounted[i + 1] ?? rifle;
    return former.isSaid || isSameClick(former, next) ? [] : [{ former, next }];
  });

/** So many times nearer to its aim, a group fits the clicks of the next scope, and no mistake in the load. */
const SURELY_NEARER = 2;

/** A scope stays on: those from the shot on that parts best what fits the former clicks from what fits the next ones. */
function lastWithNext(
  ledger: CalibrationLedger,
  shots: readonly UsedSolutionShotEvent[],
  next: Sight,
): readonly UsedSolutionShotEvent[] {
  let [sum, best, first] = [0, 0, shots.length];
  for (let i = shots.length - 1; i >= 0; i -= 1) {
    sum += speaksForRad(ledger, shots[i]!, next);
    if (sum > best) [best, first] = [sum, i];
  }
  return shots.slice(first);
}

/** How much more a group missed by the clicks that it counts in than by those of the next scope. */
function speaksForRad(ledger: CalibrationLedger, shot: UsedSolutionShotEvent, next: Sight): number {
  const centred = effectiveObservationForShot(ledger, shot.id)?.observedCorrection;
  if (!centred) return 0;
  const { actualInitialDial: dial, snapshot } = shot;
  const missedRad = centred.elevation.radians - snapshot.calculation.elevationRadSigned;
  const otherRad = missedRad + dial.elevationClicks * (clickRadians(next) - clickRadians(dial));
  return Math.abs(missedRad) - SURELY_NEARER * Math.abs(otherRad);
}
