/*
 * Weighs the recorded shots against a calculated solution and decides which misses to report,
 * which last result needs no other clicks, and which result another one contradicts. One long
 * judgement works all of this out together, because each answer depends on the others: a result
 * already told as a miss must not turn up again as a quiet one. The judgement is remembered per
 * document and solution, and the exported functions each pick their part of it. A second memory
 * serves the time before the chronograph sessions are read. The doubt about velocity builds on the
 * finished misses.
 */
import { wholeClicks } from '../../../ballistics/angles';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { unroundedRad } from '../../../ballistics/unrounded';
import type { LocalData } from '../../../document/local-data';
import { isNearlyAt } from '../../../shared/near';
import { isReadLater } from '../../../shared/read-later';
import { rememberedBeside } from '../../../shared/remembered';
import type { ShotResult } from '../../ledger/shot-results';
import { fewShotsText } from '../result-texts';
import { withClickThen } from '../scope/former-setup';
import { zeroedSidewaysAt } from '../zero/last-zeroed';
import { missToldAtZero } from '../zero/zero-of-load';
import { withAirThen } from './air-then';
import {
  againstOthers,
  type ContradictedResult,
  contradictionOfTwo,
  unheardMiss,
  withDoubt,
  withOther,
  withoutTrueOnes,
} from './contradicted-result';
import { knownNow } from './known-now';
import { LEARNED_FROM } from './learned-from';
import { onOneSide } from './one-side';
import {
  besideAlike,
  besideAsked,
  missOfOtherAir,
  OF_FORMER_SCOPE,
  onceZeroedText,
  type QuietMiss,
  quietMissOf,
} from './quiet-miss';
import { repeatedMiss } from './repeated-miss';
import { withRoundThen } from './same-round';
import { sidewaysMiss } from './sideways-miss';
import { isNoGroup, leastToDial, type RepeatedMiss, resultsFor } from './told-miss';
import { unseenWindText } from './unseen-wind';
import { velocityDoubt } from './velocity-doubt';
import { withVelocityOfHits } from './velocity-of-hits';
import { windDialledFor } from './wind-then';

interface JudgedMisses {
  learned: readonly RepeatedMiss[];
  /** The last result here, where it asks for no other clicks. */
  quiet: QuietMiss | null;
  /** The last group here, or the one that tells of these clicks from elsewhere, where another one speaks against it. */
  contradicted: ContradictedResult | null;
  unseenWind: string;
}

/** What the shooter's own results say against a solution. What the load misses at the zero is told with the clicks. */
export const learnedMisses = (document: LocalData, solution: BallisticSolution): readonly RepeatedMiss[] =>
  judgedMisses(document, solution).learned;

export const quietMiss = (document: LocalData, solution: BallisticSolution): QuietMiss | null =>
  judgedMisses(document, solution).quiet;

export const contradictedResult = (
  document: LocalData,
  solution: BallisticSolution,
): ContradictedResult | null => judgedMisses(document, solution).contradicted;

export const unseenWind = (document: LocalData, solution: BallisticSolution): string =>
  judgedMisses(document, solution).unseenWind;

/**
 * Works in stages: collect the misses, drop or weaken those that others speak against, add a group
 * that was not heard, then pick at most one quiet result. The returns at the end are in order of
 * precedence, so moving one changes which reason the shooter is told. An unknown load gives an
 * empty judgement.
 */
function judged(document: LocalData, solution: BallisticSolution, areSessionsRead: boolean): JudgedMisses {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  if (!load) return { learned: [], quiet: null, contradicted: null, unseenWind: '' };
  const now = knownNow(document, solution, load, areSessionsRead);
  const { zero, missingRad, ledger, withSent, ownZero, movedAt, known } = now;
  const { zeroedAt: saidAt, turnedAt: since, zeroThen } = known;
  const repeated = repeatedMiss(ownZero.ledger, solution, load, known);
  // A scope that was knocked is another one sideways, too.
  const knockedSince = known.wasKnocked ? since : repeated?.movedSince;
  // The latest of three moments after which sideways results can be compared. The strings sort by
  // time as long as they are ISO timestamps, and an empty one sorts first, so a scope that was not
  // knocked never wins over a real date.
  const movedSince = [zeroedSidewaysAt(document, solution), knockedSince ?? '', movedAt].sort().at(-1)!;
  const inAnyZero = resultsFor(ledger, solution, load, '');
  // Stays undefined when no sent results were added to the ledger. Otherwise it says whether the
  // shooter has results of their own for this load, in any zero, or relies on the sender's alone.
  const resultsOf = withSent === ledger ? undefined : inAnyZero.length > 0 ? 'both' : 'sender';
  // Elevation and sideways misses are judged apart and then share one list. A miss from the shot
  // already told at the zero is left out, or the same shot would be told twice.
  const misses = [
    repeated && { ...ownZero.asStored(repeated), ...(resultsOf && { resultsOf }) },
    sidewaysMiss(ledger, solution, load, {
      turnedAt: movedSince,
      ...(zero?.state === 'unknown' && { saidAt }),
      addedRad: missingRad.wind,
      isZeroSure: known.isZeroSure,
      wasKnocked: knockedSince !== undefined,
      tellsOfFlight: (shot) => !!zeroThen(shot)?.isSure,
    }),
  ].filter((miss) => miss !== null && miss.shot !== missToldAtZero(zero)?.shot) as RepeatedMiss[];
  // Misses of few shots and of former clicks do not ask for clicks here. They are kept in the full
  // list, since the quiet results below still draw on them.
  const byAll = misses.filter(({ isOfFew, isOfFormerClicks }) => !isOfFew && !isOfFormerClicks);
  const calculatedClicks = wholeClicks(
    unroundedRad(solution).elevation + missingRad.elevation,
    solution.inputs,
  );
  // Compares results from any zero, not just those since the last turn, so two groups can
  // contradict each other across a change of zero.
  const twoApart = contradictionOfTwo(document, inAnyZero.map(ownZero.asStored), now.missedRadOf);
  // Two groups that disagree put every miss in doubt. One for which no doubtful form comes back is
  // dropped by the empty array.
  const heard = twoApart
    ? byAll.flatMap((miss) => withDoubt(miss, twoApart, calculatedClicks, solution) ?? [])
    : byAll;
  const isHere = ({ shot }: ShotResult) => isNearlyAt(shot.target.distanceM, solution.distanceM);
  // Takes a miss of few shots itself, or the later few shots that another miss carries along. It
  // must have a known shot count and have been shot at about this distance.
  const ofFew = misses
    .flatMap((miss) => (miss.isOfFew && !miss.isOfFormerClicks ? miss : (miss.laterOfFew ?? [])))
    .find((miss) => miss.observation.group.shotCount !== null && isHere(miss));
  const results = resultsFor(withSent, solution, load, since);
  // The first match counts as the last result, so this rests on the order in which the results are
  // listed.
  const last = results.find(isHere);
  const teller = heard.find(({ turret, isUntold }) => turret === 'elevation' && !isUntold);
  const isAsking = ({ turret, neededClicks }: RepeatedMiss) =>
    turret === 'elevation' && neededClicks !== null;
  const asked = heard.find(isAsking);
  // When no elevation miss asks for clicks, the calculated ones stand, including what the load
  // misses at the zero.
  const toDial = asked?.neededClicks ? leastToDial(asked.neededClicks, asked.side) : calculatedClicks;
  const ownHere = resultsFor(ownZero.ledger, solution, load, since).filter(isHere);
  const lastGroup = ownHere.find((result) => !isNoGroup(result));
  const contradictedHere = lastGroup && withOther(document, ownZero.asStored(lastGroup));
  // A contradicted group from this distance comes first, then the miss that tells of the
  // elevation, and last the two groups that disagree.
  const shown = contradictedHere ?? withOther(document, teller) ?? twoApart;
  const contradicted = shown && withoutTrueOnes(document, shown);
  // A shot or two that no chance sends there may be the first to tell of a knocked scope.
  const fewAgainst = ownHere
    .slice(0, 1)
    .find((result) => isNoGroup(result) && againstOthers(document, ownZero.asStored(result)));
  // Far off and alone, a group changes the clicks only partly.
  const isPartlyHeard = heard.some(({ isPartly, shot }) => isPartly && shot.id === lastGroup?.shot.id);
  // The last group here speaks against the clicks if it is contradicted, if two groups disagree,
  // or if it was heard in part. Without such a group, the newest result of a shot or two may take
  // its place.
  const against = ((contradictedHere || twoApart || isPartlyHeard) && lastGroup) || fewAgainst;
  const unheard = against && unheardMiss(ownZero.ledger, against, solution, missingRad.elevation, toDial);
  // What a group asks for where it was shot is told once.
  const isOther = ({ shot, isUnconfirmed }: RepeatedMiss) => !isUnconfirmed || shot.id !== unheard?.shot.id;
  // Shots from before the last sideways move were fired with another wind zero, so today's missing
  // wind does not belong to them.
  const withMissingWind = (miss: RepeatedMiss): RepeatedMiss =>
    miss.shot.usedAt > movedSince ? { ...miss, missingWindRad: missingRad.wind } : miss;
  const learned = (unheard ? [...heard.filter(isOther), ownZero.asStored(unheard)] : heard).map(
    withMissingWind,
  );
  const told = {
    learned,
    contradicted,
    unseenWind: unseenWindText(solution, inAnyZero, asked !== undefined),
  };
  const isWindAsked = misses.some(({ turret }) => turret === 'wind');
  // Wind dialled wrongly explains the last result before anything else does, unless a sideways
  // miss already asks for wind.
  const ofWind = last && !isWindAsked ? windDialledFor(last, solution, missingRad.wind) : '';
  if (last && ofWind) return { ...told, quiet: { ...last, why: ofWind, isWindWrong: true } };
  if (ofFew && ofFew.shot !== unheard?.shot)
    return { ...told, quiet: { ...ofFew, why: fewShotsText(ofFew) } };
  // Why it asks for nothing would be told beside the solution alone.
  if (last && contradicted?.shot === last.shot) return { ...told, quiet: null };
  // Everything already told elsewhere. If the last result is among it, nothing quiet is added.
  const toldResults = [...learned, ...learned.map(({ laterOfFew }) => laterOfFew), missToldAtZero(zero)];
  const isTold = toldResults.some((each) => each && each.shot === last?.shot);
  if (last) {
    const quiet = isTold ? null : quietMissOf(last, solution, { missingRad });
    const alike = onOneSide(resultsFor(ledger, solution, load, movedSince), missingRad.wind);
    const beside = quiet && besideAlike(quiet, alike, solution.inputs.zeroDistanceM);
    return { ...told, quiet: beside && asked ? besideAsked(beside, toDial) : beside };
  }
  // From here on there is no result at this distance since the last turn, so the remaining reasons
  // come from older clicks, another zero or other distances.
  if (repeated?.isOfFormerClicks) return { ...told, quiet: { ...repeated, why: OF_FORMER_SCOPE } };
  const isZeroAwaited = !known.isZeroSure && learned.length === 0;
  // Judges again as if the zero were sure. If that would ask for clicks, the shooter hears what
  // awaits them once the rifle is zeroed.
  const awaiting =
    isZeroAwaited && repeatedMiss(ownZero.ledger, solution, load, { ...known, isZeroSure: true });
  if (awaiting && awaiting.neededClicks !== null && !awaiting.isUnconfirmed)
    return { ...told, quiet: { ...ownZero.asStored(awaiting), why: onceZeroedText(awaiting, solution) } };
  const ofFormerZero = learned.length === 0 && resultsFor(withSent, solution, load, '').find(isHere);
  if (ofFormerZero) {
    // A shot fired after the zero was stated, yet before the turn, may or may not belong to the
    // former zero. An earlier one surely does.
    const turned = ofFormerZero.shot.usedAt > saidAt ? 'perhaps' : 'surely';
    return { ...told, quiet: quietMissOf(ofFormerZero, solution, { turned }) };
  }
  const elsewhere = repeated ? undefined : results.find((result) => !isNoGroup(result));
  return { ...told, quiet: elsewhere ? missOfOtherAir(elsewhere, solution, missingRad) : null };
}

/**
 * Each flag has its own memory, so a judgement made before the sessions were read is not handed
 * out afterwards.
 */
const judgedOnce = (areSessionsRead: boolean) =>
  rememberedBeside<LocalData, BallisticSolution, JudgedMisses>(LEARNED_FROM, (document, solution) => {
    const { learned, quiet, contradicted, unseenWind } = judged(document, solution, areSessionsRead);
    const load = document.loads.find(({ id }) => id === solution.loadId);
    // Adds what held when the shot was fired: its clicks first, then the air, then the round. This
    // comes after the judging, which works on the results as stored.
    const withThen = <Result extends ShotResult>(result: Result) =>
      withRoundThen(withAirThen(withClickThen(result, solution.inputs), solution), load);
    return {
      learned: learned.map(withThen),
      quiet: quiet && withThen(quiet),
      contradicted: contradicted && {
        ...withThen(contradicted),
        other: contradicted.other && withThen(contradicted.other),
      },
      unseenWind,
    };
  });

const [withoutSessions, withSessions] = [judgedOnce(false), judgedOnce(true)];

/** The first screen doesn't wait for years of sessions: until they are read, a shot may have had either velocity. */
const judgedMisses = (document: LocalData, solution: BallisticSolution): JudgedMisses =>
  (isReadLater(document.chronographSessions) ? withoutSessions : withSessions)(document, solution);

/** Whether a wrong velocity may be behind that miss: none makes the same one everywhere. */
export const doubtOfMiss = rememberedBeside(
  LEARNED_FROM,
  (document: LocalData, solution: BallisticSolution) => {
    const misses = learnedMisses(document, solution);
    // A miss of another zero says nothing about velocity, so the first elevation miss of this zero
    // counts.
    const miss = misses.find(({ turret, isOfOtherZero }) => turret === 'elevation' && !isOfOtherZero);
    return miss && !miss.everywhere
      ? withVelocityOfHits(document, solution, velocityDoubt(document, miss.shot.id))
      : null;
  },
);
