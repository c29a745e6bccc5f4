import { LOAD_FACTS, type NeededFact, RIFLE_FACTS } from '../records/forms/needed-facts';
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

const missingIn = <Profile>(facts: readonly NeededFact<never, Profile>[], profile: Profile): string[] =>
  facts.filter(({ isRecorded }) => !isRecorded(profile)).map(({ fact }) => fact);
