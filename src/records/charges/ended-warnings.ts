import type { PhonePart } from '../../document/document-part';
import type { DocumentChange } from '../../document/document-store';
import { phoneList } from '../../document/items/item-part';
import type { LocalData } from '../../document/local-data';
import { grouped } from '../../shared/grouped';
import type { Steps } from '../../shared/in-turns';
import { preferStored } from '../../shared/prefer-stored';
import { remembered, rememberedFor } from '../../shared/remembered';
import { membersOf, textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { answerTo, withConfirmed, withUnconfirmed } from '../called-right';
import { isAboveMaximum, knownCharge } from './known-charge';
import { isSold } from './names/made-powders';
import { saidToBePowder } from './names/powder-question';
import { canHaveMaximum, maximumIsFor } from './published/entered-maximum';
import { meantAsBefore } from './published/meant-maximum';
import { type HeldRounds, LOADS, NO_ROUNDS, publishedAfter, type WarnedRounds } from './warned-rounds';

// A maximum goes by names, and names are corrected: an answer at one load may end the warning at another one's box. No warning ends by itself:
// whoever was warned of rounds is asked before that is over.

const SUBJECTS = ['loads', 'batches', 'runs'] as const;

/** Rounds that this phone has warned of, and above what. */
export interface SeenAbove {
  of: (typeof SUBJECTS)[number];
  id: string;
  mostGrains: number;
  /** Which powder their own name for it meant then. */
  meant?: { name: string; powder: string };
}

const isSeenAbove = (stored: unknown): stored is SeenAbove => {
  const { of, id, mostGrains } = membersOf(stored);
  return SUBJECTS.some((each) => each === of) && textOf(id) !== '' && Number.isFinite(mostGrains);
};

export const seenAbove: PhonePart<SeenAbove[]> = phoneList(isSeenAbove);

const keptBy = (of: SeenAbove['of'], warned: WarnedRounds) => (of === 'loads' ? LOADS : warned[of]);

/** It names what counts instead: once that is another one, or none, its owner is asked anew. */
const answerOf = ({ id, mostGrains }: SeenAbove, { recipe, mostGrains: since }: HeldRounds): string =>
  answerTo(
    `Not ${weighed(mostGrains)}, but ${since === undefined ? 'nothing' : weighed(since)} is the most for ${maximumIsFor(recipe)}.`,
    id,
  );

/** As they are by now, if they still hold more than that and nobody has said that it ended. */
function heldNow(seen: SeenAbove, document: LocalData, warned: WarnedRounds): HeldRounds | undefined {
  const held = keptBy(seen.of, warned).now(seen.id, document);
  return held &&
    isAboveMaximum(held.grains, seen.mostGrains) &&
    !document.confirmedChanges.includes(answerOf(seen, held))
    ? held
    : undefined;
}

/** Which powder a label on rounds means by an answer of its owner: what they hold hangs on that, and a jar may be filled again. */
function meantPowder({ recipe }: HeldRounds, document: LocalData): string {
  const { publishedCharges, confirmedChanges } = document;
  const { published } = isSold(recipe.powder) ? {} : knownCharge(recipe, publishedCharges);
  return published && saidToBePowder(recipe.powder, published, confirmedChanges).length > 0
    ? published.powder
    : '';
}

function meantIn(held: HeldRounds, document: LocalData): Pick<SeenAbove, 'meant'> {
  const powder = meantPowder(held, document);
  return powder ? { meant: { name: held.recipe.powder, powder } } : {};
}

/** Which powder may still be in rounds whose own name for it means another one by now. */
const powderThen = ({ meant }: SeenAbove, held: HeldRounds, document: LocalData): string =>
  meant && meant.name === held.recipe.powder && meant.powder !== meantPowder(held, document)
    ? meant.powder
    : '';

/** Rounds from one jar may hold different fillings of it: then each is asked about by itself. */
const askedAlone = ({ id }: SeenAbove): string =>
  answerTo('Other rounds from its jar hold another powder.', id);

/** Of which rounds somebody is warned now, or was. What can't be fired any more is forgotten. */
export function* seenAboveIn(document: LocalData, warned: WarnedRounds): Steps<SeenAbove[]> {
  const seen: SeenAbove[] = [];
  for (const of of SUBJECTS) {
    const kept = keptBy(of, warned);
    const before = document.seenAbove.filter((each) => each.of === of);
    // What isn't read yet tells nothing.
    if (kept === NO_ROUNDS) {
      seen.push(...before);
      continue;
    }
    const above = new Map<string, SeenAbove>();
    for (const held of kept.above(document)) {
      if (held?.mostGrains !== undefined && isAboveMaximum(held.grains, held.mostGrains)) {
        const { id, mostGrains } = held;
        above.set(id, { of, id, mostGrains, ...meantIn(held, document) });
      }
      yield;
    }
    const isLeft = (each: SeenAbove) => !above.has(each.id) && heldNow(each, document, warned);
    seen.push(...before.filter(isLeft), ...above.values());
  }
  return preferStored(document.seenAbove, seen);
}

/** Rounds of which nobody is warned any more, though they are as they were. */
export interface EndedWarning {
  mostGrains: number;
  seen: readonly SeenAbove[];
  held: readonly HeldRounds[];
}

/** What decides of which rounds somebody is warned. */
export const JUDGED_BY = [
  'loads',
  'rifles',
  'components',
  'confirmedChanges',
  'publishedCharges',
  'formerRecords',
  'reloadBatches',
  'chronographSessions',
] as const satisfies (keyof LocalData)[];

const endedIn = rememberedFor<LocalData, (warned: WarnedRounds) => EndedWarning[]>(
  [...JUDGED_BY, 'seenAbove'],
  (document) =>
    remembered((warned) => {
      const ended = document.seenAbove.flatMap((seen) => {
        const held = heldNow(seen, document, warned);
        return held && !held.isWarnedOf ? { seen, held } : [];
      });
      const byAnswer = grouped(ended, ({ seen, held }) => {
        const powder = powderThen(seen, held, document);
        const isAlone = powder !== '' && document.confirmedChanges.includes(askedAlone(seen));
        return `${answerOf({ ...seen, id: '' }, held)} ${powder} ${isAlone ? seen.id : ''}`;
      });
      return [...byAnswer.values()].map((alike) => ({
        mostGrains: alike[0]!.seen.mostGrains,
        seen: alike.map(({ seen }) => seen),
        held: alike.map(({ held }) => held),
      }));
    }),
);

/** All of them: those with the same parts, which were held to the same, are asked about at once. */
export const endedWarnings = (document: LocalData, warned: WarnedRounds): EndedWarning[] =>
  endedIn(document)(warned);

interface EndedAnswer {
  label: string;
  change: DocumentChange;
  /** Which powder that says of boxes that the document doesn't keep. */
  powder?: string;
  /** Nothing is known for these rounds by now: their record says so, and takes what their owner looks up. */
  isToLookUp?: boolean;
}

/** What its owner can say of such rounds. */
export interface SaidOfEnded {
  question: string;
  answers: readonly EndedAnswer[];
  /** Leads to their record, and leaves the question open. */
  look: string;
}

export function saidOfEnded({ mostGrains, seen, held }: EndedWarning, document: LocalData): SaidOfEnded {
  const [{ recipe, mostGrains: since }] = held as [HeldRounds];
  const hasEnded = withConfirmed(seen.map((each, i) => answerOf(each, held[i]!)));
  const most = weighed(mostGrains);
  const begin = [
    'After what was changed, nobody is warned of this any more:',
    ...held.map(({ line }) => `• ${line}`),
    `Until now, ${most} was the most.`,
  ].join('\n');
  const look = 'LOOK AT IT';
  const powder = powderThen(seen[0]!, held[0]!, document);
  if (powder) {
    const asThen: DocumentChange = (before) =>
      held.reduce((changed, { withPowder }) => withPowder?.(powder)(changed) ?? changed, before);
    return {
      question: `${begin} ${recipe.powder} was ${powder} then. Which powder is in these rounds?`,
      answers: [
        { label: powder.toUpperCase(), change: asThen, powder },
        { label: 'ANOTHER ONE', change: hasEnded, isToLookUp: since === undefined },
        ...(seen.length > 1
          ? [{ label: 'NOT ALL THE SAME', change: withConfirmed(seen.map(askedAlone)) }]
          : []),
      ],
      look,
    };
  }
  if (!canHaveMaximum(recipe)) {
    return { question: begin, answers: [{ label: 'I HAVE LOOKED', change: hasEnded }], look };
  }
  if (since !== undefined) {
    return {
      question: `${begin} For ${maximumIsFor(recipe)}, ${weighed(since)} is known. Is it surely that?`,
      answers: [{ label: `YES, ${weighed(since).toUpperCase()} COUNTS`, change: hasEnded }],
      look,
    };
  }
  const before = meantAsBefore(mostGrains, recipe, document);
  return {
    question: `${begin} What does your book give for ${maximumIsFor(recipe)}?`,
    answers: [
      { label: before.label, change: before.enter() },
      { label: 'NOTHING', change: hasEnded },
    ],
    look: 'ANOTHER NUMBER',
  };
}

/**
 * The warnings that have ended since: their owner has read of which rounds, and isn't asked about those again, on no phone. What had ended before
 * was in no list that they read, whatever counts since.
 */
export const withEndRead =
  (before: LocalData, warned: WarnedRounds): DocumentChange =>
  (document) => {
    const keyOf = ({ of, id }: SeenAbove) => `${of} ${id}`;
    const open = new Set(endedWarnings(before, warned).flatMap(({ seen }) => seen.map(keyOf)));
    const ended = endedWarnings(document, warned).flatMap(({ seen, held }) =>
      seen.flatMap((of, i) => (open.has(keyOf(of)) ? [] : answerOf(of, held[i]!))),
    );
    return withConfirmed(ended)(document);
  };

/** A change of which that was read before it is made. */
export const readBefore =
  (change: DocumentChange, warned: WarnedRounds): DocumentChange =>
  (document) =>
    withEndRead(document, warned)(publishedAfter(change, document));

/** "Not 42 gr, but 46 gr is the most for …" */
const OF_ENDED = /: Not .+ is the most for /;

/** What was answered when a warning ended says nothing of the next one, of which the same rounds are warned now. */
export function withoutFormerEnds(seen: readonly SeenAbove[], before: readonly SeenAbove[]): DocumentChange {
  const known = new Set(before.map(({ id }) => id));
  const begins = seen.filter(({ id }) => !known.has(id)).map(({ id }) => answerTo('Not ', id));
  return (document) => {
    const former = document.confirmedChanges.filter(
      (answer) => OF_ENDED.test(answer) && begins.some((begin) => answer.startsWith(begin)),
    );
    return former.length > 0 ? withUnconfirmed(former)(document) : document;
  };
}
