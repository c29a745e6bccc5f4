import { clickRadians, RADIANS_PER_MOA } from '../../../ballistics/angles';
import { missedInAnyWind } from '../../../ballistics/slope-wind';
import type { RifleProfile } from '../../../records/record-types';
import { hasStillScope, isSameMounted, mountedOn } from '../../../records/rifle/mounted';
import {
  clickText,
  markedClick,
  scopeAdjustmentSource,
  WORST_TRACKING,
} from '../../../records/rifle/scope-click';
import { isSameClick, type Sight, wrongSightsOf } from '../../../records/rifle/sight';
import { findShot } from '../../ledger/ledger-lookup';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { effectiveObservationForShot } from '../../ledger/shot-results';

type Click = Pick<Sight, 'clickUnit' | 'clickValue'>;

/** A click that a scope seems to have had, in place of the one that its record says. */
export interface OtherClick {
  text: string;
  recorded: string;
  /** Where the rifle's form has it. */
  field: 'manualClickValue' | 'scope';
  /** What the record said when that was shot: it may have been right, and the scope another one by now. */
  former?: Sight;
}

/** Others are too rare to be guessed. */
const USUAL: readonly Click[] = [
  { clickUnit: 'mil', clickValue: 0.1 },
  ...[0.125, 0.25, 0.5].map((clickValue) => ({ clickUnit: 'moa', clickValue }) as const),
];

/** Half a centimetre is taken for a whole one, and hardly for MOA. */
const FINE_MIL: Click = { clickUnit: 'mil', clickValue: 0.05 };

/** By which shares a turret moves less than its record says, if that has another click in place of its own. */
export const smallerIfWrong = (recorded: Click): number[] =>
  [...USUAL, FINE_MIL]
    .filter((click) => !isSameClick(click, recorded))
    .map((click) => 1 - clickRadians(click) / clickRadians(recorded));

/** Of less, a group tells no click. */
const LEAST_DIALLED_RAD = 4 * RADIANS_PER_MOA;

/**
 * MRAD that is ¼ MOA moves a shot by a quarter less with each click, which hardly any velocity does. Undefined where the miss fits no other
 * click, or a shot with that scope contradicts. `kept`: the shots by the records of their time.
 */
export function otherClick(
  kept: CalibrationLedger,
  ledger: CalibrationLedger,
  missed: UsedSolutionShotEvent,
  rifle: RifleProfile,
): OtherClick | undefined {
  const { actualInitialDial: dial } = missed;
  const recorded = clickText(dial.clickUnit, dial.clickValue);
  const field = scopeAdjustmentSource(rifle) === 'manual' ? 'manualClickValue' : 'scope';
  const dialThen = findShot(kept, missed.id)?.actualInitialDial;
  const former = dialThen && wrongSightsOf(rifle).find((sight) => isSameClick(sight, dialThen));
  if (former && !isSameClick(former, dial) && isSeen(ledger, missed, former)) {
    return { text: clickText(former.clickUnit, former.clickValue), recorded, field, former };
  }
  const seen = [...USUAL, ...(dial.clickUnit === 'mil' ? [FINE_MIL] : [])].find((click) =>
    isSeen(ledger, missed, click),
  );
  // Of a former scope, the record of now says nothing.
  if (!hasStillScope(missed.snapshot.rifle, rifle)) return undefined;
  // One that was measured is in no doubt.
  if (!seen || isSameClick(seen, dial) || markedClick(dial) !== dial.clickValue) return undefined;
  const isOfScope = ({ snapshot }: UsedSolutionShotEvent) =>
    snapshot.rifle.id === rifle.id &&
    isSameMounted(mountedOn(snapshot.rifle), mountedOn(missed.snapshot.rifle));
  const isContradicted = ledger.shotEvents.some((shot) => isOfScope(shot) && isSeen(ledger, shot, dial));
  return isContradicted ? undefined : { text: clickText(seen.clickUnit, seen.clickValue), recorded, field };
}

/** Whether a shot went where such clicks send it, as far as it tells. */
function isSeen(ledger: CalibrationLedger, shot: UsedSolutionShotEvent, click: Click): boolean {
  const { actualInitialDial: dial } = shot;
  const centred = effectiveObservationForShot(ledger, shot.id)?.observedCorrection;
  const dialledRad = dial.elevationClicks * clickRadians(dial);
  if (!centred || Math.abs(dialledRad) < LEAST_DIALLED_RAD) return false;
  const movedRad =
    clickRadians(dial) - missedInAnyWind(shot, centred.elevation.radians) / dial.elevationClicks;
  return Math.abs(movedRad / clickRadians(click) - 1) <= WORST_TRACKING;
}
