import type { LocalData } from '../../document/local-data';
import { membersOf, textOf } from '../../shared/stored-values';
import { isOtherWeight } from '../parts/bullet-names';
import { editedBatch } from '../parts/made-with';
import { isNextLot } from '../parts/part-questions';
import { bulletOf, isOtherPart, isSurelyCalled } from '../parts/surely-called';
import type { LoadProfile } from '../record-types';
import { firingsIn } from './fired-brass';

// A batch that says no part of its own has that of its load, and goes on to have it once that gets another one.

export const PARTS = ['powder', 'bullet', 'primer', 'brass'] as const;
type Part = (typeof PARTS)[number];
export type PartsOfLoad = Pick<LoadProfile, Part | 'bulletWeightGrains'>;

type Parts = Partial<PartsOfLoad>;

const textsOf = (part: Part, ...made: [Parts, Parts]) =>
  made.map((each) => textOf(each[part]).trim()) as [string, string];

/** The parts that really are others, and not only called otherwise, or the next lot. What either doesn't say may be the same. */
export const otherParts = (one: Parts, other: Parts): Part[] =>
  otherPartsOrLots(one, other).filter(
    (part) =>
      !isNextLot(...textsOf(part, one, other)) ||
      (part === 'bullet' && isOtherWeight(bulletOf(one), bulletOf(other))),
  );

/** The same with those of which only the lot is another one: a lot that is recalled is looked for in boxes. */
export const otherPartsOrLots = (one: Parts, other: Parts): Part[] =>
  PARTS.filter((part) => isOtherPart(part, one, other));

/** Whether nobody has said what rounds got there: when they were logged, neither did their load. What that says since is no word on them. */
export function isUnsaid(batch: object, part: Part): boolean {
  const { [part]: own, loadSaid } = membersOf(batch);
  return !own && membersOf(loadSaid)[part] === '';
}

/** The same where nobody has to know it. Powder and bullet decide how much of a charge is safe: rounds stay with the first that were named. */
export const isLeftOpen = (batch: object, part: string): boolean =>
  (part === 'primer' || part === 'brass') && isUnsaid(batch, part);

/** A new lot is no other part, and yet not in the rounds; nor are cases that were fired once more. A load that is gone says nothing. */
const saidAnew = (before: PartsOfLoad, now: PartsOfLoad | undefined) => [
  ...PARTS.filter(
    (part) =>
      !now ||
      !isSurelyCalled(part, before[part], now[part], now.bulletWeightGrains) ||
      (part === 'brass' && firingsIn(before.brass) !== firingsIn(now.brass)),
  ),
  ...(before.bulletWeightGrains === now?.bulletWeightGrains ? [] : (['bulletWeightGrains'] as const)),
];

/**
 * The document after a load was changed or deleted, with what was in its rounds until then. `before` is the load as it was. Where only its
 * record was wrong, the batches say so by then.
 */
export function withRoundsAsLoaded(document: LocalData, before: LoadProfile | undefined): LocalData {
  const now = document.loads.find(({ id }) => id === before?.id);
  if (!before) return document;
  const others = saidAnew(before, now).flatMap((part) =>
    before[part] ? [[part, before[part]] as const] : [],
  );
  if (others.length === 0) return document;
  const reloadBatches = document.reloadBatches.map((batch) => {
    const { loadId, ...says } = membersOf(batch);
    const unsaid =
      textOf(loadId) === before.id ? others.filter(([part]) => !says[part] && !isLeftOpen(batch, part)) : [];
    return unsaid.length > 0 ? editedBatch({ ...batch, ...Object.fromEntries(unsaid) }) : batch;
  });
  return { ...document, reloadBatches };
}
