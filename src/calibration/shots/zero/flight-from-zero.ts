import { isHitAtZero } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import type { RifleProfile } from '../../../records/record-types';
import { stillHasBarrel } from '../../../records/rifle/barrel';
import { hasStillScope, isScopeShared, scopePartOf } from '../../../records/rifle/mounted';
import { markedClick } from '../../../records/rifle/scope-click';
import { isSameClick } from '../../../records/rifle/sight';
import { isRecord, membersOf, numberOrNull, textOf } from '../../../shared/stored-values';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { flightLedger } from '../flight-ledger';
import type { FormerScope } from '../learned/accounts';
import { isOfSender } from '../learned/of-sender';
import { isSameLoad } from '../learned/same-round';
import { smallerIfWrong } from '../scope/other-click';
import { isSameSighting, sightingThen } from '../scope/sighting';
import { remountedWithLoad } from './ended-zero';
import { wasOnlyLoad } from './first-load';
import { isSaidByWrong } from './said-by-result';
import { saysSentHit } from './sent-zero';
import { knownZeroings, type Zeroed } from './shown-zeroings';
import { EVER, lastZeroResult } from './zero-results';
import { byTime, isSaidOf, scalesSet, timesSet, type Zeroing } from './zeroing';

export interface FormerZero {
  /** The same for all that was shot between two zeroings, or changes of what the zero rests on. */
  at: string;
  /** The load was known to hit there. */
  isSure: boolean;
  /** What it missed by there, as the clicks tell by which the scope was turned since; undefined where nobody knows them. */
  missedThereRad?: number;
  formerScope?: FormerScope;
}

type Held = Zeroed & Pick<LocalData, 'loads'>;

/**
 * A rifle is first zeroed with its only load, whether anybody says so or not, unless its scope may have come with the zero of another
 * one. Until somebody speaks of the next zero, that may be the same one by another name.
 */
function neededNoWord(document: Held, { snapshot: { rifle, load }, usedAt }: UsedSolutionShotEvent): boolean {
  const isNext = ({ isNew, rifleId, at }: Zeroing) => isNew && rifleId === rifle.id && at > usedAt;
  return (
    (load.verified || wasOnlyLoad(document, { rifleId: rifle.id, loadId: load.id })) &&
    document.zeroings.some(isNext) &&
    !isScopeShared(document.rifles, rifle)
  );
}

/**
 * The zero that this shot counted from: what a load missed by beyond what it did there is its flight's, whatever became of the scope
 * since. Null with another barrel, which gives it another flight.
 */
export function formerZero(document: Held, shot: UsedSolutionShotEvent): FormerZero | null {
  const { rifle, load, calculation } = shot.snapshot;
  const now = document.rifles.find(({ id }) => id === rifle.id);
  if (!now || !stillHasBarrel(rifle, now)) return null;
  const sent = isOfSender(shot) && formerZeroOfSender(document, shot);
  if (sent) return { ...sent, formerScope: formerScopeOf(shot, now) };
  const sighting = sightingThen(shot.snapshot);
  const allWords = knownZeroings(document)
    .flatMap((word) => [...(word.replaced ?? []), word])
    .sort(byTime);
  const words = allWords.filter(({ at }) => at < shot.usedAt);
  const turnedAt = scalesSet(words, rifle)?.at ?? '';
  const lastOfLoad = (isThen: (at: string) => boolean) =>
    lastZeroResult(
      flightLedger(document),
      rifle.id,
      sighting,
      (each) => isThen(each.usedAt) && isSameLoad(each, shot),
    );
  const result = lastOfLoad((at) => at > turnedAt && at < shot.usedAt);
  const isOfThisZero = (said: Zeroing) =>
    said.rifleId === rifle.id &&
    (isSaidOf(said, load) || (isOfSender(shot) && saysSentHit(said, load))) &&
    said.at >= turnedAt &&
    isSameSighting(said, sighting);
  const nextTurnedAt = timesSet(allWords, rifle).find(({ at }) => at > shot.usedAt)?.at ?? EVER;
  /** What missed there before anybody turned the scope was hardly zeroed with it. */
  const missedUntilTurned = () => {
    const later = lastOfLoad((at) => at >= shot.usedAt && at < nextTurnedAt);
    return !!later && !isHitAtZero(later.missingClicks);
  };
  const known = words.findLast((said) => isOfThisZero(said) && said.at > (result?.shot.usedAt ?? ''));
  // Many say only after the first shots that the load hits there.
  const saidLater = () =>
    missedUntilTurned()
      ? undefined
      : allWords.find((said) => said.at > shot.usedAt && said.at < nextTurnedAt && isOfThisZero(said));
  const word = known ?? (result ? undefined : saidLater());
  const isSure = word
    ? !isSaidByWrong(document.calibration, word)
    : result
      ? isHitAtZero(result.missingClicks)
      : turnedAt === '' &&
        !remountedWithLoad(document.loads, rifle) &&
        neededNoWord(document, shot) &&
        !missedUntilTurned();
  /** It had hit there, and was knocked by then: what was shot before counts from another zero. */
  const wasKnocked = () => {
    let last = lastOfLoad((at) => at > turnedAt && at <= shot.usedAt);
    const isMissing = !!last && !isHitAtZero(last.missingClicks);
    while (last && !isHitAtZero(last.missingClicks)) {
      const { usedAt } = last.shot;
      last = lastOfLoad((at) => at > turnedAt && at < usedAt);
    }
    return isMissing && !!last;
  };
  const isKnocked = wasKnocked();
  // Put back, a barrel or scope sits a little elsewhere, also where nobody has said anything of its zero.
  return {
    at: `${turnedAt} ${rifle.remountedAt ?? ''} ${calculation.inputs.zeroDistanceM}${isKnocked ? ' knocked' : ''}`,
    isSure: isSure && !isKnocked,
    formerScope: formerScopeOf(shot, now),
  };
}

/** What its sender knew of the former zero that a result counted from; undefined for one from the zero that the rifle came with. */
function formerZeroOfSender(
  { dopeRecords }: Held,
  { id }: UsedSolutionShotEvent,
): Omit<FormerZero, 'formerScope'> | undefined {
  const { zeroThen } = membersOf(dopeRecords.find((record) => record.id === id)?.firedFor);
  if (!isRecord(zeroThen)) return undefined;
  const missedThereRad = numberOrNull(zeroThen.missedThereRad) ?? undefined;
  return { at: textOf(zeroThen.at), isSure: zeroThen.isSure === true, missedThereRad };
}

/** Undefined for the scope of now, and for one whose clicks somebody has measured: these are in no doubt. */
function formerScopeOf(
  { snapshot: { rifle }, actualInitialDial: dial }: UsedSolutionShotEvent,
  now: RifleProfile,
): FormerScope | undefined {
  const isOn = hasStillScope(rifle, now) && isSameClick(dial, now);
  if (isOn || markedClick(dial) !== dial.clickValue) return undefined;
  return {
    id: [scopePartOf(rifle) ?? rifle.scope, dial.clickValue, dial.clickUnit].join(),
    smallerBy: smallerIfWrong(dial),
  };
}
