import { lifecycleOf } from '../document/items/lifecycle';
import { numberOr, textOf } from '../shared/stored-values';
import { bcText, storedText } from '../shared/units';
import { type AppliedValue, isSameNumber, latestMatchingApply } from './applied-values';
import { type Barrelled, isOfThisBarrel } from './barrel';
import { factNumber } from './catalog/facts';
import type { ChronographSession, ChronographSource } from './chronograph-session';
import { formerRoundText, otherRecipeOf, type Remade } from './former-recipes';
import type { ComponentValueOrigin, LoadProfile, PublishedFact, TakenOverG7 } from './record-types';

/** Where a value of a load comes from, as its badge tells it. */
export interface LoadValueProvenance {
  badge: string;
  detail: string;
}

export interface LoadProfileProvenance {
  muzzleVelocity: LoadValueProvenance;
  workingG7: LoadValueProvenance;
  publishedG7: LoadValueProvenance;
}

type PublishedG7Load = Pick<LoadProfile, 'publishedBcG7' | 'publishedG7FactKey' | 'catalogReferences'>;
export type ValuedLoad = PublishedG7Load & Pick<LoadProfile, 'bcG7' | 'takenOverG7'> & MeasuredLoad;

type MeasuredLoad = Pick<LoadProfile, 'id' | 'muzzleVelocityFps'> & (Remade | { formerRecipes?: undefined });

const USER_ENTERED = 'USER ENTERED · EDITABLE';

/** Works out where a load's values come from. Nothing of it is stored: an edited value simply stops matching. */
export function resolveLoadProfileProvenance(
  load: ValuedLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
): LoadProfileProvenance {
  return {
    muzzleVelocity: muzzleVelocityProvenance(load, sessions, rifle),
    workingG7: workingG7Provenance(load, sessions),
    publishedG7: publishedG7Provenance(load),
  };
}

const LEAST_VELOCITY_CHANGE_FPS = 10;

/** Two days' velocities differ by a few feet per second. */
export const isOtherVelocity = (beforeFps: number, nowFps: number): boolean =>
  Math.abs(beforeFps - nowFps) >= LEAST_VELOCITY_CHANGE_FPS;

const isAlikeFps = (beforeFps: number, nowFps: number) => !isOtherVelocity(beforeFps, nowFps);

/** Why nobody knows yet that a velocity is the load's. */
export type VelocityGap = 'never measured' | 'measured with another barrel' | 'measured with another recipe';

/** Undefined once a chronograph session says so with the barrel that the rifle has, and with the load's recipe. */
export function velocityGap(
  load: MeasuredLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
): VelocityGap | undefined {
  if (!isMeasuredVelocity(load, sessions)) return 'never measured';
  const ofBarrel = ofThisBarrel(load.id, sessions, rifle);
  if (!isMeasuredVelocity(load, ofBarrel)) return 'measured with another barrel';
  return isMeasuredVelocity(load, ofThisRecipe(load, ofBarrel)) ? undefined : 'measured with another recipe';
}

export const gapText = (gap: VelocityGap, muzzleVelocityFps: number): string => {
  const velocity = storedText(muzzleVelocityFps, 'fps');
  if (gap === 'never measured') return `no chronograph session gave this load its ${velocity}`;
  return gap === 'measured with another barrel'
    ? `this load’s ${velocity} were measured with another barrel`
    : `this load’s ${velocity} were measured before its recipe was changed`;
};

const ofThisBarrel = (
  wantedId: string,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
) =>
  rifle?.formerBarrels
    ? sessions.filter((session) => session.loadId === wantedId && isOfThisBarrel(rifle, session))
    : sessions;

const ofThisRecipe = (load: MeasuredLoad, sessions: readonly ChronographSession[]) =>
  load.formerRecipes
    ? sessions.filter((session) => session.loadId === load.id && !otherRecipeOf(load, session))
    : sessions;

/** Whether a chronograph session gave the load this velocity, or confirms what was typed. */
const isMeasuredVelocity = (
  { id: loadId, muzzleVelocityFps }: MeasuredLoad,
  sessions: readonly ChronographSession[],
): boolean =>
  latestMatchingApply(sessions, loadId, 'mean_v0', muzzleVelocityFps, isAlikeFps) !== undefined ||
  sessions.some(
    (session) =>
      session.loadId === loadId &&
      // Its rounds may have been moved to the load that fired them.
      lifecycleOf(session).state !== 'trashed' &&
      isAlikeFps(numberOr(session.meanFps, 0), muzzleVelocityFps),
  );

function muzzleVelocityProvenance(
  load: ValuedLoad,
  sessions: readonly ChronographSession[],
  rifle: Barrelled | undefined,
): LoadValueProvenance {
  const appliedIn = (some: readonly ChronographSession[]) =>
    latestMatchingApply(some, load.id, 'mean_v0', load.muzzleVelocityFps);
  const ofBarrel = ofThisBarrel(load.id, sessions, rifle);
  const applied = appliedIn(ofThisRecipe(load, ofBarrel));
  const ofFormer = applied ? undefined : appliedIn(ofBarrel);
  const then = ofFormer && load.formerRecipes && otherRecipeOf(load, ofFormer.session);
  if (then) {
    return {
      badge: `MEASURED WITH ${formerRoundText(then, load)} · ${sessionLabel(ofFormer.session)}`,
      detail: 'The load has been changed since. Measure again with what it has now.',
    };
  }
  const ofOther = applied ? undefined : appliedIn(sessions);
  if (ofOther) {
    return {
      badge: `MEASURED WITH ANOTHER BARREL · ${sessionLabel(ofOther.session)}`,
      detail: 'The rifle has had another barrel since. Measure again with this one.',
    };
  }
  if (!applied) {
    return {
      badge: USER_ENTERED,
      detail: 'No active chronograph Apply event matches this working muzzle velocity.',
    };
  }
  return {
    badge: `MEASURED / APPLIED · ${sessionLabel(applied.session)}`,
    detail: `${applyLabel(applied)} retained from this chronograph session. This working value is editable; changing it does not alter the source session.`,
  };
}

function workingG7Provenance(load: ValuedLoad, sessions: readonly ChronographSession[]): LoadValueProvenance {
  const applied = latestMatchingApply(sessions, load.id, 'apparent_g7', load.bcG7);
  if (applied) {
    return {
      badge: `DERIVED / APPLIED · ${sessionLabel(applied.session)}`,
      detail: `${applyLabel(applied)} retained from qualified apparent-G7 evidence. This working value is editable; changing it does not alter the evidence.`,
    };
  }
  if (takenOverG7Of(load)) {
    return {
      badge: 'CALIBRATED WITH ANOTHER LOAD · EDITABLE',
      detail: 'A Range Day has found this value for the same bullet with another load.',
    };
  }
  if (loadHasSourceBoundPublishedG7(load) && isSameNumber(load.bcG7, load.publishedBcG7)) {
    return {
      badge: 'COPIED FROM PUBLISHED · EDITABLE',
      detail:
        'This is a personal working copy of the retained published reference. Editing it never changes the catalog snapshot.',
    };
  }
  return {
    badge: USER_ENTERED,
    detail: 'No active apparent-G7 Apply event or exact published-snapshot copy matches this value.',
  };
}

/** Where another load's calibration gave the G7 that the load has now; undefined once it has another one. */
export const takenOverG7Of = ({
  bcG7,
  takenOverG7,
}: Pick<LoadProfile, 'bcG7' | 'takenOverG7'>): TakenOverG7 | undefined =>
  takenOverG7 && bcText(takenOverG7.bcG7) === bcText(bcG7) ? takenOverG7 : undefined;

function publishedG7Provenance(load: PublishedG7Load): LoadValueProvenance {
  const fact = sourceFact(load);
  if (!fact) {
    return {
      badge: 'USER REFERENCE · EDITABLE',
      detail: 'This reference is not bound to an exact retained catalog fact.',
    };
  }
  const reference = load.catalogReferences?.projectile;
  const publisher = fact.source?.publisher || reference?.manufacturer || 'CATALOG';
  const revision = (fact.source?.documentRevision || reference?.catalogRevision || '').trim();
  return {
    badge: `PUBLISHED SNAPSHOT · ${publisher.trim().toUpperCase()}${revision && ` · REV ${revision}`}`,
    detail:
      'This source-bound reference remains in the retained catalog snapshot. Editing the field creates a separate user-entered reference and does not rewrite the snapshot.',
  };
}

/** Whether the load's published G7 is, unchanged, a value that its projectile's catalogue snapshot holds. */
export function loadHasSourceBoundPublishedG7(load: PublishedG7Load): boolean {
  return sourceFact(load) !== undefined;
}

function sourceFact(load: PublishedG7Load): PublishedFact | undefined {
  const factKey = load.publishedG7FactKey?.trim();
  if (!factKey) return undefined;
  const fact = load.catalogReferences?.projectile?.publishedFacts.find((known) => known.factKey === factKey);
  const value = factNumber(fact?.value);
  return value !== null && isSameNumber(value, load.publishedBcG7) ? fact : undefined;
}

const SOURCE_LABELS: Readonly<Record<ChronographSource, string>> = {
  labradar: 'LABRADAR',
  garmin: 'GARMIN SHOTVIEW',
  csv: 'CSV IMPORT',
};
const labelsBySource: ReadonlyMap<unknown, string> = new Map(Object.entries(SOURCE_LABELS));

function sessionLabel({ source, fileName }: ChronographSession): string {
  const label = labelsBySource.get(source) ?? 'MANUAL CHRONOGRAPH';
  const file = textOf(fileName).trim();
  return file ? `${label} · ${file}` : label;
}

function applyLabel({ legacy }: AppliedValue): string {
  return legacy ? 'Legacy explicit apply' : 'Explicit Apply audit';
}

const ORIGIN_BADGES: Readonly<Record<ComponentValueOrigin, string>> = {
  published_snapshot: 'PUBLISHED SNAPSHOT · REFERENCE',
  measured: 'MEASURED · PERSONAL VALUE',
  calculated: 'CALCULATED · PERSONAL VALUE',
  estimated: 'ESTIMATED · PERSONAL VALUE',
  user_entered: USER_ENTERED,
};

export function componentValueOriginPresentation(origin: ComponentValueOrigin): string {
  return ORIGIN_BADGES[origin] ?? USER_ENTERED;
}
