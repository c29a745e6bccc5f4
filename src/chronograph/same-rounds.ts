import { remembered, rememberedText } from '../shared/remembered';
import { textOf } from '../shared/stored-values';
import { datesMeant } from '../ui/form/typed-date';
import type { LabradarShot } from './labradar/labradar-types';
import type { EvidenceSession } from './session/evidence-session';

// One session leaves its chronograph in many files: in another unit, with a note, or only a part of it. What was measured tells its
// rounds, not the text around them.

/** Day and time are as the device writes them, or empty. */
export type FiredRound = Pick<LabradarShot, 'date' | 'time' | 'v0Fps'>;

type Rounds = readonly FiredRound[];

/** Where only velocities are known. */
export const untimedRounds = (velocitiesFps: readonly number[]): Rounds =>
  velocitiesFps.map((v0Fps) => ({ date: '', time: '', v0Fps }));

/** All of a session's rounds; of an unknown chronograph's, only the velocities. */
export function firedRounds({
  labradarImport,
  garminShotViewImport,
  facts,
  rawVelocitiesFps = [],
}: Pick<EvidenceSession, 'labradarImport' | 'garminShotViewImport' | 'facts' | 'rawVelocitiesFps'>): Rounds {
  if (labradarImport?.shots) return labradarImport.shots;
  const date = textOf(facts?.firedOn);
  return (
    garminShotViewImport?.rounds?.map(({ time, velocityFps: v0Fps }) => ({ date, time, v0Fps })) ??
    untimedRounds(rawVelocitiesFps)
  );
}

/** One file has whole feet, and the other one tenths of a metre. */
const ROUNDED_BY_FPS = 0.7;
/** Without times, only velocities to the tenth tell some rounds from others. */
const TENTHS_ROUNDED_BY_FPS = 0.25;

const isAlike = ({ v0Fps: a }: FiredRound, { v0Fps: b }: FiredRound, roundedBy: number): boolean =>
  a === null || b === null || Math.abs(a - b) <= roundedBy;

const isTimed = ([first]: Rounds): boolean => Boolean(first?.date && first.time);

/** The days that a file's date can mean, whatever has written it; its own words where it means none. */
const daysMeant = rememberedText((date) => {
  const days = datesMeant(date).map((each) => each.slice(0, DAY.length));
  return days.length > 0 ? [...new Set(days)] : [date];
});
const DAY = '2000-01-01';
const timeMeant = rememberedText((time) => datesMeant(`${DAY} ${time}`)[0]?.slice(DAY.length).trim() ?? time);

/** Some files name a time beside their day: that of their first round. */
const momentsOf = ({ date, time }: FiredRound): string[] =>
  daysMeant(date).map((day) => `${day} ${timeMeant(time)}`);

const placesByMoment = remembered((rounds: Rounds): ReadonlyMap<string, readonly number[]> => {
  const places = new Map<string, number[]>();
  for (const [place, round] of rounds.entries()) {
    for (const moment of momentsOf(round)) places.set(moment, [...(places.get(moment) ?? []), place]);
  }
  return places;
});

/** Where the shorter series of velocities begins in the longer one; -1 where it doesn't stand there. */
function seriesIn(longer: Rounds, shorter: Rounds): number {
  // One velocity alone is soon like another one.
  const isOne = shorter.length === 1;
  if (shorter.length === 0 || (isOne && longer.length > 1)) return -1;
  const roundedBy = isOne ? 0 : TENTHS_ROUNDED_BY_FPS;
  const starts = Array.from({ length: longer.length - shorter.length + 1 }, (_, start) => start);
  return (
    starts.find((start) => shorter.every((round, i) => isAlike(round, longer[start + i]!, roundedBy))) ?? -1
  );
}

type Measured = Parameters<typeof firedRounds>[0] & Pick<EvidenceSession, 'acceptedVelocitiesFps'>;

/** A phone that was away for a season meets hundreds of sessions, each of which is held against all others. */
const roundsOnce = remembered((session: Measured) => firedRounds(session));
const daysOf = remembered((rounds: Rounds) => [
  ...new Set(rounds.flatMap(({ date }) => (date ? daysMeant(date) : []))),
]);
const areOfOtherDays = (days: readonly string[], others: readonly string[]): boolean =>
  days.length > 0 && others.length > 0 && !days.some((day) => others.includes(day));

/** Whether a round of one session counts in another one, too: who shares a file out to two loads leaves out the rest in each. */
export function isCountedTwice(one: Measured, other: Measured): boolean {
  const [rounds, others] = [roundsOnce(one), roundsOnce(other)];
  if (areOfOtherDays(daysOf(rounds), daysOf(others))) return false;
  const counts = ({ acceptedVelocitiesFps = [] }: Measured, { v0Fps }: FiredRound) =>
    v0Fps !== null && acceptedVelocitiesFps.includes(v0Fps);
  return placesAmong(others, rounds).some(
    (place, i) => place !== null && counts(one, rounds[i]!) && counts(other, others[place]!),
  );
}

/** Whether nothing was fired before that round, and nothing after it. */
function turnsAround(rounds: Rounds, place: number): { isFirst: boolean; isLast: boolean } {
  const moments = rounds.map((round) => momentsOf(round)[0]!);
  const own = moments[place]!;
  return { isFirst: moments.every((each) => each >= own), isLast: moments.every((each) => each <= own) };
}

/**
 * A clock that began anew gives several sessions the same times, and then one round of each may be alike. Where both have other rounds before
 * it, or after it, they aren't the same ones.
 */
function isByChance(others: Rounds, rounds: Rounds, places: readonly (number | null)[]): boolean {
  const shared = places.findIndex((place) => place !== null);
  if (shared < 0 || places.some((place, i) => place !== null && i !== shared)) return false;
  // Each file has its own way to write a day.
  const turns = [turnsAround(rounds, shared), turnsAround(others, places[shared]!)];
  return turns.every(({ isFirst }) => !isFirst) || turns.every(({ isLast }) => !isLast);
}

/** Which of the others each round is; null for one that isn't among them. */
export function placesAmong(others: Rounds, rounds: Rounds): (number | null)[] {
  if (isTimed(others) && isTimed(rounds)) {
    const taken = new Set<number>();
    const places = rounds.map((round) => {
      const place = momentsOf(round)
        .flatMap((moment) => placesByMoment(others).get(moment) ?? [])
        .find((each) => !taken.has(each) && isAlike(round, others[each]!, ROUNDED_BY_FPS));
      if (place === undefined) return null;
      taken.add(place);
      return place;
    });
    return isByChance(others, rounds, places) ? rounds.map(() => null) : places;
  }
  if (areOfOtherDays(daysOf(rounds), daysOf(others))) return rounds.map(() => null);
  const isPart = rounds.length <= others.length;
  const start = isPart ? seriesIn(others, rounds) : seriesIn(rounds, others);
  return rounds.map((_, i) => {
    const place = isPart ? i + start : i - start;
    return start >= 0 && place >= 0 && place < others.length ? place : null;
  });
}
