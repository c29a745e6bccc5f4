import { clickRadians, RADIANS_PER_MOA } from '../../ballistics/angles';
import { missedInAnyWind } from '../../ballistics/slope-wind';
import { isSameMounted, mountedOn } from '../../records/mounted';
import type { RifleProfile } from '../../records/record-types';
import { clickText, markedClick, scopeAdjustmentSource, WORST_TRACKING } from '../../records/scope-click';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../ledger/ledger-types';
import { effectiveObservationForShot } from '../ledger/shot-results';

/** A usual click that a scope seems to have, in place of the one that its record says. */
export interface OtherClick {
  text: string;
  recorded: string;
  /** Where the rifle's form has it. */
  field: 'manualClickValue' | 'scope';
}

/** Others are too rare to be guessed. */
const USUAL: readonly Pick<RifleProfile, 'clickUnit' | 'clickValue'>[] = [
  { clickUnit: 'mil', clickValue: 0.1 },
  ...[0.125, 0.25, 0.5].map((clickValue) => ({ clickUnit: 'moa', clickValue }) as const),
];

/** Of less, a group tells no click. */
const LEAST_DIALLED_RAD = 4 * RADIANS_PER_MOA;

/**
 * MRAD that is ¼ MOA moves a shot by a quarter less with each click, which hardly any velocity does. Undefined where the miss fits no other
 * usual click, or a shot with that scope contradicts.
 */
export function otherClick(
  ledger: CalibrationLedger,
  missed: UsedSolutionShotEvent,
  rifle: RifleProfile,
): OtherClick | undefined {
  const { clickUnit, clickValue } = missed.actualInitialDial;
  const recorded = clickText(clickUnit, clickValue);
  const text = clickSeen(ledger, missed);
  // One that was measured is in no doubt.
  if (!text || text === recorded || markedClick({ clickUnit, clickValue }) !== clickValue) return undefined;
  const isOfScope = ({ snapshot }: UsedSolutionShotEvent) =>
    snapshot.rifle.id === rifle.id &&
    isSameMounted(mountedOn(snapshot.rifle), mountedOn(missed.snapshot.rifle));
  const isContradicted = ledger.shotEvents.some(
    (shot) => isOfScope(shot) && clickSeen(ledger, shot) === recorded,
  );
  const field = scopeAdjustmentSource(rifle) === 'manual' ? 'manualClickValue' : 'scope';
  return isContradicted ? undefined : { text, recorded, field };
}

/** The usual click by which a shot went where it did; undefined where none did that, or it doesn't tell. */
function clickSeen(ledger: CalibrationLedger, shot: UsedSolutionShotEvent): string | undefined {
  const { actualInitialDial: dial } = shot;
  const centred = effectiveObservationForShot(ledger, shot.id)?.observedCorrection;
  const dialledRad = dial.elevationClicks * clickRadians(dial);
  if (!centred || Math.abs(dialledRad) < LEAST_DIALLED_RAD) return undefined;
  const movedRad =
    clickRadians(dial) - missedInAnyWind(shot, centred.elevation.radians) / dial.elevationClicks;
  const seen = USUAL.find((click) => Math.abs(movedRad / clickRadians(click) - 1) <= WORST_TRACKING);
  return seen && clickText(seen.clickUnit, seen.clickValue);
}
