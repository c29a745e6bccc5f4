import { lifecycleOf } from '../../document/items/lifecycle';
import { copiesIn } from '../../document/join/open-copies';
import type { LocalData } from '../../document/local-data';
import { withoutAppWords } from '../../records/app-notes';
import { answerTo } from '../../records/called-right';
import {
  comparedNotice,
  lackOfMaximum,
  maximumNotice,
  uncomparedNotice,
} from '../../records/charges/charge-doubts';
import { nobodyKnows, UNKNOWN_CHARGE } from '../../records/charges/held-rounds';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { saidWords } from '../../records/charges/maximum-in-words';
import { ANOTHER_POWDER } from '../../records/charges/names/powder-question';
import { shortened } from '../../records/charges/noted-rounds';
import { heldByNote, type OpenNote, openNotes } from '../../records/charges/open-notes';
import type { WordsNotice } from '../../records/charges/words';
import { remembered, rememberedBeside, rememberedFor, rememberedText } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { bareName, listed } from '../../shared/words';
import type { ReloadBatchRow } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { isFilled } from '../batch/cell';
import { asLoaded, loadedChargeText } from '../batch/charge';
import { type Held, knownForAlike, knownForRounds } from '../batch/known-rounds';
import { loadSince } from '../batch/load-since';
import { bulletText } from '../batch/loaded-with';
import { areOfOtherBox, namesOfBoxesIn, roundsNamedIn } from '../batch/rounds-named';
import { areRoundsSpent } from '../batch/spent-rounds';
import { batchRows, findBatchRow, recordBatchOf } from '../batch/stored-batches';
import { meantTooMuchText, surelyTooMuchText, tooMuchText } from './charge-of-rounds';
import { heldIn, isUnknown, sourceText, unknownCharges } from './held-powder';
import { isWholeNumber, measurementText } from './inputs';
import { differences } from './meet-edits';
import { weightNotices } from './powder-by-weight';

// What stands at a stored batch, wherever it is shown or printed.

/** Without the number that the app gives a batch: one without a name is called by that. */
const ownWords = (texts: readonly unknown[]): string[] => [
  ...new Set(texts.map(textOf).filter((text) => withoutAppWords(text) !== '')),
];

/** All that may tell what is in the rounds of a batch. A whole number by itself is one of a batch, a page or a round. */
function wordsOf(row: ReloadBatchRow): string[] {
  const batch = recordBatchOf(row);
  if (!batch) return ownWords([row.lot, row.notes]);
  const references = [
    batch.handwrittenBatchNumber,
    ...batch.pages.flatMap(({ handwrittenPageNumber, rows }) => [
      handwrittenPageNumber,
      ...rows.map(({ handwrittenRoundNumber }) => handwrittenRoundNumber),
    ]),
  ].map(textOf);
  const told = references.filter((text) => !isWholeNumber(text));
  return ownWords([row.lot, row.notes, ...ownMeasurements(batch), ...told]);
}

const unknownText = (row: ReloadBatchRow): string =>
  `${nobodyKnows(unknownCharges(row).includes('powderChargeGrains') ? 'these rounds' : 'some of these rounds')} Do not fire them: take them apart.`;

const JUDGED_BY = [
  'loads',
  'publishedCharges',
  'formerRecords',
  'components',
  'confirmedChanges',
] as const satisfies (keyof Held)[];

/** Whoever fires has the boxes of years judged, and those of one load mostly hold the same. */
const tooMuchIn = rememberedFor([...JUDGED_BY], (document: Held) =>
  knownForAlike((rounds) => {
    const known = knownForRounds(rounds, document);
    return { known, noticeOf: rememberedText((grains) => tooMuchText(Number(grains), known)) };
  }),
);

const tooMuchFor = (row: ReloadBatchRow, document: Held) => tooMuchIn(document)(row);

/** Why its rounds hold too much, by what is published, or may hold anything; empty where they don't. */
export function tooMuchNotice(row: ReloadBatchRow, document: Held): string {
  if (isUnknown(row)) return unknownText(row);
  const { known, noticeOf } = tooMuchFor(row, document);
  const { published, similar } = known;
  // What each of its rounds holds isn't soon read, and for most batches of years nothing is known.
  const notice = published || similar ? noticeOf(String(heldIn(row).grains)) : '';
  return notice && [sourceText(row), notice].filter(Boolean).join(' ');
}

function notesLeftOpen(document: Held, row: ReloadBatchRow): OpenNote[] {
  const { known } = tooMuchFor(row, document);
  const { grains } = heldIn(row);
  const isAbove = known.published && isAboveMaximum(grains, known.published.mostGrains);
  return isUnknown(row) || isAbove
    ? []
    : openNotes(wordsOf(row), {
        ...known,
        ofLoad: grains,
        isFound: !!row.grainsOfSome,
        roundsNamed: roundsNamedIn(document, row, textOf(known.cartridge)),
      });
}

const namesIn = remembered((row: ReloadBatchRow) => namesOfBoxesIn(wordsOf(row).join('\n')));
const namesOtherBox = rememberedBeside<Held, ReloadBatchRow, boolean>(
  ['reloadBatches'],
  ({ reloadBatches }, row) => areOfOtherBox(namesIn(row), reloadBatches, row.id),
);

const notedByItself = rememberedBeside<Held, ReloadBatchRow, OpenNote[]>(JUDGED_BY, notesLeftOpen);
/** Each save of a batch has only these few read anew, and not the notes of years. */
const notedBesideBoxes = rememberedBeside<Held, ReloadBatchRow, OpenNote[]>(
  [...JUDGED_BY, 'reloadBatches'],
  notesLeftOpen,
);

/** What is written of its rounds, and may mean more than they should have. Where they surely have too much, nothing hangs on it. */
export const notedAtBatch = (document: Held, row: ReloadBatchRow): OpenNote[] =>
  (namesOtherBox(document, row) ? notedBesideBoxes : notedByItself)(document, row);

/** Why nobody should fire its rounds as they are recorded; empty where they may. */
export const dangerNotice = (row: ReloadBatchRow, document: Held): string =>
  tooMuchNotice(row, document) ||
  notedAtBatch(document, row)
    .map(({ message }) => message)
    .join(' ');

/** Why its rounds are not to be fired: they surely hold too much, or may; or nobody knows what is in them, or whether a maximum is theirs. */
export type Danger = 'above' | 'perhaps above' | 'unknown' | 'whose maximum';

/** Undefined where nothing speaks against them. */
export function dangerOf(row: ReloadBatchRow, document: Held): Danger | undefined {
  if (isUnknown(row)) return 'unknown';
  if (dangerNotice(row, document) === '') return undefined;
  const { known } = tooMuchFor(row, document);
  if (surelyTooMuchText(heldIn(row).grains, known)) return 'above';
  return known.similar?.inDoubt && tooMuchNotice(row, document) ? 'whose maximum' : 'perhaps above';
}

/** The same for whoever may fire them: what is spent bursts no rifle. */
export const notToFire = (
  row: ReloadBatchRow,
  document: Held & Pick<LocalData, 'chronographSessions'>,
): string => {
  const notice = dangerNotice(row, document);
  return notice && areRoundsSpent(row, document) ? '' : notice;
};

const MAY_BE_MORE =
  'What is written of these rounds may mean more powder than is published, or another one. Say what they hold before you fire them.';

/** What such rounds hold, and what says that it is too much: boxes of one powder share that. */
export function tooMuchInShort(row: ReloadBatchRow, document: Held): { held: string; said: string } {
  if (isUnknown(row)) return { held: UNKNOWN_CHARGE, said: unknownText(row) };
  const [noted] = tooMuchNotice(row, document) ? [] : notedAtBatch(document, row);
  if (noted) return { held: `perhaps ${heldByNote(noted)} (“${shortened(noted.words)}”)`, said: MAY_BE_MORE };
  const { known, noticeOf } = tooMuchFor(row, document);
  const { published } = known;
  const { grains, byWeight } = heldIn(row);
  const isPublished = published && isAboveMaximum(grains, published.mostGrains);
  const upTo = asLoaded(row).upToGrains && !byWeight ? 'up to ' : '';
  return {
    held: `${upTo}${weighed(grains)}${byWeight ? ` by the weight of ${byWeight}` : ''}`,
    said: isPublished ? saidWords(published) : noticeOf(String(grains)),
  };
}

/** Cards are drawn with every change, and most changes say nothing of their rounds. */
function rememberedOfBatch<Told>(work: (row: ReloadBatchRow, document: Held) => Told): typeof work {
  const told = rememberedBeside<Held, ReloadBatchRow, Told>(
    ['loads', 'publishedCharges', 'formerRecords', 'reloadBatches', 'components', 'confirmedChanges'],
    (document, row) => work(row, document),
  );
  return (row, document) => told(document, row);
}

/**
 * What stands at it until its owner has said that it is as recorded: the weight of a round speaks of another charge, a similar recipe
 * has less as its maximum, or its words may mean more powder, or another one.
 */
export const askedAtBatch = rememberedOfBatch((row, document): WordsNotice[] => {
  const known = knownForRounds(row, document);
  const { grains, byWeight } = heldIn(row);
  const batch = recordBatchOf(row);
  const isTooMuch = byWeight !== undefined && tooMuchNotice(row, document) !== '';
  return [
    ...(batch && !isTooMuch ? weightNotices(batch, known) : []),
    ...[uncomparedNotice(grains, known) ?? []].flat(),
    ...notedAtBatch(document, row),
  ];
});

/** What its rounds hold more than, though somebody has compared the two, there or at their load. */
export const comparedAtBatch = rememberedOfBatch((row, document): string =>
  comparedNotice(heldIn(row).grains, knownForRounds(row, document)),
);

/** That nothing would warn of too much in its rounds, as long as somebody may fire them. */
export const lackAtBatch = (
  row: ReloadBatchRow,
  document: Held & Pick<LocalData, 'chronographSessions'>,
): string =>
  areRoundsSpent(row, document) || batchNotice(row, document) !== '' ? '' : lackOfRounds(row, document);

/** Its load may have another powder by now. What older releases logged has no sheet to open. */
const lackOfRounds = rememberedOfBatch((row, document): string =>
  lackOfMaximum(
    heldIn(row).grains,
    knownForRounds(row, document),
    document,
    recordBatchOf(row) ? 'in this batch' : 'at a load with this powder',
  ),
);

/** What the account keeps if the powder in all these batches is none that has a lower maximum; undefined where more is asked of any. */
export function keptOfOtherPowder(rows: readonly ReloadBatchRow[], document: Held): string[] | undefined {
  const kept = rows.map((row) => {
    const [asked, ...more] = askedAtBatch(row, document);
    const answer = asked?.answers?.find(({ label }) => label === ANOTHER_POWDER);
    return more.length === 0 && asked && answer?.keeps.map((each) => answerTo(each, asked.words));
  });
  return kept.every((each) => !!each) ? [...new Set(kept.flat())] : undefined;
}

/** What the owner's own measurements say of a batch and its rounds. */
function ownMeasurements({ template, cells, pages }: ReloadRecordBatch): string[] {
  const own = new Map(
    template.fields.filter(({ source }) => source === 'custom').map((field) => [field.key, field]),
  );
  if (own.size === 0) return [];
  const ofRounds = pages.flatMap(({ rows }) => rows.flatMap((round) => round.cells));
  return [...cells, ...ofRounds].flatMap((cell) => {
    const field = isFilled(cell) && own.get(cell.fieldKey);
    return field ? measurementText(field, cell.proposed) : [];
  });
}

/**
 * What stands at a stored batch for as long as it has, or tells of, more powder than is published by now, whoever said that it is right;
 * or has another charge in the account of another phone.
 */
export const batchNotice = rememberedOfBatch((row, document): string =>
  lifecycleOf(row).state === 'trashed'
    ? tooMuchNotice(row, document)
    : [chargeNotice(row, document), otherAccountNotice(row, document)].filter(Boolean).join(' '),
);

/** The first of them alone. */
export function chargeNotice(row: ReloadBatchRow, document: Held): string {
  const { grains } = heldIn(row);
  const known = knownForRounds(row, document);
  const notices = askedAtBatch(row, document);
  const isAsked = (text: string) => notices.some(({ words }) => words === text.trim());
  const settled = wordsOf(row).filter((text) => !isAsked(text));
  const above = isUnknown(row)
    ? unknownText(row)
    : maximumNotice(grains, { ...known, onlyWithUnit: true }, settled) || meantTooMuchText(grains, known);
  const asked = notices.map(({ message }) => message);
  return [tooMuchNotice(row, document) && sourceText(row), above, ...asked, loadSinceNotice(row, document)]
    .filter(Boolean)
    .join(' ');
}

function loadSinceNotice(row: ReloadBatchRow, { loads }: Held): string {
  const since = loadSince(row, loads);
  return since
    ? `When these rounds were logged, their load said ${since.former}. By now it says ${since.latter}. Which of the two is in them?`
    : '';
}

function otherAccountNotice(row: ReloadBatchRow, document: Held): string {
  const told = toldByOthers(row, document);
  return told.length > 0
    ? `Two phones tell of this batch differently: the other version says ${listed(told)}. Find out which is true before you load or fire, and move the wrong one to Trash.`
    : '';
}

/** What the versions of other phones say of a batch, where that differs: their charges first. Whoever keeps one of them gives up all that the other says. */
export function toldByOthers(row: ReloadBatchRow, document: Pick<LocalData, 'reloadBatches'>): string[] {
  const originalId = row.copyOf ?? row.id;
  const copies = (copiesIn(batchRows(document)) as ReloadBatchRow[]).filter(
    ({ copyOf }) => copyOf === originalId,
  );
  if (copies.length === 0) return [];
  const others = [findBatchRow(document, originalId), ...copies]
    .flatMap((each) => each ?? [])
    .filter((each) => each.id !== row.id && lifecycleOf(each).state !== 'trashed');
  const charges = others.flatMap((other) => chargeToldBy(row, other) ?? []);
  return [...new Set([...charges, ...others.flatMap((other) => toldByOther(row, other))])];
}

/** "42 gr", and "42 gr Kestrel N 150" where its powder is another one, too; nothing where both agree. */
function chargeToldBy(...rows: [row: ReloadBatchRow, other: ReloadBatchRow]): string | undefined {
  const [own, told] = rows.map((each) => {
    const batch = recordBatchOf(each);
    const charge = `${(batch ? loadedChargeText(batch) : each.powderChargeGrains) || 'no'} gr`;
    return { charge, powder: textOf(each.powder), bullet: bulletText(each) };
  }) as [Loaded, Loaded];
  const isOther = (part: 'powder' | 'bullet') => bareName(own[part]) !== bareName(told[part]);
  if (own.charge === told.charge && !isOther('powder') && !isOther('bullet')) return undefined;
  return [
    told.charge,
    isOther('powder') && (told.powder || 'of no named powder'),
    isOther('bullet') && `behind ${told.bullet || 'no named bullet'}`,
  ]
    .filter(Boolean)
    .join(' ');
}

type Loaded = Record<'charge' | 'powder' | 'bullet', string>;

const MOST_TOLD = 3;

/** Where the other version of a batch differs besides its charge, and what it says there. */
function toldByOther(...rows: [row: ReloadBatchRow, other: ReloadBatchRow]): string[] {
  const [own, others] = rows;
  const parts = (['primer', 'brass'] as const)
    .filter((part) => bareName(textOf(own[part])) !== bareName(textOf(others[part])))
    .map((part) => ({ label: part, theirs: textOf(others[part]) }));
  const [batch, other] = rows.map(recordBatchOf);
  const { powderChargeGrains, grainsOfSome } = batch ?? {};
  const written =
    batch && other
      ? differences(batch, { ...other, powderChargeGrains: powderChargeGrains ?? null, grainsOfSome })
      : [];
  const told = [...parts, ...written].map(
    ({ label, theirs }) => `${theirs ? `“${theirs}”` : 'nothing'} for ${label}`,
  );
  const more = told.length - MOST_TOLD;
  return more > 0 ? [...told.slice(0, MOST_TOLD), `${more} more`] : told;
}
