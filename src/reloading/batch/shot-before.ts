import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { dayShot } from '../../records/names/session-words';
import { firedOn } from '../../records/shot-time';
import { membersOf, textOf } from '../../shared/stored-values';
import { dayText } from '../../shared/times';
import { isMistake } from '../../targets/photos/photo-tie';
import type { Doubt } from '../../ui/form/fields';
import { daysOf } from '../../ui/form/typed-date';

type Shots = Pick<LocalData, 'calibration' | 'chronographSessions'>;

/** The days on which rounds of a batch were surely shot or measured. */
function daysFired({ calibration, chronographSessions }: Shots, batchId: string): string[] {
  const shots = calibration.shotEvents.filter(
    ({ id, snapshot }) =>
      snapshot.fromBox?.id === batchId && !snapshot.writtenDay && !isMistake(calibration, id),
  );
  const sessions = chronographSessions.filter(
    (session) => isPersonalItemVisible(session) && textOf(membersOf(session.fromBox).id) === batchId,
  );
  return [...shots.map(firedOn), ...sessions.map(dayShot).filter(Boolean)].sort();
}

/** Nobody shoots rounds before they are loaded. The same box may have been filled again since. */
export function shotBeforeDoubt(loadedAt: string, batchId: string, document: Shots): Doubt | undefined {
  const [loadedOn] = daysOf(loadedAt) ?? [];
  const [first] = daysFired(document, batchId);
  if (!loadedOn || !first || first >= loadedOn) return undefined;
  return {
    message: `Rounds from this batch were shot on ${dayText(`${first}T12:00`)}, before that day. Were they loaded earlier?`,
    isBeside: true,
  };
}
