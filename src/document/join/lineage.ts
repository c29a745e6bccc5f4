import { checksum } from '../../shared/checksum';
import { preferStored } from '../../shared/prefer-stored';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { membersOf } from '../../shared/stored-values';
import { fieldTimesOf, joinNameOf } from '../items/fields';
import { COLLECTION_OF_KIND, type PersonalRecord, personalItemKinds } from '../items/kinds';
import { editedAtOf } from '../items/lifecycle';
import type { DocumentSettings, LocalData } from '../local-data';
import type { ChangedBy } from './sides';

/**
 * What a copy of the document has been through. It travels with the document, so any two copies tell which of them
 * goes on from the other: whatever the clocks say, and whichever phone or server was set up again from an older copy.
 */
export interface Lineage {
  /** Names the upload that made the server's record as this copy last met it: empty while nobody had written any, null before they have met. */
  upload: string | null;
  /** Marks every upload, and every copy of a record or setting, that this document has taken in or sent. */
  marks: string;
}

const NOTHING: Lineage = { upload: null, marks: '' };

/** Room for 20,000 marks: of records long replaced, only the oldest backups would still know. */
const LONGEST_MARKS = 160_000;

/** Tells what was changed at one time from what was changed at another; empty when no time is known. */
export const markOf = (name: string, time: string | undefined): string =>
  time ? checksum(`${name} ${time}`) : '';

/** Tells what a copy of a record says from what every other one does. */
export const contentMark = remembered((item: PersonalRecord) =>
  markOf(`${item.id}${joinNameOf(item)}`, editedAtOf(item)),
);

/** The same for where it stands: active, archived or in Trash. Empty for a record that was never moved. */
export const placeMark = remembered(({ id, lifecycle }: PersonalRecord) =>
  markOf(`${id} moved`, lifecycle?.changedAt),
);

/** What a phone may have changed of a load's recipe while it said nothing of the rest. */
export const RECIPE_PARTS = {
  'made of': ['cartridge', 'bullet', 'bulletWeightGrains', 'powder', 'powderChargeGrains'],
  velocity: ['muzzleVelocityFps', 'muzzleVelocityTemperatureC'],
  g7: ['bcG7', 'takenOverG7'],
} as const;
export type RecipePart = keyof typeof RECIPE_PARTS;
const recipeParts = Object.keys(RECIPE_PARTS) as RecipePart[];

const recipeMarks = remembered((item: PersonalRecord) => {
  const said = membersOf(item);
  const markOfPart = (part: RecipePart) => {
    const values = RECIPE_PARTS[part].map((member) => said[member]);
    return markOf(`${item.id} ${part}`, values.some(Boolean) ? JSON.stringify(values) : '');
  };
  return Object.fromEntries(recipeParts.map((part) => [part, markOfPart(part)])) as Record<
    RecipePart,
    string
  >;
});

/** Tells what a record says in one of these parts; empty where it says nothing there. */
export const recipeMark = (item: PersonalRecord, part: RecipePart): string => recipeMarks(item)[part];

/** For the edits that its fields still have their versions from. */
const fieldMarks = remembered((item: PersonalRecord) =>
  [...new Set(Object.values(fieldTimesOf(item).fields))].map((time) => markOf(item.id, time)),
);

/** For the choice that each setting stands at. */
const choiceMarks = remembered(({ changedAt = {} }: DocumentSettings) =>
  Object.entries(changedAt).map(([name, time]) => markOf(name, time)),
);

/** As many as a text finds more quickly than a set, which has to be made first. */
const FEW_QUESTIONS = 100;

/** Tells whether a lineage knows a mark. A copy without one is older than any that has one, and known to all. */
const knownTo = remembered(({ marks }: Lineage) => {
  let questions = 0;
  let set: ReadonlySet<string> | undefined;
  return (mark: string): boolean => {
    questions += 1;
    if (mark === '' || questions <= FEW_QUESTIONS) return marks.includes(mark);
    set ??= new Set(marks.split(' '));
    return set.has(mark);
  };
});

/** The marks that the phone had in common with the server when they last met, and those that it has added since. */
function atLastMeeting({ upload, marks }: Lineage): [common: string, added: string] {
  const end = upload ? Math.max(marks.indexOf(upload), 0) : 0;
  return [marks.slice(0, end).trim(), marks.slice(end)];
}

/** The one that knows all that the other does, if there is one; else a third. */
function united(own: Lineage, others: Lineage): Lineage {
  if (others.marks.startsWith(own.marks)) return others;
  if (own.marks.startsWith(others.marks)) return own;
  const [common, added] = atLastMeeting(own);
  return { ...others, marks: [...new Set(`${common} ${others.marks} ${added}`.trim().split(' '))].join(' ') };
}

/** Every list whose records people go on editing. */
const editedLists = (document: LocalData): (readonly PersonalRecord[])[] => [
  ...personalItemKinds().map((kind) => document[COLLECTION_OF_KIND[kind]]),
  document.targetPhotoWorkspace.drafts,
  document.statedMaxima,
  document.rifleMaxima,
];

/** The lineage that knows everything in the document too. What stands in `marked` as well needs no mark. */
function extended(lineage: Lineage, document: LocalData, marked?: LocalData): Lineage {
  if (lineage.marks.length > LONGEST_MARKS) {
    return extended({ ...lineage, marks: lineage.marks.slice(-LONGEST_MARKS / 2) }, document);
  }
  const { settings } = document;
  const choices = settings === marked?.settings ? [] : choiceMarks(settings);
  const markedLists = marked && editedLists(marked);
  const records = editedLists(document).flatMap((list, i) => changedItems(list, markedLists?.[i] ?? []));
  const marks = [
    ...choices,
    ...records.map(contentMark),
    ...records.map(placeMark),
    ...records.flatMap((item) => Object.values(recipeMarks(item))),
    ...records.flatMap((item) => (item.fieldTimes ? fieldMarks(item) : [])),
  ];
  const isKnown = knownTo(lineage);
  const added = [...new Set(marks)].filter((mark) => !isKnown(mark));
  return added.length > 0 ? { ...lineage, marks: [lineage.marks, ...added].join(' ') } : lineage;
}

/** Without those that stand at the same place, counted from either end: lists grow at one of them. */
function changedItems(items: readonly PersonalRecord[], before: readonly PersonalRecord[]) {
  if (items === before) return [];
  const shift = before.length - items.length;
  return items.filter((item, i) => item !== before[i] && item !== before[i + shift]);
}

/**
 * The lineage of the server's record. Releases that keep none write to it too: then it has been through what this phone
 * had in common with it, and through what it says.
 */
function lineageOfServer(server: LocalData, own: Lineage): Lineage {
  if (server.lineage) return server.lineage;
  const isWritten = Date.parse(server.updatedAt) > 0;
  if (!isWritten) return NOTHING;
  const [common] = atLastMeeting(own);
  const said = extended({ upload: null, marks: common }, server);
  const upload = markOf('written', server.updatedAt);
  return { upload, marks: `${said.marks} ${upload}` };
}

export const hasMetServer = ({ lineage = NOTHING }: LocalData): boolean => lineage.upload !== null;

/** Whether it has taken in anything there: an account may begin on several phones at once. */
export const hasServerRecord = ({ lineage }: LocalData): boolean => Boolean(lineage?.upload);

/** Whether the server's record still holds all that this copy of the document had in common with it. */
export const goesOnFrom = (server: LocalData, { lineage }: LocalData): boolean =>
  !lineage?.upload || (server.lineage?.marks ?? '').includes(lineage.upload);

/** Tells of two copies of a record which side has changed it. */
export function compareLineages(local: LocalData, remote: LocalData): ChangedBy {
  const own = local.lineage ?? NOTHING;
  const isKnownHere = knownTo(own);
  const isKnownThere = knownTo(lineageOfServer(remote, own));
  return (localMark, remoteMark) => {
    if (localMark === remoteMark) return null;
    const isLocalReplaced = isKnownThere(localMark);
    if (isLocalReplaced === isKnownHere(remoteMark)) return 'both';
    return isLocalReplaced ? 'remote' : 'local';
  };
}

const unsentAfter = remembered((lineage: Lineage) => {
  const [common] = atLastMeeting(lineage);
  return remembered((settings: DocumentSettings) =>
    choiceMarks(settings).some((mark) => !common.includes(mark)),
  );
});

/** Whether a setting was chosen here since the phone and the server last met: that alone queues no upload. */
export const hasUnsentSettings = ({ lineage = NOTHING, settings }: LocalData): boolean =>
  unsentAfter(lineage)(settings);

/** The lineage of a document that has just taken in the server's. */
export function lineageAfterMeeting(local: LocalData, server: LocalData): Lineage {
  const own = local.lineage ?? NOTHING;
  const others = lineageOfServer(server, own);
  const lineage = { ...extended(united(own, others), server, local), upload: others.upload ?? '' };
  return [own, others].find((known) => isSameContent(known, lineage)) ?? lineage;
}

/** The document with a lineage that knows everything in it; the document itself if its own does. */
export const withMarks = (document: LocalData, marked?: LocalData): LocalData =>
  preferStored(document, {
    ...document,
    lineage: extended(document.lineage ?? NOTHING, document, marked),
  });

/** The changed document, which still knows what it said before: that may be in a copy of the phone's data by now. */
export const withReplacedMarks = (document: LocalData, before: LocalData): LocalData =>
  preferStored(document, {
    ...document,
    lineage: extended(document.lineage ?? NOTHING, before, document),
  });

/** The marked document as it is sent, under a unique name. */
export function asUpload(document: LocalData, name: string): LocalData {
  const upload = checksum(name);
  return { ...document, lineage: { upload, marks: `${document.lineage?.marks} ${upload}` } };
}
