import { createStore } from 'zustand/vanilla';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { type Made, mayBeFiredIn } from '../../records/cartridges/load-fit';
import { greaterOf, nobodyKnows } from '../../records/charges/held-rounds';
import { publishedWhereFired } from '../../records/charges/published/rifle-maxima';
import type { HeldRounds, RoundsKept } from '../../records/charges/warned-rounds';
import { cautionsBesideCharge, firingCautions, type LoadCaution } from '../../records/load-cautions';
import { formerLoad, linkedName } from '../../records/names/former-records';
import { editedBatch } from '../../records/parts/made-with';
import type { LoadProfile } from '../../records/record-types';
import type { Box } from '../../records/rounds/boxes';
import { isOtherRound } from '../../records/rounds/former-recipes';
import { grouped } from '../../shared/grouped';
import { isReadLater } from '../../shared/read-later';
import { remembered, rememberedBeside } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { localDateOnly } from '../../shared/times';
import { listed } from '../../shared/words';
import type { Choice } from '../../ui/ChoiceRow';
import type { ReloadBatchRow } from '../batch/batch-row';
import { knownForRounds } from '../batch/known-rounds';
import { areRoundsSpent } from '../batch/spent-rounds';
import { batchRows, findBatchRow } from '../batch/stored-batches';
import { batchNotice, type Danger, dangerOf, notedAtBatch, tooMuchInShort } from '../editor/batch-notices';
import { heldIn, isUnknown } from '../editor/held-powder';
import { otherBoxesBy } from './boxes';
import { batchName } from './card-texts';
import { withWaitingSheets } from './waiting-sheets';

// Whoever fires takes rounds out of a box. What is in there counts, whatever their load has by now.

/** What speaks against firing the rounds at hand. */
export interface RoundsCaution extends LoadCaution {
  /** Where it is told of a box, and not of the load. */
  batchId?: string;
  /** All boxes of which it is told at once, and above what. */
  batchIds?: readonly string[];
  title?: string;
  /** The runs of load development whose boxes it is told of. */
  runIds?: readonly string[];
  /** The rounds being fired are others: it is told wherever boxes are, and not of the next shot. */
  isBeside?: boolean;
}

/** What speaks against boxes of load development that may be fired with the rifle in use. It tells that itself. */
export const createRunBoxes = () =>
  createStore<{
    cautionsFor: (inUse: Made) => readonly RoundsCaution[];
    /** To the boxes of a run. */
    open: (runId: string) => void;
  }>(() => ({ cautionsFor: () => [], open() {} }));

/** Boxes of one run of load development that hold too much, with a line for each. */
export interface RunAbove {
  id: string;
  plan: string;
  lines: readonly string[];
  /** The gravest of them. */
  danger: 'above' | 'perhaps above';
}

export function cautionsOfRuns(all: readonly RunAbove[]): RoundsCaution[] {
  return [...grouped(all, ({ danger }) => danger)].map(([danger, runs]) => {
    const { look, lineOf, titleOf } = TOLD[danger];
    const plans = [...new Set(runs.map(({ plan }) => `“${plan}”`))];
    return {
      ...look,
      runIds: runs.map(({ id }) => id),
      title: titleOf('these boxes'),
      line: lineOf(`boxes of ${inShort(plans, 'plans')}`),
      message: [
        ...plans.map((plan) =>
          [
            `Boxes of ${plan}:`,
            ...runs.flatMap((run) => (`“${run.plan}”` === plan ? run.lines.map((line) => `• ${line}`) : [])),
          ].join('\n'),
        ),
        danger === 'above'
          ? 'Once they are taken apart, press NO ROUNDS LEFT there.'
          : 'Say there what they hold before you fire them.',
      ].join('\n\n'),
    };
  });
}

/** What each box is judged by: every key that is typed elsewhere makes a new document, and every batch that is logged. */
const JUDGED_BY = [
  'loads',
  'publishedCharges',
  'formerRecords',
  'components',
  'confirmedChanges',
] as const satisfies (keyof LocalData)[];

const dangerAt = rememberedBeside<LocalData, ReloadBatchRow, Danger | undefined>(JUDGED_BY, (document, row) =>
  dangerOf(row, document),
);

const boxesByLoad = remembered((reloadBatches: LocalData['reloadBatches']) =>
  grouped(batchRows({ reloadBatches }), ({ loadId }) => loadId),
);

type InUse = Pick<LoadProfile, 'rifleId'>;

/** What boxes are held to where this rifle fires them: they may have been loaded for one that takes more. */
const whereFired = (document: LocalData, { rifleId }: InUse): LocalData => ({
  ...document,
  publishedCharges: publishedWhereFired(document.publishedCharges, rifleId),
});

/** Why boxes are not to be fired, as that is told of them. */
interface ToldDanger {
  look: Pick<RoundsCaution, 'onPaper' | 'aloud'>;
  lineOf(boxes: string): string;
  titleOf(boxes: string): string;
}

const dontFire = (boxes: string): string => `Don’t fire ${boxes}`;
const COMPARE = { onPaper: 'COMPARE THEIR CHARGE FIRST', aloud: { doubt: 'load' } } as const;

const TOLD: Readonly<Record<Danger | 'another', ToldDanger>> = {
  above: {
    look: { onPaper: 'ABOVE THE MAXIMUM', aloud: { doubt: 'box above maximum' } },
    lineOf: (boxes) => `More powder than the maximum is in ${boxes}.`,
    titleOf: dontFire,
  },
  'perhaps above': {
    look: COMPARE,
    lineOf: (boxes) => `More powder than the maximum may be in ${boxes}.`,
    titleOf: (boxes) => `What is in ${boxes}?`,
  },
  unknown: {
    look: { onPaper: 'CHARGE NOT KNOWN', aloud: { doubt: 'load' } },
    lineOf: nobodyKnows,
    titleOf: dontFire,
  },
  'whose maximum': {
    look: COMPARE,
    lineOf: (boxes) => `Say whether the published maximum is for what is in ${boxes}.`,
    titleOf: (boxes) => `Whose maximum is it for ${boxes}?`,
  },
  another: {
    look: { onPaper: 'CHECK THESE ROUNDS', aloud: { doubt: 'load' } },
    lineOf: (boxes) => `A warning stands at ${boxes}.`,
    titleOf: dontFire,
  },
};

const nameOf = (row: ReloadBatchRow, document: LocalData): string => `“${batchName(row, document)}”`;

/** What fits in a second line beside the clicks. */
const LONGEST_NAMES = 60;

/** Their names as far as there is room for them. */
function inShort(names: readonly string[], what: string): string {
  const all = listed(names);
  return names.length === 1 || all.length <= LONGEST_NAMES ? all : `${names.length} ${what}`;
}

/** What speaks against firing the rounds of one box: the same as stands at its batch. */
export function cautionOfBox(batchId: string, inUse: InUse, known: LocalData): RoundsCaution | undefined {
  const document = whereFired(known, inUse);
  const row = findBatchRow(document, batchId);
  const message = row && batchNotice(row, document);
  if (!message) return undefined;
  const { look, lineOf } = TOLD[dangerAt(document, row) ?? 'another'];
  return { ...look, batchId, message, line: lineOf(nameOf(row, document)) };
}

interface BoxAbove {
  id: string;
  loadId: string;
  name: string;
  /** "“August” of “Match load”: 42.4 gr", where another load's. */
  told: string;
  /** What says that this is too much. */
  said: string;
  danger: Danger;
}

/**
 * The boxes that hold too much, or nobody knows how much, and that may be fired with the rifle in use. One whose record was put away may still
 * stand on the shelf.
 */
const boxesAbove = rememberedBeside<LocalData, Made & Partial<Pick<LoadProfile, 'id'>>, BoxAbove[]>(
  [...JUDGED_BY, 'rifles', 'reloadBatches', 'chronographSessions', 'settings', 'reloadPhotoDrafts'],
  (document, inUse) => {
    const { rifles, loads, publishedCharges, reloadBatches } = withWaitingSheets(document);
    const isFitting = mayBeFiredIn(inUse, rifles);
    const isJudged = (row: ReloadBatchRow) => publishedCharges.length > 0 || isUnknown(row);
    return [...boxesByLoad(reloadBatches)].flatMap(([loadId, rows]) => {
      const madeFor = loads.find(({ id }) => id === loadId) ?? formerLoad(document, loadId);
      if (!madeFor) return [];
      return rows.filter(isJudged).flatMap((row) => {
        // Its load may be for another cartridge by now.
        const cartridge = textOf(row.cartridge) || madeFor.cartridge;
        const fits = isFitting(madeFor) || isFitting({ ...madeFor, cartridge });
        // Most boxes of years are fired: what is written of those keeps nobody waiting.
        const danger = !fits || areRoundsSpent(row, document) ? undefined : dangerAt(document, row);
        if (!danger) return [];
        const name = nameOf(row, document);
        const { held: charge, said } = tooMuchInShort(row, document);
        const ofLoad = loadId === inUse.id ? '' : ` of “${linkedName(document, 'load', loadId)}”`;
        const told = `${name}${ofLoad}: ${charge}`;
        return { id: row.id, loadId, name, told, said, danger };
      });
    });
  },
);

const cautionsOfBoxes = (boxes: readonly BoxAbove[]): RoundsCaution[] =>
  [...grouped(boxes, ({ danger }) => danger)].map(([danger, alike]) => {
    const { look, lineOf, titleOf } = TOLD[danger];
    const message = [...grouped(alike, ({ said }) => said)]
      .map(([said, each]) => [said, ...each.map(({ told }) => `• ${told}`)].join('\n'))
      .join('\n\n');
    const [{ id, name }] = alike as [BoxAbove];
    return {
      ...{ ...look, batchId: id, batchIds: alike.map((box) => box.id), message },
      title: titleOf(alike.length === 1 ? name : `these ${alike.length} boxes`),
      line: lineOf(
        inShort(
          alike.map((box) => box.name),
          'boxes',
        ),
      ),
    };
  });

function heldByBatch(row: ReloadBatchRow, document: LocalData): HeldRounds | undefined {
  const { published, of } = knownForRounds(row, document);
  return (
    of && {
      id: row.id,
      line: `The batch ${nameOf(row, document)}: ${tooMuchInShort(row, document).held}`,
      grains: greaterOf(
        heldIn(row).grains,
        ...notedAtBatch(document, row).map(({ held }) => held.heldGrains),
      ),
      recipe: of.recipe,
      mostGrains: published?.mostGrains,
      isWarnedOf: batchNotice(row, document) !== '',
      withPowder: (powder) => withPowderOfRounds(row.id, powder),
    }
  );
}

const withPowderOfRounds =
  (id: string, powder: string): DocumentChange =>
  (document) => ({
    ...document,
    reloadBatches: document.reloadBatches.map((row) =>
      row.id === id ? editedBatch({ ...row, powder }) : row,
    ),
  });

/** The batches whose rounds somebody may fire. */
export const BATCHES: Omit<RoundsKept, 'open'> = {
  *above(document) {
    for (const row of batchRows(document)) {
      const isAbove =
        !areRoundsSpent(row, document) && ['above', 'perhaps above'].includes(dangerAt(document, row) ?? '');
      yield (isAbove && heldByBatch(row, document)) || null;
    }
  },
  now(id, document) {
    const row = findBatchRow(document, id);
    return row && !areRoundsSpent(row, document) ? heldByBatch(row, document) : undefined;
  },
};

/** From which box the next rounds come; null where they are as their load is now, undefined where nobody has said it. */
export type BoxAtHand = string | null | undefined;

/** Of rounds that were weighed and differ, the one that is most like its load's. */
function likestRound(box: Box, load: LoadProfile): Box {
  const { powderChargeGrains: least, upToGrains: most = least } = box;
  const powderChargeGrains = Math.min(Math.max(load.powderChargeGrains, least), most);
  return { ...box, powderChargeGrains, upToGrains: undefined };
}

/**
 * What speaks against firing the rounds at hand, wherever somebody chooses, names or fires them: those of the box that they come from, or
 * else what their load has, with each box that may be meant.
 */
export function cautionsAtHand(load: LoadProfile, document: LocalData, box?: BoxAtHand): RoundsCaution[] {
  // The first screen doesn't wait for years of batches.
  if (isReadLater(document.reloadBatches)) return firingCautions(load, document);
  if (box) return [cautionOfBox(box, load, document) ?? [], cautionsBesideCharge(load, document)].flat();
  return [...firingCautions(load, document), ...cautionsOfBoxes(boxesMeant(load, document, box))];
}

/** The same where nobody has said yet which load is shot: whatever fits the rifle may be taken out of its box. */
export const cautionsWithoutLoad = (inUse: Made, document: LocalData): RoundsCaution[] =>
  isReadLater(document.reloadBatches) ? [] : cautionsOfBoxes(boxesAbove(whereFired(document, inUse), inUse));

/** The boxes that hold too much and that somebody may mean who says this of the rounds. */
function boxesMeant(load: LoadProfile, document: LocalData, box: BoxAtHand): BoxAbove[] {
  const above = boxesAbove(whereFired(document, load), load);
  if (box === undefined) return above;
  if (box) return above.filter(({ id }) => id === box);
  // Whoever says that the rounds are the load's may have them from a box that has nearly the same, be it in some of them.
  const others = otherBoxesBy(load, localDateOnly(), document)
    .filter((box) => isOtherRound(load, likestRound(box, load)))
    .map(({ id }) => id);
  return above.filter(({ id, loadId }) => loadId === load.id && !others.includes(id));
}

/** The boxes that hold too much and lie beside the one that is said to be shot: a hand takes the wrong one out of the bag. */
export function cautionsBeside(load: LoadProfile, document: LocalData, box: BoxAtHand): RoundsCaution[] {
  if (isReadLater(document.reloadBatches)) return [];
  const meant = boxesMeant(load, document, box);
  const beside = boxesAbove(whereFired(document, load), load).filter((above) => !meant.includes(above));
  return cautionsOfBoxes(beside).map(asBeside);
}

export const asBeside = (caution: RoundsCaution): RoundsCaution => ({ ...caution, isBeside: true });

/** Whether both are of the load, of its boxes, or of load development's. */
export const isToldWith = (one: RoundsCaution, other: RoundsCaution): boolean =>
  one.batchId === other.batchId && one.runIds?.[0] === other.runIds?.[0];

/** The gravest at each of them. */
export const gravestOf = (cautions: readonly RoundsCaution[]): RoundsCaution[] =>
  cautions.filter((caution, i) => cautions.findIndex((other) => isToldWith(other, caution)) === i);

/** Boxes to choose from: whoever takes one that holds too much reads that before. */
export function toldBoxes(choices: readonly Choice[], inUse: InUse, known: LocalData): Choice[] {
  const document = whereFired(known, inUse);
  return choices.map((choice) => {
    const row = findBatchRow(document, choice.value);
    const danger = row && dangerAt(document, row);
    return danger ? { ...choice, label: `${choice.label} · ${TOLD[danger].look.onPaper}` } : choice;
  });
}
