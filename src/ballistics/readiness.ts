import { LOAD_FACTS, type NeededFact, RIFLE_FACTS, TURRET_CLICK } from '../records/forms/needed-facts';
import type { LoadProfile, RifleProfile } from '../records/record-types';

/** What a rifle and load still lack before a firing solution can be calculated, in the order to fill it in. */
export function ballisticProfileReadiness(
  rifle: RifleProfile | null | undefined,
  load: LoadProfile | null | undefined,
): string[] {
  if (!rifle) return ['Select a rifle setup.'];
  const ofRifle = missingIn(RIFLE_FACTS, rifle);
  if (!load) return [...ofRifle, 'Load profile'];
  const ownership = load.rifleId === rifle.id ? [] : ['Load compatible with active rifle'];
  return [...ofRifle, ...ownership, ...missingIn(LOAD_FACTS, load)];
}

/** Nobody can enter clicks that a sight doesn't have. */
export const clicksNote = (missing: readonly string[]): string =>
  missing.includes(TURRET_CLICK)
    ? 'Solutions are counted in the clicks of a turret. For open sights without clicks there is no solution.'
    : '';

const missingIn = <Profile>(facts: readonly NeededFact<never, Profile>[], profile: Profile): string[] =>
  facts.filter(({ isRecorded }) => !isRecorded(profile)).map(({ fact }) => fact);
