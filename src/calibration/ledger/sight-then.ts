import { clickRadians } from '../../ballistics/angles';
import type { RifleProfile } from '../../records/record-types';
import { hasStillScope, isSameMounted, mountedOn, scopePartOf } from '../../records/rifle/mounted';
import { asFired } from '../../records/rifle/mounted-then';
import {
  isSameClick,
  isSameHeight,
  isSameSight,
  type Sight,
  sightOf,
  wrongSightsOf,
} from '../../records/rifle/sight';
import { remembered } from '../../shared/remembered';
import { axisCorrection } from './axis-correction';
import type { DopeObservation, InitialDial, UsedSolutionShotEvent } from './ledger-types';
import type { ShotResult } from './shot-results';

/** One result by what the record of its rifle says of the scope now. */
export function resultAsKnown({ shot, observation }: ShotResult, now: RifleProfile): ShotResult {
  const known = withSight(shot, now);
  const dials = [shot, known].map((each) => each.actualInitialDial) as [InitialDial, InitialDial];
  return { shot: known, observation: dials[0] === dials[1] ? observation : withDial(observation, ...dials) };
}

/** With so many clicks on its scales the group went there: they are those of the scope that was on, whatever its record said then. */
function withScope(kept: UsedSolutionShotEvent, now: RifleProfile): UsedSolutionShotEvent {
  const shot = asFired(kept, now);
  const { rifle, calculation } = shot.snapshot;
  if (isSameSight(kept.snapshot.rifle, rifle)) return shot;
  const { clickUnit, clickValue } = rifle;
  const inputs = { ...calculation.inputs, ...sightOf(rifle) };
  return {
    ...shot,
    actualInitialDial: { ...shot.actualInitialDial, clickUnit, clickValue },
    snapshot: { ...shot.snapshot, calculation: { ...calculation, inputs } },
  };
}

/** Whoever corrects the height or click of a scope tells of all that was shot with it. */
export function withSight(kept: UsedSolutionShotEvent, now: RifleProfile): UsedSolutionShotEvent {
  const shot = withScope(kept, now);
  const { snapshot, actualInitialDial: dial } = shot;
  const { rifle } = snapshot;
  const isAsNow = now.clickValue === dial.clickValue && now.clickUnit === dial.clickUnit;
  if (isAsNow && now.sightHeightMm === rifle.sightHeightMm && !now.formerScopes && !now.formerMounted)
    return shot;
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
    const sight = known.get(key) ?? sightFor(shot, now);
    known.set(key, sight);
    return sight;
  };
});

function sightFor(shot: UsedSolutionShotEvent, now: RifleProfile): Sight {
  const mounted = mountedFor(shot, now);
  return { ...clickOf(shot, now, mounted), sightHeightMm: heightOf(shot, mounted) };
}

type Known = Partial<Sight> & Pick<RifleProfile, 'correctedSight'>;

/** What was last said of the scope and mount that a shot was fired with, also once these are off. */
const mountedFor = ({ snapshot: { rifle } }: UsedSolutionShotEvent, now: RifleProfile): Known | undefined =>
  isSameMounted(mountedOn(rifle), mountedOn(now))
    ? now
    : now.formerMounted?.find(({ remountedAt }) => remountedAt === rifle.remountedAt);

function heightOf({ snapshot: { rifle } }: UsedSolutionShotEvent, mounted: Known = {}): number {
  const isThis = (sight: Partial<Sight>) => isSameHeight(sight, rifle);
  return (saidOf(mounted, isThis) && mounted.sightHeightMm) || rifle.sightHeightMm;
}

/** Whether that sight is it by its record, be it by what stood there wrongly before. */
const saidOf = (known: Known, isThis: (sight: Partial<Sight>) => boolean): boolean =>
  [known, ...wrongSightsOf(known)].some(isThis);

/** A scope keeps its click on other rings, and once it is off. */
function clickOf(
  { snapshot: { rifle }, actualInitialDial: dial }: UsedSolutionShotEvent,
  now: RifleProfile,
  mounted: Known | undefined,
) {
  const ofPart = now.formerScopes?.findLast(({ componentId }) => componentId === scopePartOf(rifle))?.click;
  const known = [hasStillScope(rifle, now) ? now : ofPart, mounted].find(
    (sight) => sight?.clickValue && saidOf(sight, (each) => isSameClick(each, dial)),
  );
  const { clickUnit = dial.clickUnit, clickValue = dial.clickValue } = known ?? dial;
  return { clickUnit, clickValue };
}

/** What would have centred the shot: the clicks on its scales, and beside them what was measured on the target. */
export function withDial(result: DopeObservation, then: InitialDial, dial: InitialDial): DopeObservation {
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
