/*
 * Works out, from what was seen at the target, the dial that would have centred the shot.
 * readEvidence picks the way by method: a measured impact is subtracted as an angle from the dial,
 * a turret turned to the centre gives its end position directly, and an uninspected target gives
 * no correction. Both calculations use the click size scaled by readTracking and count up, high
 * and right as positive. Entries that contradict the shot's dial or themselves throw, so the
 * caller gets either complete evidence or none.
 */
import { clickRadians } from '../../../ballistics/angles';
import { requireFinite, requireText } from '../../../shared/record-integrity';
import { axisCorrection } from '../../ledger/axis-correction';
import type {
  DialledAxis,
  DopeObservation,
  ImpactOffset,
  ObservedGroup,
  RawEvidence,
  ScopeTracking,
  UsedSolutionShotEvent,
} from '../../ledger/ledger-types';

/**
 * Change or end is enough, and the other follows from it. Given both, they must agree; given
 * neither, the axis counts as unmoved.
 */
export interface DialledAxisInput<Direction> {
  /**
   * Serves as a check alone: it may be left out, but must otherwise equal the shot's dial.
   */
  initialClicks?: number;
  /**
   * The magnitude can't be negative, as the direction carries the sign.
   */
  change?: { magnitude: number; direction: Direction } | null;
  finalClicks?: number | null;
}

interface Tracked {
  /** By default the turret moves as the shot's dial says. */
  scopeTracking?: Partial<ScopeTracking>;
}

/** What the shooter saw at the target. */
export type ObservedEvidence =
  | { method: 'not_inspected' }
  | (Tracked & { method: 'measured_impact'; inspectionState: 'dead_centre' })
  | (Tracked & {
      method: 'measured_impact';
      inspectionState: 'observed';
      vertical: ImpactOffset<'HIGH' | 'LOW'>;
      horizontal: ImpactOffset<'RIGHT' | 'LEFT'>;
    })
  | (Tracked & {
      method: 'dialled_to_centre';
      elevation?: DialledAxisInput<'UP' | 'DOWN'>;
      wind?: DialledAxisInput<'RIGHT' | 'LEFT'>;
    });

/**
 * For a measured impact this keeps both variants, so inspectionState has to be tested before the
 * offsets can be read.
 */
type EvidenceOf<Method> = Extract<ObservedEvidence, { method: Method }>;

interface ReadEvidence {
  rawEvidence: RawEvidence;
  /** The dial that would have centred the shot. */
  observedCorrection: DopeObservation['observedCorrection'];
  /** The centre of the group while nobody measured it. */
  impact: ObservedGroup['centre'];
}

export function readEvidence(shot: UsedSolutionShotEvent, evidence: ObservedEvidence): ReadEvidence {
  switch (evidence.method) {
    case 'not_inspected':
      return {
        rawEvidence: { method: 'not_inspected', inspectionState: 'not_inspected' },
        observedCorrection: null,
        impact: null,
      };
    case 'measured_impact':
      return measuredImpact(shot, evidence);
    // Only dialled_to_centre is left here. Should the union gain another method, this call stops
    // compiling until the method gets its own case.
    default:
      return dialledToCentre(shot, evidence);
  }
}

function measuredImpact(
  { actualInitialDial: dial, target }: UsedSolutionShotEvent,
  evidence: EvidenceOf<'measured_impact'>,
): ReadEvidence {
  const scopeTracking = readTracking(evidence.scopeTracking, dial.scopeTrackingScale);
  const isDeadCentre = evidence.inspectionState === 'dead_centre';
  // Null offsets become 0 mm in the calculation but stay null in the raw evidence, which keeps a
  // dead centre apart from an entered offset of 0.
  const vertical = isDeadCentre ? null : evidence.vertical;
  const horizontal = isDeadCentre ? null : evidence.horizontal;
  const verticalMm = offsetMm('Vertical', vertical, 'HIGH');
  const horizontalMm = offsetMm('Horizontal', horizontal, 'RIGHT');
  // The angle a click really moves, not the nominal one. Both the dial and the resulting clicks
  // are reckoned with it.
  const clickRad = clickRadians(dial) * scopeTracking.scale;
  // The distance is turned into millimetres to match the impact. At 200 m, with 10 true clicks of
  // 0.1 mil and a hit 40 mm low, 0.001 + 0.0002 rad gives 0.0012, or 12 clicks: a low hit asks for
  // more elevation.
  const correction = (clicks: number, impactMm: number) =>
    axisCorrection(clicks * clickRad - Math.atan2(impactMm, target.distanceM * 1000), clickRad);
  return {
    rawEvidence: {
      method: 'measured_impact',
      inspectionState: evidence.inspectionState,
      vertical,
      horizontal,
      canonicalImpact: { verticalMm, horizontalMm },
      actualInitialDial: dial,
      scopeTracking,
    },
    observedCorrection: {
      elevation: correction(dial.elevationClicks, verticalMm),
      wind: correction(dial.windClicks, horizontalMm),
    },
    impact: { verticalMm, horizontalMm, source: 'manual' },
  };
}

/** How far an impact is, measured in either unit. */
export const impactInMm = (size: number, unit: ImpactOffset<unknown>['unit']): number =>
  unit === 'cm' ? size * 10 : size;

/**
 * Turns a size with a direction into signed millimetres. The caller names the positive direction,
 * so 2 cm LEFT with RIGHT as positive becomes -20.
 */
function offsetMm<Direction>(
  axis: string,
  offset: ImpactOffset<Direction> | null,
  positive: Direction,
): number {
  if (!offset) return 0;
  const magnitude = requireFinite(offset.magnitude, `${axis} impact magnitude`);
  if (magnitude < 0) {
    throw new Error(`${axis} impact magnitude cannot be negative; use the direction field.`);
  }
  const sizeMm = impactInMm(magnitude, offset.unit);
  // Subtracting from 0 keeps an offset of 0 at plain 0, where a minus sign would make it -0.
  return offset.direction === positive ? sizeMm : 0 - sizeMm;
}

function dialledToCentre(
  { actualInitialDial: dial }: UsedSolutionShotEvent,
  evidence: EvidenceOf<'dialled_to_centre'>,
): ReadEvidence {
  const scopeTracking = readTracking(evidence.scopeTracking, dial.scopeTrackingScale);
  const elevation = readDialledAxis('Elevation', evidence.elevation, dial.elevationClicks, 'UP');
  const wind = readDialledAxis('Wind', evidence.wind, dial.windClicks, 'RIGHT');
  // One axis is enough, and the other then stays as dialled. An entered change of 0 clicks counts
  // too, because the test is whether a change was given and not how large it is.
  if (![elevation, wind].some(({ change, finalWasEntered }) => change || finalWasEntered)) {
    throw new Error('DIALLED TO CENTRE needs a signed click change or final absolute dial.');
  }
  const clickRad = clickRadians(dial) * scopeTracking.scale;
  return {
    rawEvidence: {
      method: 'dialled_to_centre',
      inspectionState: 'observed',
      elevation,
      wind,
      scopeTracking,
    },
    observedCorrection: {
      elevation: axisCorrection(elevation.finalClicks * clickRad, clickRad),
      wind: axisCorrection(wind.finalClicks * clickRad, clickRad),
    },
    impact: null,
  };
}

/**
 * An axis left out altogether reads as the empty input: it starts and ends at the dialled clicks
 * with a signed change of 0.
 */
function readDialledAxis<Direction>(
  axis: string,
  { initialClicks: given, change, finalClicks }: DialledAxisInput<Direction> = {},
  dialledClicks: number,
  positive: Direction,
): DialledAxis<Direction> {
  const initialClicks = requireFinite(given ?? dialledClicks, `${axis} initial clicks`);
  // The small tolerance absorbs rounding in fractional clicks; a real difference would mean that
  // the evidence belongs to another dial.
  if (Math.abs(initialClicks - dialledClicks) > 1e-9) {
    throw new Error(`${axis} initial clicks must match the immutable I USED THIS SOLUTION dial snapshot.`);
  }
  // Null means that no change was entered, which differs from an entered change of 0.
  const changedBy = change ? signedClicks(axis, change, positive) : null;
  const endedAt = finalClicks == null ? null : requireFinite(finalClicks, `${axis} final clicks`);
  if (changedBy !== null && endedAt !== null && Math.abs(initialClicks + changedBy - endedAt) > 0.000001) {
    throw new Error(
      `${axis} evidence is inconsistent: initial clicks plus the signed change must equal final clicks.`,
    );
  }
  // An entered end goes before the sum. From 4 clicks, an end of 7 gives a change of 3, 3 DOWN
  // gives an end of 1, and no entry leaves 4.
  const reached = endedAt ?? initialClicks + (changedBy ?? 0);
  return {
    initialClicks,
    change: change ?? null,
    signedChangeClicks: changedBy ?? reached - initialClicks,
    finalClicks: reached,
    finalWasEntered: endedAt !== null,
  };
}

function signedClicks<Direction>(
  axis: string,
  { magnitude, direction }: { magnitude: number; direction: Direction },
  positive: Direction,
): number {
  const clicks = requireFinite(magnitude, `${axis} click change`);
  if (clicks < 0) throw new Error(`${axis} click change cannot be negative; use the direction field.`);
  return direction === positive ? clicks : 0 - clicks;
}

function readTracking(given: Partial<ScopeTracking> = {}, dialledScale: number): ScopeTracking {
  // The scale recorded with the shot's dial applies unless the evidence brings its own.
  const scale = requireFinite(given.scale ?? dialledScale, 'Scope tracking scale');
  // 0 is refused because each click would then move nothing; 2 itself is still allowed.
  if (scale <= 0 || scale > 2) {
    throw new Error('Scope tracking scale must be greater than 0 and no more than 2.');
  }
  const sourceTargetId =
    given.sourceTargetId == null
      ? null
      : requireText(given.sourceTargetId, 'Scope tracking source target ID');
  // Any status other than confirmed is stored as unverified. A source target given without
  // confirmation is kept all the same.
  const isConfirmed = given.status === 'confirmed';
  if (isConfirmed && !sourceTargetId) {
    throw new Error('Confirmed scope tracking needs its calibrated target ID.');
  }
  return { scale, status: isConfirmed ? 'confirmed' : 'nominal_unverified', sourceTargetId };
}
