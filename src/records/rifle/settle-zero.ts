import { ask } from '../../core/asking';
import type { DocumentChange } from '../../document/document-store';
import { fieldTimeOf } from '../../document/items/fields';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import type { Dialogs } from '../../platform/dialogs';
import { isNearlyAt } from '../../shared/near';
import { nowIso } from '../../shared/times';
import { distanceText } from '../../shared/units';
import type { RifleProfile } from '../record-types';
import { withCorrectedZero } from './corrected-zero';
import { saidOfRifle } from './rifle-change';
import { isSurelyRemounted, type TypedSight } from './settle-sight';

const ONLY_WRONG = 'ONLY THE RECORD WAS WRONG';

const asBefore: DocumentChange = (document) => document;

export type TypedZero = TypedSight & Pick<RifleProfile, 'zeroDistanceM'>;

/**
 * Before a rifle is saved with another zero distance: all clicks count from there, and a number turns no scope. Only its owner knows
 * whether somebody has. Before it had a load, its record was only filled in.
 */
export function settleZero(
  dialogs: Pick<Dialogs, 'show'>,
  { rifles, loads, calibration, settings }: Pick<LocalData, 'rifles' | 'loads' | 'calibration' | 'settings'>,
  typed: TypedZero,
  save: (settled: DocumentChange) => void,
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
    save(asBefore);
    return;
  }
  const [former, next] = [before, now].map((distanceM) => distanceText(distanceM, settings));
  const isShot = calibration.shotEvents.some(({ snapshot }) => snapshot.rifle.id === typed.id);
  const alwaysThere = () => {
    // A new scope keeps the distance of the former one, of which that may have been true.
    const since = [fieldTimeOf(stored, 'zero'), stored.remountedAt ?? ''].sort()[1]!;
    const corrected = { since, until: nowIso(), wrongM: before, rightM: now };
    save(saidOfRifle(typed.id, { correctedZeros: withCorrectedZero(stored, corrected) }));
  };
  const question = {
    title: `Is the scope zeroed at ${next}?`,
    message: `All clicks count from where it hits with its scales at 0. That was ${former}, and a number that is typed here doesn’t turn the scope. Until it is zeroed at ${next}, leave ${former} in the field “Zero”: otherwise all clicks are wrong.${isShot ? `\n\nIf it never was zeroed at ${former}, press ${ONLY_WRONG}: what you have shot then counts from ${next}, too.` : ''}`,
    confirm: 'IT IS ZEROED THERE',
    cancel: 'KEEP EDITING',
    isCancelFirst: true,
    another: isShot ? { label: ONLY_WRONG, onPress: alwaysThere } : undefined,
  };
  ask(dialogs, question, () => save(asBefore));
}
