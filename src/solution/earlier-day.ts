import {
  asEnteredFor,
  createDefaultEnvironmentProvenance,
  type EnvironmentProvenance,
  unmeasured,
} from '../ballistics/environment/provenance';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { timeOfEarlierShot } from '../calibration/ledger/ledger-time';
import type { UsedSolutionSnapshot } from '../calibration/ledger/ledger-types';
import { isMistake, lastOfDay } from '../calibration/ledger/standing-shots';
import { conditionsText, windOfShot } from '../calibration/shots/shot-texts';
import type { LocalData } from '../document/local-data';
import type { LoadProfile } from '../records/record-types';
import { withFormerBarrel } from '../records/rifle/barrel';
import { barrelNames } from '../records/rifle/barrel-words';
import { mountedAt } from '../records/rifle/mounted';
import { withScopeThen } from '../records/rifle/mounted-then';
import { markedClickText } from '../records/rifle/scope-click';
import type { Box } from '../records/rounds/boxes';
import { formerRoundText, withFormerRecipe } from '../records/rounds/former-recipes';
import { enteredAt, isOnlyDayKnown } from '../records/shot-time';
import { notThereText } from '../reloading/book/boxes';
import { isReadLater } from '../shared/read-later';
import { localDateOnly } from '../shared/times';
import { withChosenUnits } from '../shared/units-in-text';
import type { Choice } from '../ui/ChoiceRow';
import { boxChoices, boxOfShot } from './box-of-shot';
import { clickChoices, clickThatDay, hadScopeOfNow, withClickThatDay } from './former-clicks';
import { solvedFor, zeroChoices, zeroThatDay } from './zero-that-day';

// A shot of an earlier day was fired with the barrel, the rounds and the air of that day.

type Pair = Pick<UsedSolutionSnapshot, 'rifle' | 'load'>;

/** What may have been another one on that day. */
export const DAY_FACTS = ['zero', 'click', 'barrel', 'recipe', 'weather'] as const;
export type DayFact = (typeof DAY_FACTS)[number];

/** What the shooter has chosen of it. */
export type SaidOfDay = Partial<Record<DayFact, string>>;

export interface FactOfDay {
  key: DayFact;
  label: string;
  value: string;
  choices: readonly Choice[];
  /** What it was on each day on which nobody is asked for it. */
  now?: string;
}

/** What each was before, the latest last. Their times tell when a change was written down, which may be years after it. */
const FORMERS = {
  barrel: ({ rifle }: Pair) => rifle.formerBarrels ?? [],
  recipe: ({ load }: Pair) => load.formerRecipes ?? [],
};

type Changed = keyof typeof FORMERS;

const isOfPair = {
  barrel: (one: Pair, other: Pair) => one.rifle.id === other.rifle.id,
  recipe: (one: Pair, other: Pair) => one.load.id === other.load.id,
};

const writtenBy = (pair: Pair, key: Changed, at: string): number =>
  FORMERS[key](pair).filter(({ until }) => until <= at).length;

/** How many changes had surely come by then: those written down, and those that an earlier shot was fired after. */
function changesBy({ calibration }: LocalData, pair: Pair, key: Changed, at: string): number {
  const formersOf = FORMERS[key];
  if (formersOf(pair).length === 0) return 0;
  const counts = calibration.shotEvents.flatMap(({ id, usedAt, snapshot }) => {
    if (usedAt > at || !isOfPair[key](snapshot, pair) || isMistake(calibration, id)) return [];
    const formers = formersOf(snapshot);
    // Earlier releases kept a shot of an earlier day with what was there on the day of its entry.
    return formers.every(({ until }) => until <= usedAt) ? formers.length : [];
  });
  return Math.min(formersOf(pair).length, Math.max(writtenBy(pair, key, at), ...counts));
}

/** What was surely gone by then is no choice, also where it was chosen for another day. */
function chosenOf(document: LocalData, pair: Pair, key: Changed, at: string, said: SaidOfDay): number {
  const chosen = Number(said[key] || undefined);
  return chosen >= writtenBy(pair, key, at) ? chosen : changesBy(document, pair, key, at);
}

/** Those before the one of that time. Each was gone by then, whenever that was written down. */
const goneBy = <Former extends { until: string }>(formers: readonly Former[], count: number, at: string) =>
  formers.slice(0, count).map((each) => (each.until > at ? { ...each, until: at } : each));

/** Rifle and load as they were at that time. */
export function pairThen(
  document: LocalData,
  pair: Pair,
  at: string,
  said: SaidOfDay,
): Pair & { fromBox?: Box } {
  const [barrels, recipes] = [FORMERS.barrel(pair), FORMERS.recipe(pair)];
  const barrel = chosenOf(document, pair, 'barrel', at, said);
  const box = boxOfShot(document, pair, at, said.recipe);
  const recipe = chosenOf(document, pair, 'recipe', at, said);
  const { [barrel]: formerBarrel } = barrels;
  const rounds = box ?? recipes[recipe];
  const day = localDateOnly(new Date(at));
  const isOfNow = !formerBarrel && hadScopeOfNow(document, day, said.click);
  const own = formerBarrel ? withFormerBarrel(pair.rifle, formerBarrel, at) : pair.rifle;
  const rifle = isOfNow ? own : mountedAt(own, at);
  const load = rounds ? withFormerRecipe(pair.load, rounds) : pair.load;
  const sighted = {
    ...withScopeThen(withClickThatDay(document, rifle, day, said.click), at, pair.rifle),
    zeroDistanceM: zeroThatDay(document, pair.rifle, at, said.zero),
  };
  return {
    rifle: barrels.length > 0 ? { ...sighted, formerBarrels: goneBy(barrels, barrel, at) } : sighted,
    load: recipes.length > 0 ? { ...load, formerRecipes: goneBy(recipes, recipe, at) } : load,
    fromBox: box,
  };
}

export const UNKNOWN = 'unknown';
const CALCULATED = 'calculated';

const isAirTypedSince = (
  { environmentProvenance: { fields } }: Pick<LocalData, 'environmentProvenance'>,
  at: string,
): boolean =>
  [fields.temperatureC, fields.pressureHpa].some(
    ({ source, updatedAt }) => source === 'manual' && updatedAt > at,
  );

const AIR = ['temperatureC', 'pressureHpa', 'humidityPct'] as const;

/** What stands there is today's weather, unless another shot of that day was said to have had the same. */
function weatherOf({ calibration, lastSolution }: LocalData, at: string, said: SaidOfDay): string {
  if (said.weather) return said.weather;
  const now = lastSolution?.inputs?.environment;
  const ofDay = lastOfDay(calibration, at, ({ unmeasured }) => unmeasured?.examples.length === 0);
  const isOfDay = ofDay && AIR.every((field) => ofDay.snapshot.environment[field] === now?.[field]);
  return isOfDay ? CALCULATED : UNKNOWN;
}

/** Whoever types the air once they have said the day, and calculates with it, means that day's. */
export const withAirTyped = (document: LocalData, said: SaidOfDay | undefined, saidAt: string) =>
  !said?.weather && isAirTypedSince(document, saidAt) ? { ...said, weather: CALCULATED } : said;

/** Whether air that somebody has typed is left out of the shot, and nobody has said that it is another day's. */
export function isTypedAirLeftOut(document: LocalData, day: string, said: SaidOfDay): boolean {
  const { calibration } = document;
  const last = calibration.shotEvents.findLast(isOnlyDayKnown);
  return (
    !said.weather &&
    weatherOf(document, timeOfEarlierShot(calibration, day), said) === UNKNOWN &&
    isAirTypedSince(document, last ? enteredAt(last) : '')
  );
}

const weatherText = ({ settings }: LocalData, { inputs: { environment } }: BallisticSolution): string =>
  withChosenUnits(
    [conditionsText({ ...environment, shotAngleDeg: 0 }), windOfShot({ ...environment })]
      .filter(Boolean)
      .join(' · '),
    settings,
  );

/** Where the conditions come from, once a shot of that day was recorded in them. */
export const provenanceAfter = (
  document: LocalData,
  at: string,
  { said, written }: { said: SaidOfDay; written?: string },
): EnvironmentProvenance =>
  weatherOf(document, at, said) === CALCULATED
    ? asEnteredFor(document.environmentProvenance, written ? undefined : at)
    : document.environmentProvenance;

/** What nobody knows of the air and wind of that day. */
export const unmeasuredThatDay = (document: LocalData, at: string, said: SaidOfDay) =>
  weatherOf(document, at, said) === CALCULATED
    ? { examples: [], outdated: [] }
    : unmeasured({ environment: document.environment, provenance: createDefaultEnvironmentProvenance() });

/** What may have been changed by then: those that were surely gone are no choice. */
function changedFact(
  document: LocalData,
  pair: Pair,
  at: string,
  said: SaidOfDay,
  { key, label, texts }: { key: Changed; label: string; texts: readonly string[] },
): FactOfDay[] {
  const own = texts.map((text, i) => ({
    value: `${i}`,
    label: `${i < texts.length - 1 ? 'Former' : 'As now'}: ${text}`,
  }));
  const isOfRounds = key === 'recipe';
  const choices = [
    ...own.slice(writtenBy(pair, key, at)),
    ...(isOfRounds ? boxChoices(document, pair, at) : []),
  ];
  const box = isOfRounds ? boxOfShot(document, pair, at, said.recipe) : undefined;
  const value = box?.id ?? `${chosenOf(document, pair, key, at, said)}`;
  return choices.length > 1 ? [{ key, label, value, choices, now: `${texts.length - 1}` }] : [];
}

/** Why the box that was chosen isn’t the one of that shot; empty where it may be. */
export function boxNotThere(
  document: LocalData,
  { loadId }: BallisticSolution,
  day: string,
  { recipe = '' }: SaidOfDay,
): string {
  const load = document.loads.find(({ id }) => id === loadId);
  return load && !isReadLater(document.reloadBatches) ? notThereText(load, recipe, day, document) : '';
}

/** The rounds of a shot, where they may be others than its load has. */
export const roundsFact = (
  document: LocalData,
  pair: Pair,
  at: string,
  said: SaidOfDay,
  label = 'Rounds that day',
): FactOfDay[] =>
  changedFact(document, pair, at, said, { key: 'recipe', label, texts: recipeTexts(pair.load) });

/** What is calculated now, counted from the zero of that day and in its clicks. */
export function solutionThatDay(
  document: LocalData,
  solution: BallisticSolution,
  day: string,
  { zero, click }: SaidOfDay,
): BallisticSolution {
  const rifle = document.rifles.find(({ id }) => id === solution.rifleId);
  const at = timeOfEarlierShot(document.calibration, day);
  if (!rifle) return solution;
  const zeroDistanceM = zeroThatDay(document, rifle, at, zero);
  return solvedFor(document, solution, {
    ...withClickThatDay(document, solution.inputs, day, click),
    zeroDistanceM,
  });
}

/** Whether another barrel may have been on of which nobody has told: a rifle is entered as it is now. */
export const isBarrelOpen = (document: LocalData, solution: BallisticSolution, day: string): boolean =>
  document.rifles.some(
    ({ id, createdAt, formerBarrels = [] }) =>
      id === solution.rifleId &&
      formerBarrels.length === 0 &&
      timeOfEarlierShot(document.calibration, day) < createdAt,
  );

/** What the shot will be kept with, as far as it may be another one than today's. */
export function factsOfDay(
  document: LocalData,
  solution: BallisticSolution,
  day: string,
  said: SaidOfDay,
): FactOfDay[] {
  const { rifleId, loadId } = solution;
  const rifle = document.rifles.find(({ id }) => id === rifleId);
  const load = document.loads.find(({ id }) => id === loadId);
  if (!rifle || !load) return [];
  const pair = { rifle, load };
  const at = timeOfEarlierShot(document.calibration, day);
  const click = clickThatDay(document, day);
  return [
    {
      key: 'zero',
      label: 'Zero distance that day',
      value: `${zeroThatDay(document, rifle, at, said.zero)}`,
      choices: zeroChoices(document, rifle),
    },
    ...(click
      ? [
          {
            key: 'click' as const,
            label: 'One click that day',
            value: said.click ?? click.known ?? '',
            choices: clickChoices(click),
            now: markedClickText(click.now),
          },
        ]
      : []),
    ...changedFact(document, pair, at, said, {
      ...{ key: 'barrel', label: 'Barrel that day' },
      texts: barrelNames(rifle, document),
    }),
    ...roundsFact(document, pair, at, said),
    {
      key: 'weather',
      label: 'Weather that day',
      value: weatherOf(document, at, said),
      choices: [
        { value: UNKNOWN, label: 'Not known' },
        {
          value: CALCULATED,
          label: `As calculated: ${weatherText(document, solution)}`,
        },
      ],
    },
  ];
}

/** Each beside the next one: only what tells them apart is named. */
function recipeTexts(load: LoadProfile): string[] {
  const all = [...(load.formerRecipes ?? []), load];
  return all.map((each, i) => formerRoundText(each, all[i + 1] ?? all[i - 1] ?? each) || 'not written down');
}
