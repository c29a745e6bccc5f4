import { ask } from '../../core/asking';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { isNearlyAt } from '../../shared/near';
import { distanceText } from '../../shared/units';
import type { RifleProfile } from '../record-types';
import { isSurelyRemounted, type TypedSight } from './settle-sight';

export type TypedZero = TypedSight & Pick<RifleProfile, 'zeroDistanceM'>;

/**
 * Before a rifle is saved with another zero distance: all clicks count from there, and a number turns no scope. Only its owner knows
 * whether somebody has. Before it had a load, its record was only filled in.
 */
export function settleZero(
  dialogs: Pick<Dialogs, 'show'>,
  { rifles, loads, settings }: Pick<LocalData, 'rifles' | 'loads' | 'settings'>,
  typed: TypedZero,
  save: () => void,
): void {
  const stored = rifles.find(({ id }) => id === typed.id);
  const isLoaded = loads.some((load) => load.rifleId === typed.id && isPersonalItemVisible(load));
  const [before, now] = [stored?.zeroDistanceM, typed.zeroDistanceM];
  if (
    !stored ||
    !before ||
    !now ||
    isNearlyAt(now, before) ||
    !isLoaded ||
    isSurelyRemounted(stored, typed)
  ) {
    save();
    return;
  }
  const [former, next] = [before, now].map((distanceM) => distanceText(distanceM, settings));
  const question = {
    title: `Is the scope zeroed at ${next}?`,
    message: `All clicks count from where it hits with its scales at 0. That was ${former}, and a number that is typed here doesn’t turn the scope. Until it is zeroed at ${next}, leave ${former} in the field “Zero”: otherwise all clicks are wrong.`,
    confirm: 'IT IS ZEROED THERE',
    cancel: 'KEEP EDITING',
    isCancelFirst: true,
  };
  ask(dialogs, question, save);
}
