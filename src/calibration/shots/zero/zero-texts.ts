import { dialText } from '../../../ballistics/dial-text';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { radToCentre } from '../../../ballistics/missing-at-zero';
import { isPersonalItemVisible } from '../../../document/items/lifecycle';
import type { LocalData } from '../../../document/local-data';
import { nameAmong } from '../../../records/names/name-among';
import type { ZeroOfFile } from '../../../records/profiles/told-of-profile';
import type { LoadProfile, RifleProfile } from '../../../records/record-types';
import { scopePartOf } from '../../../records/rifle/mounted';
import { drivenOf } from '../../../records/rounds/former-recipes';
import { whenFiredText } from '../../../records/shot-time';
import { dayText } from '../../../shared/times';
import { distanceText } from '../../../shared/units';
import { withChosenUnits } from '../../../shared/units-in-text';
import { counted, listed } from '../../../shared/words';
import { disputedResults, type ShotResult } from '../../ledger/shot-results';
import { doubtOfMiss } from '../learned/learned-miss';
import { isOfKnock } from '../learned/velocity-doubt';
import { hitText, missText } from '../result-texts';
import { shotsByRifle } from '../scope/shown-scope';
import type { ZeroedPair } from '../scope/sighting';
import { whereShot } from '../shot-texts';
import type { MissBesideOther, MissSinceKnock } from './beside-other-load';
import type { HitAtZero } from './found-at-zero';
import { isScopeLoose } from './places';
import { zeroAgain } from './said-by-result';
import type { SentMiss } from './sent-zero';
import { toldZero } from './told-zero';
import { wasTurnedWrongWay } from './turned-wrong-way';
import { type ZeroOfLoad, zeroOfLoad } from './zero-of-load';
import type { ZeroResult } from './zero-results';
import type { SeenTurn } from './zeroing';

/** What the shooter must know of the zero that clicks count from; empty where the load hits there. */
export const zeroText = (document: LocalData, solution: ZeroedPair): string =>
  textOf(document, solution, toldZero(document, solution));

/** The same beside news that tell already what this load itself has done farther away, with the way to the zero. */
export function zeroTextBesideNews(document: LocalData, solution: BallisticSolution): string {
  const zero = toldZero(document, solution);
  const turn = zero && 'turn' in zero ? zero.turn : undefined;
  const doubt = turn?.isFarther && isWith(solution, turn.result) ? doubtOfMiss(document, solution) : null;
  return textOf(document, solution, doubt && isOfKnock(doubt) ? zeroOfLoad(document, solution) : zero);
}

const textOf = (document: LocalData, solution: ZeroedPair, zero: ZeroOfLoad | null): string =>
  zero && zero.state !== 'hits'
    ? withChosenUnits(doubtText(document, solution, zero), document.settings)
    : '';

const isWith = ({ loadId }: Pick<ZeroedPair, 'loadId'>, { shot }: ShotResult): boolean =>
  shot.snapshot.load.id === loadId;

/** Whether the scope was put on or knocked since anybody knew of a zero, or turned by a result that was mistyped: until it is zeroed, no clicks are worth anything. */
export function isZeroLost(document: LocalData, solution: ZeroedPair): boolean {
  const zero = toldZero(document, solution);
  if (zero?.state === 'misses') return !!zero.turn;
  return (
    zero?.state === 'unknown' &&
    zero.hitting.length === 0 &&
    (!!zero.ended?.isRemounted ||
      !!zero.isSaidByWrong ||
      zero.zeroedOn !== undefined ||
      !!zero.turn?.isKnocked ||
      !!zero.otherMiss ||
      loadsToNameAtZero(document, solution).length > 0)
  );
}

/**
 * The loads of which one is that of a zero at another distance than before, where nobody has said which: each hits elsewhere there. Empty
 * where that is known, or only one was ever shot.
 */
export function loadsToNameAtZero(document: LocalData, solution: ZeroedPair): readonly LoadProfile[] {
  const zero = zeroOfLoad(document, solution);
  if (zero?.state !== 'unknown' || zero.hitting.length > 0 || !zero.ended?.isElsewhere) return [];
  const shots = shotsByRifle(document.calibration.shotEvents).get(solution.rifleId) ?? [];
  const shot = new Set(shots.map(({ snapshot }) => snapshot.load.id));
  const loads = document.loads.filter((load) => shot.has(load.id) && isPersonalItemVisible(load));
  return loads.length > 1 ? loads : [];
}

/** Whether the scope is zeroed with another load, and only that tells where this one hits. */
export function isZeroOfOther(document: LocalData, solution: ZeroedPair): boolean {
  const zero = toldZero(document, solution);
  if (zero?.state === 'misses') {
    const { result, word } = zero;
    return 'knocked' in result ? result.isUnseen : 'zeroedWith' in result && !word;
  }
  return zero?.state === 'unknown' && zero.hitting.length > 0;
}

/** Whether only a dial tells that its miss at the zero still holds, which clicks have in them: the scope may have been zeroed since. */
export function isMissOnlyDialled(document: LocalData, solution: ZeroedPair): boolean {
  const zero = toldZero(document, solution);
  return (
    zero?.state === 'misses' && !zero.word && !zero.isKnownBefore && !zero.besideLoad && !!zero.dialledSince
  );
}

/** Where clicks begin. With a load that misses at the zero, its miss there is told with them, and mustn't count twice. */
export function countFromText(document: LocalData, solution: ZeroedPair): string {
  const zero = distanceText(solution.inputs.zeroDistanceM, document.settings);
  return toldZero(document, solution)?.state === 'misses'
    ? `Count from 0 on the turrets’ scales, not from where this load hits at ${zero}.`
    : `Count from your ${zero} zero, not from the turret’s stop.`;
}

/** "hit on 30 December", "hit within 1 click on 30 December": no more than was seen or said. */
export function zeroHitText(document: LocalData, solution: ZeroedPair): string {
  const zero = toldZero(document, solution);
  if (zero?.state !== 'hits') return '';
  return zero.isSaid ? `hits by your word of ${dayText(zero.since)}` : `${seenHit(zero)} ${whenHit(zero)}`;
}

/** "on 30 December", "in spring '22" */
export const whenHit = ({ since, result }: HitAtZero): string =>
  result ? whenFiredText(result.shot) : `on ${dayText(since)}`;

function seenHit({ result }: HitAtZero): string {
  const besideClicks = Object.values(result?.missingClicks.besideMiss ?? {}).map(Math.abs);
  const most = Math.max(0, ...besideClicks);
  return most > 0 ? `hit within ${counted(most, 'click')}` : 'hit';
}

function doubtText(
  document: LocalData,
  solution: ZeroedPair,
  zero: Exclude<ZeroOfLoad, { state: 'hits' }>,
): string {
  const { zeroDistanceM } = solution.inputs;
  if (zero.state === 'misses') {
    const { result, word, besideLoad, hitUntil, dialledSince, turn } = zero;
    const open =
      'shot' in result && wasTurnedWrongWay(document, result)
        ? `${TURNED_WRONG_WAY} Zeroed since?`
        : dialledSince
          ? `By what you dialled and hit at ${dialledSince.shot.target.distanceM} m ${whenFiredText(dialledSince.shot)}, the scope wasn’t zeroed since. Was it?`
          : hitUntil
            ? looseText(document, solution) ||
              'It had hit before: the scope may have been knocked, or zeroed otherwise.'
            : 'Zeroed since?';
    const kept = besideLoad && besideLoadText(document, solution);
    const since = word ? 'By your word, not zeroed since.' : kept || open;
    const told = `${missAtZeroText(document, solution, result)} ${since}`;
    return turn ? `${told} ${turnText(document, turn)}` : told;
  }
  if (zero.inOpenWind) return `${missText(zero.inOpenWind, true)} The wind wasn’t measured.`;
  if (zero.isSaidByWrong) return zeroAgain(zeroDistanceM);
  if (zero.sent?.text) return `By its sender: ${zero.sent.text} Zeroed since?`;
  const loadName = loadNameIn(document, solution);
  const change = changeSinceZeroed(zero);
  const { hit, turn, missedBefore, otherMiss, hitting, ended } = zero;
  if (missedBefore && turn) return `${missText(missedBefore, true)} ${turnText(document, turn)}`;
  if (hit && (turn || change)) {
    const { since, isSaid, distanceM } = hit;
    const known = isSaid
      ? `By your word of ${dayText(since)}, ${loadName} hits at ${distanceM} m.`
      : `${loadName} ${seenHit(hit)} at ${distanceM} m ${whenHit(hit)}.`;
    return `${known} ${turn ? turnText(document, turn) : `Since then, ${change}.`}`;
  }
  return [
    ended?.miss && missText(ended.miss, true),
    `The ${zeroDistanceM} m zero is ${confirmedWith(document, hitting)}not confirmed with ${loadName}${change && ` since ${change}`}.`,
    otherMiss &&
      `${missText(otherMiss, true)} That was with ${loadOfShot(document, otherMiss)}: the scope may be off.`,
    turn?.isKnocked && knockedText(document, turn),
  ]
    .filter(Boolean)
    .join(' ');
}

/** Whoever shoots a second load keeps the zero of the first one. Empty where that isn’t known, or this one hits there, too. */
export function besideLoadText(document: LocalData, solution: ZeroedPair): string {
  const zero = zeroOfLoad(document, solution);
  if (zero?.state !== 'misses' || !zero.besideLoad) return '';
  const { elevation, wind } = zero.result.missingClicks;
  const other = nameAmong('load', zero.besideLoad, document);
  return `The scope is zeroed with ${other}: leave it as it is. ${loadNameIn(document, solution)} needs ${dialText(elevation, wind)} at ${solution.inputs.zeroDistanceM} m, and its clicks make up for that at every distance.`;
}

function changeSinceZeroed({
  zeroedOn,
  isOtherRound,
  ended,
  hit,
}: Extract<ZeroOfLoad, { state: 'unknown' }>): string {
  if (zeroedOn && zeroedOn.at > (hit?.at ?? '')) {
    const { name, at, how, isWithoutIt } = zeroedOn;
    const done = `${scopeThere(isWithoutIt)} was ${how} on ${name}`;
    return how === 'zeroed' ? done : `${done} on ${dayText(at)}`;
  }
  if (isOtherRound) return 'its recipe was changed';
  return ended?.change ?? '';
}

/** While both rifles have it by their records, there may be two. */
const scopeThere = (isWithoutIt: boolean): string => (isWithoutIt ? 'the scope' : 'a scope of this name');

/** What was shot since, from which only the shooter knows whether the scope was turned. */
function turnText(document: LocalData, turn: SeenTurn): string {
  const { missed, result, isKnocked } = turn;
  if (isKnocked) return `Since then ${knockedText(document, turn)}`;
  const { rifles } = document;
  const { rifle } = result.shot.snapshot;
  if (!missed) {
    const there = rifles.find(({ id }) => id === rifle.id) ?? rifle;
    const scope = scopeThere(scopePartOf(there) !== scopePartOf(rifle));
    return `Since then, ${scope} was shot on ${there.name} ${whenFiredText(result.shot)}.`;
  }
  const [first, then] = [missed, result].map(({ shot }) => whenFiredText(shot));
  const [before, after] = [missed, result].map(
    (each: ShotResult) => `${hitText(each, true)} at ${whereShot(each.shot)}`,
  );
  const day = first === then ? '' : ` ${first}`;
  return `With ${loadOfShot(document, result)}, ${before}${day}, then ${after} ${then}. Zeroed since?`;
}

const MISSES_THERE = ', which had hit there, misses';

/** What speaks for a knock, and whether a scope that was turned the wrong way explains it. */
function knockedText(document: LocalData, turn: SeenTurn): string {
  const { result, isFarther } = turn;
  const missed = isFarther
    ? ` went elsewhere than calculated at ${result.shot.target.distanceM} m`
    : MISSES_THERE;
  const cause = wasTurnedWrongWay(document, result)
    ? TURNED_WRONG_WAY
    : looseText(document, result.shot.snapshot.calculation, isFarther) || 'The scope may have been knocked.';
  return `${missedText(document, result, missed)} ${cause}`;
}

const missedText = (document: LocalData, result: ShotResult, missed: string): string =>
  `${loadOfShot(document, result)}${missed}: ${hitText(result, true)} ${whenFiredText(result.shot)}.`;

/** Whoever doesn’t hear that turns the next clicks the wrong way, too. */
export const TURNED_WRONG_WAY =
  'The miss before has doubled: the scope was turned the wrong way, or knocked.';

/** Whoever zeroes a loose scope again and again loses a box each time. Empty where a knock is as likely. */
export const looseText = (...scope: Parameters<typeof isScopeLoose>): string =>
  isScopeLoose(...scope)
    ? 'The scope is off again: before you zero it once more, check the screws of its rings and base.'
    : '';

function loadOfShot(document: LocalData, { shot }: ShotResult): string {
  const { load } = shot.snapshot;
  const now = document.loads.find(({ id }) => id === load.id);
  return now ? nameAmong('load', now, document) : load.name;
}

export function missAtZeroText(
  document: LocalData,
  solution: ZeroedPair,
  miss: ZeroResult | SentMiss | MissBesideOther | MissSinceKnock,
): string {
  if ('shot' in miss) return missText(miss, true);
  if ('knocked' in miss) return sinceKnockText(document, solution, miss);
  return 'zeroedWith' in miss ? besideOtherText(document, solution, miss) : `By its sender: ${miss.text}`;
}

/** A knock moves all loads by one angle. */
function sinceKnockText(
  document: LocalData,
  solution: ZeroedPair,
  { knocked, missingClicks: { elevation, wind }, isUnseen }: MissSinceKnock,
): string {
  const zero = `${solution.inputs.zeroDistanceM} m`;
  const loadName = loadNameIn(document, solution);
  const asOther = isUnseen ? `, if it hits where ${loadOfShot(document, knocked)} does` : '';
  return `At ${zero}, ${missedText(document, knocked, MISSES_THERE)} By that, ${loadName} needs ${dialText(elevation, wind)} there${asOther}.`;
}

function besideOtherText(
  document: LocalData,
  solution: ZeroedPair,
  { zeroedWith, missingClicks: { elevation, wind } }: MissBesideOther,
): string {
  const other = loadNameIn(document, { loadId: zeroedWith });
  return `The scope was turned to zero it with ${other}. By that, ${loadNameIn(document, solution)} needs ${dialText(elevation, wind)} at ${solution.inputs.zeroDistanceM} m.`;
}

/**
 * What whoever gets a rifle and load in a file must know of their zero; undefined where that is in doubt here, too. Without a text, nobody has
 * said or seen anything of it, and the clicks go by a load that hits there.
 */
export function zeroToSend(
  document: LocalData,
  rifle: RifleProfile,
  load: LoadProfile,
): ZeroOfFile | undefined {
  const pair = { rifleId: rifle.id, loadId: load.id, inputs: rifle };
  const zero = toldZero(document, pair);
  const round = drivenOf(load);
  const result = zero && 'result' in zero ? zero.result : undefined;
  const shown = result && 'shot' in result ? result.shot : undefined;
  // Its sender has to say first which of two phones was right.
  if (shown && disputedResults(document.calibration).some(({ shot }) => shot.id === shown.id))
    return undefined;
  if (!zero) return { text: '', round };
  if (zero.state === 'hits') return { text: hitSentence(load.name, zero), round };
  if (zero.state === 'unknown' && zero.sent?.isHit) return { text: zero.sent.text, round };
  if (zero.state !== 'misses') return undefined;
  return {
    text: 'text' in zero.result ? zero.result.text : missAtZeroText(document, pair, zero.result),
    missingRad: radToCentre(zero.result.missingClicks),
    round,
  };
}

const hitSentence = (loadName: string, hit: HitAtZero): string =>
  `${loadName} ${hit.isSaid ? `hits by its owner’s word of ${dayText(hit.since)}` : `${seenHit(hit)} ${whenHit(hit)}`}, at ${hit.distanceM} m.`;

export const loadNameIn = (
  { loads }: Pick<LocalData, 'loads'>,
  { loadId }: Pick<ZeroedPair, 'loadId'>,
): string => loads.find(({ id }) => id === loadId)?.name ?? '';

const confirmedWith = (document: LocalData, hitting: readonly LoadProfile[]): string =>
  hitting.length > 0 ? `that of ${listed(hitting.map((load) => nameAmong('load', load, document)))}, ` : '';
