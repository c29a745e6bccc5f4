import { ask } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import type { Dialogs } from '../../../platform/dialogs';
import type { RifleProfile } from '../../../records/record-types';
import { isSameMounted, mountedOn } from '../../../records/rifle/mounted';
import { enteredAt } from '../../../records/shot-time';
import { isNearlyAt } from '../../../shared/near';
import { dayText, localDateOnly } from '../../../shared/times';
import { flightLedger } from '../flight-ledger';
import { scalesSet, toldZeroings, type Zeroing } from './zeroing';

/** A shot of an earlier day that is about to be recorded, with its rifle as it was then. */
interface EarlierShot {
  rifle: RifleProfile;
  usedAt: string;
}

const dayOf = (time: string): string => localDateOnly(new Date(time));

/**
 * The word that a scope was zeroed, which was said after the day of this shot: it may be true since before that. What was fired later and
 * still doesn't count from that zero has told that it isn't, and so has another shot of that day, once it was entered after the word.
 */
function wordOpenFor(document: LocalData, { rifle, usedAt }: EarlierShot): Zeroing | undefined {
  const set = scalesSet(toldZeroings(document), rifle);
  const isOfThis =
    !!set &&
    set.at > usedAt &&
    isSameMounted(set, mountedOn(rifle)) &&
    isNearlyAt(set.zeroDistanceM, rifle.zeroDistanceM);
  if (!isOfThis) return undefined;
  const { at, saidAt = at } = set;
  const isAnswered = flightLedger(document).shotEvents.some(
    (shot) =>
      shot.snapshot.rifle.id === rifle.id &&
      shot.usedAt < at &&
      (shot.usedAt > usedAt || (dayOf(shot.usedAt) === dayOf(usedAt) && enteredAt(shot) > saidAt)),
  );
  return isAnswered
    ? undefined
    : document.zeroings.find((said) => said.isNew && said.rifleId === rifle.id && said.at === at);
}

/**
 * Asks whether the scope was zeroed before a shot of an earlier day, where its owner has only said so since. `then` hears of the word that is
 * true since before this shot.
 */
export function askZeroedBefore(
  dialogs: Pick<Dialogs, 'show'>,
  document: LocalData,
  shot: EarlierShot,
  then: (word?: Zeroing) => void,
): void {
  const word = wordOpenFor(document, shot);
  if (!word) {
    then();
    return;
  }
  const question = {
    title: 'Was the scope zeroed before this shot?',
    message: `On ${dayText(word.saidAt ?? word.at)} you said that it was zeroed. If its scales read 0 at ${shot.rifle.zeroDistanceM} m before you fired this shot, it counts for this zero, and so does all that you shot later.`,
    confirm: 'ZEROED BEFORE',
    cancel: 'ZEROED LATER',
    isCancelFirst: true,
  };
  ask(
    dialogs,
    question,
    () => then(word),
    () => then(),
  );
}
