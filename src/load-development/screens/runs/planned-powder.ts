import { useMemo } from 'react';
import type { PlannedPowder } from '../../run-editor/noted-charges';
import type { Places } from '../../workbench/place';
import { roundsByNow } from '../../workflow/loaded-boxes';

/** What the rounds of the open run were planned with, beside what is published by now. */
export function usePlannedPowder(place: Places['run']): PlannedPowder {
  const { plan, revision, snapshot, step, profile } = place;
  return useMemo(
    () => ({
      rounds: step ? roundsByNow({ plan, revision, snapshot }, step) : [],
      bulletGrains: profile.projectile.weightGrains,
    }),
    [plan, revision, snapshot, step, profile],
  );
}
