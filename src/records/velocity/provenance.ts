/*
 * Judges what backs a load's muzzle velocity, its working G7 and its published G7, and answers
 * each with a badge and a detail text. Each value runs through a chain of checks in which the
 * first that holds returns, so the order of the checks ranks the evidence. For the velocity,
 * applied sessions come first, then load development, confirming sessions and what the owner has
 * answered. The working G7 leans on the published one: it counts as a copy only while that is
 * still bound to its catalogue fact.
 */
import { numberOr } from '../../shared/stored-values';
import { bcText } from '../../shared/units';
import { factNumber } from '../catalog/facts';
import type { ComponentValueOrigin, LoadProfile, PublishedFact, TakenOverG7 } from '../record-types';
import type { Barrelled } from '../rifle/barrel';
import { isSameNumber, latestMatchingApply, matchingApplies } from './applied-values';
import type { ChronographSession } from './chronograph-session';
import { isKept, isSaidToHold } from './kept-velocity';
import {
  ENTERED_BEFORE,
  NEVER_MEASURED,
  openOf,
  sayingVelocity,
  type ToldOfVelocities,
  takenFromDevelopment,
} from './measured-velocity';
import { type DevelopedVelocity, isSettledBySender, takenVelocityOf } from './retold-velocities';
import {
  changeSince,
  isCorrectedSince,
  type MeasuredLoad,
  nearest,
  ROUNDED_BY_FPS,
  sourceOf,
} from './session-beside-load';
import { applyLabel, type LoadValueProvenance, sessionLabel, USER_ENTERED } from './value-source';

/**
 * The working value is judged from bcG7 and the published one from publishedBcG7, so editing one
 * can leave the other's badge as it was.
 */
export interface LoadProfileProvenance {
  muzzleVelocity: LoadValueProvenance;
  workingG7: LoadValueProvenance;
  publishedG7: LoadValueProvenance;
}

type PublishedG7Load = Pick<LoadProfile, 'publishedBcG7' | 'publishedG7FactKey' | 'catalogReferences'>;
export type ValuedLoad = PublishedG7Load & Pick<LoadProfile, 'bcG7' | 'takenOverG7'> & MeasuredLoad;

/**
 * Works out where a load's values come from. Nothing of it is stored: an edited value simply stops matching. `developed` is what load
 * development has measured of it.
 */
export function resolveLoadProfileProvenance(
  load: ValuedLoad,
  told: ToldOfVelocities,
  rifle: Barrelled | undefined,
  developed?: DevelopedVelocity,
): LoadProfileProvenance {
  // Only the velocity takes the rifle, development and the owner's answers into account; the
  // working G7 needs the sessions and the published one nothing but the load.
  return {
    muzzleVelocity: muzzleVelocityProvenance(load, told, rifle, developed),
    workingG7: workingG7Provenance(load, told.chronographSessions),
    publishedG7: publishedG7Provenance(load),
  };
}

/** Where a load's velocity comes from, and whether its owner stands by it though something has changed since. */
export function muzzleVelocityProvenance(
  load: MeasuredLoad,
  { chronographSessions: sessions, confirmedChanges: answers }: ToldOfVelocities,
  rifle: Barrelled | undefined,
  developed: DevelopedVelocity | undefined,
): LoadValueProvenance {
  // Both lists are needed: `all` still holds the sessions corrected since, which get a badge of
  // their own further down if no other apply is left.
  const all = matchingApplies(sessions, load.id, 'mean_v0', load.muzzleVelocityFps);
  const applies = all.filter(({ session }) => !isCorrectedSince(session, load));
  const measured = nearest(
    applies.map(({ session }) => session),
    load,
    rifle,
  );
  // A session with a change is not dropped: `measured` stays set, which lets other sessions
  // confirm the velocity below.
  if (measured && !measured.change) {
    const { session } = measured;
    // The lookup goes by identity, so `nearest` has to hand back one of the session objects it was
    // given; a copy would leave this undefined.
    const applied = applies.find((each) => each.session === session)!;
    return {
      badge: `MEASURED / APPLIED · ${sessionLabel(session)}`,
      detail: `${applyLabel(applied)} retained from this chronograph session. This working value is editable; changing it does not alter the source session.`,
    };
  }
  if (takenFromDevelopment(load, rifle, developed)) {
    return {
      badge: 'MEASURED IN LOAD DEVELOPMENT',
      detail: 'The shots of this load there have this mean velocity.',
    };
  }
  // A fitting mean alone is not enough. The session must be entered by hand, be the one the
  // velocity was taken over from, or stand beside an applied session that matches. It must also
  // show no change against the load as it is now.
  const confirming = sayingVelocity(load, sessions).find(
    (session) =>
      (measured || session.source === 'manual' || session.id === takenVelocityOf(load)?.sessionId) &&
      !changeSince(session, load, rifle),
  );
  if (confirming) {
    // With 2710 fps in the load, a mean of 2717.5 is 7.5 off and reads NEARLY AS MEASURED, while
    // 2710.4 reads MEASURED. Any other source word is shown as it is, however far off the mean.
    const offFps = Math.abs(numberOr(confirming.meanFps, 0) - load.muzzleVelocityFps);
    const source = sourceOf(confirming, load);
    return {
      badge: `${source === 'MEASURED' && offFps >= ROUNDED_BY_FPS ? 'NEARLY AS MEASURED' : source} · ${sessionLabel(confirming)}`,
      detail: 'The mean of this session is the same, or so near that no hit shows it.',
    };
  }
  const [corrected] = all;
  // Reached only with apply events that match but whose sessions have all been corrected since.
  // One uncorrected session is enough to skip this.
  if (corrected && applies.length === 0) {
    return {
      badge: `MEASURED, CORRECTED SINCE · ${sessionLabel(corrected.session)}`,
      detail: 'The rounds of this session say another velocity by now.',
    };
  }
  const change = openOf(load, sessions, rifle, developed);
  // The sender's word counts only while nothing is open. It also lapses with an edit, as
  // takenVelocityOf wants the exact fps that was taken over.
  if (!change && isSettledBySender(load)) {
    return {
      badge: 'SETTLED BY ITS SENDER',
      detail: 'Whoever sent this load had measured this velocity, or has said that it holds.',
    };
  }
  // Nothing open at this point means that no check above found a source either, so the velocity
  // counts as never measured.
  const open = change ?? NEVER_MEASURED;
  if (!isKept(open, load, rifle, answers)) return open;
  // Compared by identity, so openOf has to return this very constant. It is replaced here because
  // it would otherwise get one of the two badges below.
  if (open === ENTERED_BEFORE) return NEVER_MEASURED;
  return isSaidToHold(open, load, rifle, answers)
    ? { badge: `KEPT BY YOU · ${open.badge}`, detail: 'You have said that it holds for what you fire now.' }
    : { badge: `ENTERED BY YOU · ${open.badge}`, detail: 'You have put it into this load as it is now.' };
}

function workingG7Provenance(load: ValuedLoad, sessions: readonly ChronographSession[]): LoadValueProvenance {
  // Velocity and G7 applies are told apart by their metric, so a mean_v0 event can never back a
  // G7.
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
  // Equal numbers don't suffice, since the published value may itself have been typed. With 0.3 in
  // both fields but no fact key, the G7 stays user entered.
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
  // An empty string has to fall through to the next name as a missing one does, hence || and not
  // ??.
  const publisher = fact.source?.publisher || reference?.manufacturer || 'CATALOG';
  const revision = (fact.source?.documentRevision || reference?.catalogRevision || '').trim();
  // An empty revision yields an empty string, so the badge ends after the publisher without a
  // dangling REV.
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

/**
 * Two things must hold: the key names a fact of the snapshot, and that fact's number equals the
 * load's published G7. An edit from 0.3 to 0.31 therefore unbinds the value though the key stays,
 * and typing 0.3 again binds it.
 */
function sourceFact(load: PublishedG7Load): PublishedFact | undefined {
  const factKey = load.publishedG7FactKey?.trim();
  if (!factKey) return undefined;
  const fact = load.catalogReferences?.projectile?.publishedFacts.find((known) => known.factKey === factKey);
  const value = factNumber(fact?.value);
  // A fact whose value gives no number can't back anything, so null is ruled out before comparing.
  return value !== null && isSameNumber(value, load.publishedBcG7) ? fact : undefined;
}

const ORIGIN_BADGES: Readonly<Record<ComponentValueOrigin, string>> = {
  published_snapshot: 'PUBLISHED SNAPSHOT · REFERENCE',
  measured: 'MEASURED · PERSONAL VALUE',
  calculated: 'CALCULATED · PERSONAL VALUE',
  estimated: 'ESTIMATED · PERSONAL VALUE',
  user_entered: USER_ENTERED,
};

export function componentValueOriginPresentation(origin: ComponentValueOrigin): string {
  // The type covers every origin, but a stored string outside it would find no badge; it is then
  // shown as user entered.
  return ORIGIN_BADGES[origin] ?? USER_ENTERED;
}
