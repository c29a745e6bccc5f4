import { textOf } from '../../../shared/stored-values';
import { localTimeText } from '../../../shared/times';
import { spaced } from '../../../shared/words';
import type { DevelopmentRevision, DevelopmentStep } from '../records/plan-types';
import { type DevelopmentQuantity, developmentQuantityLabel } from '../values/quantity';
import { firingOrderOf } from './firing-order';
import { pointPowder, saysOwnCharges } from './plan-powders';
import { powderText } from './powder';
import { limitsText } from './published-limits';
import { isBought, recipeCharge } from './recipe-charge';
import { RECIPE_MEASURES, RECIPE_TEXTS } from './recipe-parts';
import { isSameChargeOpen } from './same-charge';

/** What the owner reads of a revision. */
type Content = Pick<DevelopmentRevision, 'fixedRecipe' | 'safetyEnvelope' | 'steps'>;

/** One thing that two revisions of a plan say differently. */
export interface RevisionDifference {
  /** "1. Charge ladder, point 6". */
  label: string;
  one: string;
  other: string;
}

type Named = Pick<DevelopmentRevision, 'revisionNumber' | 'createdAt'>;

/** "revision 3". Two phones may both have made a third one: then its time tells it from the other. */
export const revisionName = ({ revisionNumber, createdAt }: Named, beside?: Named): string =>
  `revision ${revisionNumber}${revisionNumber === beside?.revisionNumber ? ` (saved ${localTimeText(createdAt)})` : ''}`;

/** The same in a list that may have both. */
export const revisionNameAmong = (revision: Named, all: readonly Named[]): string =>
  revisionName(
    revision,
    all.find((other) => other !== revision && other.revisionNumber === revision.revisionNumber),
  );

/** The same for "41.5" and "41,50". What isn't a value yet reads as it was typed. */
const quantityText = (quantity: DevelopmentQuantity | null, fallback?: unknown): string =>
  developmentQuantityLabel(
    quantity && { ...quantity, enteredText: quantity.canonicalDecimal || quantity.enteredText },
    fallback,
  );

type Line<Told> = readonly [label: string, show: (told: Told) => string];

/** What a charge hangs on. */
const LOAD_LINES: readonly Line<Content>[] = [
  ['Powder', ({ fixedRecipe }) => powderText(fixedRecipe)],
  [
    'Powder charge',
    (plan) => (isBought(plan) ? 'Factory ammunition' : quantityText(recipeCharge(plan.fixedRecipe))),
  ],
  ['Published start', ({ safetyEnvelope }) => quantityText(safetyEnvelope.publishedStartCharge)],
  ['Published maximum', ({ safetyEnvelope }) => quantityText(safetyEnvelope.publishedMaxCharge)],
];

const OTHER_LINES: readonly Line<Content>[] = [
  ['Workflow steps', ({ steps }) => steps.map(numbered).join(' · ')],
  ...RECIPE_TEXTS.filter(([member]) => !['powderManufacturer', 'powderName'].includes(member)).map(
    ([member, name]): Line<Content> => [name, ({ fixedRecipe }) => fixedRecipe[member]],
  ),
  ...RECIPE_MEASURES.map(
    ({ name, quantity, number, unit }): Line<Content> => [
      name,
      ({ fixedRecipe }) =>
        quantityText(fixedRecipe[quantity], textOf(fixedRecipe[number]) && `${fixedRecipe[number]} ${unit}`),
    ],
  ),
  ['Published source / edition / page', ({ safetyEnvelope }) => safetyEnvelope.publishedDataReference],
];

const STEP_LINES: readonly Line<DevelopmentStep>[] = [
  ['shots', ({ testPoints }) => shotsText(testPoints.map(({ shotsPlanned }) => shotsPlanned))],
  ['variable', ({ variable, customVariable }) => customVariable || spaced(variable)],
  [
    'powder charge',
    (step) => {
      if (step.variable === 'powder_charge_grains') return 'The values';
      if (saysOwnCharges(step)) return 'At each test point';
      return isSameChargeOpen(step) ? 'Not said yet' : 'That of the recipe';
    },
  ],
  [
    'bullets seated to',
    ({ seated }) => (seated ? `${seated.semantic.toUpperCase()} ${quantityText(seated)}` : ''),
  ],
  ['method', ({ kind }) => spaced(kind)],
  ['firing order', ({ testPoints, firingOrder }) => spaced(firingOrderOf(testPoints, firingOrder))],
  ['candidate rule', ({ analysisRule }) => spaced(analysisRule.strategy)],
  ['instructions', ({ instructions }) => instructions],
  [
    'point notes',
    ({ testPoints }) =>
      testPoints.flatMap(({ notes }, i) => (notes?.trim() ? `Point ${i + 1}: ${notes}` : [])).join(' · '),
  ],
];

const numbered = ({ name }: Pick<DevelopmentStep, 'name'>, place: number): string => `${place + 1}. ${name}`;

const shotsText = (shots: readonly number[]): string =>
  new Set(shots).size === 1 ? `${shots[0]} per point` : shots.join(' · ');

/** What each point varies, with the powder that it has of its own: "N 140, 41 gr, published 38 gr to 43 gr". */
const valuesOf = (step: DevelopmentStep): string[] =>
  step.testPoints.map((point) => {
    const { charge, name, ...limits } = pointPowder(step, point);
    const powder = saysOwnCharges(step)
      ? [
          `${quantityText(charge) || 'charge not said'}${step.variable === 'powder' ? '' : ` ${name}`}`.trim(),
          limitsText(limits) && `published ${limitsText(limits)}`,
        ]
      : [];
    const value = quantityText(point.quantity, point.value) || 'Nothing entered';
    return [value, ...powder].filter(Boolean).join(', ');
  });

const ladderText = (values: readonly string[]): string => values.join(' · ') || 'No test points';

/** So many points are told one by one. Where more of them moved, the whole ladder is easier to compare. */
const FEW = 2;

type Steps = readonly DevelopmentStep[];

/** The same steps in another revision, in the order of these. Where two phones have added one, each has given it an id of its own. */
export function sameSteps(steps: Steps, others: Steps): (DevelopmentStep | undefined)[] {
  const added = others.filter(({ id }) => steps.every((step) => step.id !== id));
  return steps.map((step) => {
    const same = others.find(({ id }) => id === step.id);
    const place = added.findIndex(({ name, variable }) => name === step.name && variable === step.variable);
    return same ?? (place < 0 ? undefined : added.splice(place, 1)[0]);
  });
}

/** What the owner must know before choosing between two revisions, the weightiest first. */
export function revisionDifferences(one: Content, other: Content): RevisionDifference[] {
  const others = sameSteps(one.steps, other.steps);
  const pairs = one.steps.map((step, place) => ({
    name: numbered(step, place),
    step,
    same: others[place],
  }));
  return [
    ...linesThatDiffer(LOAD_LINES, one, other),
    ...pairs.flatMap(({ name, step, same }) =>
      same
        ? valuesThatDiffer(name, valuesOf(step), valuesOf(same))
        : { label: name, one: ladderText(valuesOf(step)), other: 'Not in this version' },
    ),
    ...other.steps.flatMap((step, place) => {
      if (others.includes(step)) return [];
      return { label: numbered(step, place), one: 'Not in this version', other: ladderText(valuesOf(step)) };
    }),
    ...pairs.flatMap(({ name, step, same }) =>
      same ? linesThatDiffer(STEP_LINES, step, same, `${name}, `) : [],
    ),
    ...linesThatDiffer(OTHER_LINES, one, other),
  ];
}

/** So many changes are told one by one. */
const FEW_CHANGES = 6;

/** What a later revision says otherwise, a line for each thing. */
export function changeLines(before: Content & Titled, after: Content & Titled, few = FEW_CHANGES): string[] {
  const title = { label: 'Plan title', one: before.title, other: after.title };
  const differences = [
    ...(before.title === after.title ? [] : [title]),
    ...revisionDifferences(before, after),
  ];
  const lines = differences
    .slice(0, few)
    .map(({ label, one, other }) => `${label}: ${other} in place of ${one}`);
  if (differences.length > few) lines.push(`and ${differences.length - few} more`);
  return lines.length > 0 ? lines : ['details only'];
}

/** The same beneath a sentence. */
export const changedLines = (intro: string, before: Content & Titled, after: Content & Titled): string =>
  [intro, ...changeLines(before, after).map((line) => `• ${line}`)].join('\n');

type Titled = Pick<DevelopmentRevision, 'title'>;

function linesThatDiffer<Told>(
  lines: readonly Line<Told>[],
  one: Told,
  other: Told,
  of = '',
): RevisionDifference[] {
  const shown = (show: Line<Told>[1], told: Told) => textOf(show(told)).trim() || 'Nothing entered';
  return lines
    .map(([label, show]) => ({ label: of + label, one: shown(show, one), other: shown(show, other) }))
    .filter((difference) => difference.one !== difference.other);
}

function valuesThatDiffer(
  name: string,
  one: readonly string[],
  other: readonly string[],
): RevisionDifference[] {
  const points = one.map((value, i) => ({
    label: `${name}, point ${i + 1}`,
    one: value,
    other: other[i] ?? '',
  }));
  const moved = points.filter((point) => point.one !== point.other);
  if (one.length === other.length && moved.length <= FEW) return moved;
  return [{ label: `${name}, test points`, one: ladderText(one), other: ladderText(other) }];
}
