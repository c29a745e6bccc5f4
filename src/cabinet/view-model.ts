import { itemsById, listedItems } from '../document/items/items';
import {
  type LifecycleState,
  type PersonalItemKind,
  type PersonalItemRef,
  type PersonalRecord,
  personalItemLabel,
} from '../document/items/kinds';
import { lifecycleOf } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { activeLoad, activeRifle } from '../records/active-pair';
import { rifleStateOf } from '../records/put-away';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { firstText } from '../shared/first-text';
import { remembered } from '../shared/remembered';
import { hasWord, misreadCode, searchable, searchedWords } from '../shared/search';
import { listOf, membersOf, type Stored, textOf } from '../shared/stored-values';
import { compareText } from '../shared/text-order';
import { capitalized } from '../shared/words';
import { datesMeant, monthsMeant } from '../ui/form/typed-date';
import { CABINET_KINDS } from './cabinet-kinds';
import { countDependencies } from './dependencies';
import { namedElsewhere } from './named-elsewhere';

export interface CabinetItem {
  ref: PersonalItemRef;
  label: string;
  /** One line of facts, joined by " · ", worked out once somebody reads it. */
  readonly detail: string;
  /** What it says beside that, to be read when somebody opens its details. */
  more(): readonly string[];
  /** In its owner's words. */
  notes: string;
  /** What a search looks through; the sheets of years take long to read. */
  words(): readonly unknown[];
  state: LifecycleState;
  /** Where the rifle of a load is that can't be used for it: a load that is active itself would seem to be in use. */
  rifleState?: Exclude<ReturnType<typeof rifleStateOf>, 'active'>;
  createdAt: string;
  updatedAt: string;
  /** By which it is listed. */
  time: string;
  /** How many records hang on it, at any depth and in any state. */
  dependencyCount: number;
  activeDependencyCount: number;
  /** What else names it: "Range Days". */
  namedBy: readonly string[];
  /** It is the active rifle or load. */
  isSelected: boolean;
}

export interface CabinetSection {
  kind: PersonalItemKind;
  title: string;
  items: CabinetItem[];
}

export interface CabinetOptions {
  states?: readonly LifecycleState[];
  kinds?: readonly PersonalItemKind[];
  query?: string;
}

/** Most records are never searched, and then with every key. */
const searchTextOf = remembered(({ words }: Searched) => searchable(words()));

type Searched = Pick<CabinetItem, 'words'>;

/** Whether a record says all that was typed into a search. */
export function foundBy(typed: string): (item: Searched) => boolean {
  const ways = [typed, ...withDatesAsStored(typed)].map((way) => searchedWords(way).map(readings));
  if (ways[0]!.length === 0) return () => true;
  return (item) => {
    const text = searchTextOf(item);
    return ways.some((words) => words.every((word) => word.some((reading) => hasWord(text, reading))));
  };
}

/** Shorter words stand in misread codes by chance. */
const SHORTEST_CODE = 5;

const readings = (word: string): string[] =>
  word.length < SHORTEST_CODE ? [word] : [word, misreadCode(word)];

/** "Mon 7 June 1995" */
const MOST_WORDS_OF_A_DATE = 4;

/** Days are stored in one way, and written in many: "7 June 1995" among other words, "7/6/1995", which can be two, or "June". */
function withDatesAsStored(typed: string): string[] {
  const words = typed.trim().split(/\s+/);
  for (let length = Math.min(words.length, MOST_WORDS_OF_A_DATE); length > 0; length -= 1) {
    for (let start = 0; start + length <= words.length; start += 1) {
      const written = words.slice(start, start + length).join(' ');
      const dates = [datesMeant(written), monthsMeant(written)].find(({ length: found }) => found > 0) ?? [];
      const [before, after] = [words.slice(0, start), words.slice(start + length)];
      if (dates.length > 0) return dates.map((date) => [...before, date, ...after].join(' '));
    }
  }
  return [];
}

/** What stands on boxes and targets from before a rifle or load got another name finds it, and what was made for it. */
function formerNames(item: Stored, { rifles, loads }: LocalData): unknown[] {
  const load = itemsById(loads).get(textOf(item.loadId));
  // A batch knows its rifle by its load.
  const rifle = itemsById(rifles).get(textOf(item.rifleId ?? membersOf(load).rifleId));
  return [item, rifle, load].flatMap((record) => listOf(membersOf(record).formerNames));
}

/** The records that My Workspace lists, by kind, the latest first. A kind without any has no section. */
export function buildPersonalItemCabinet(
  data: LocalData,
  { states = ['active'], kinds, query = '' }: CabinetOptions = {},
): CabinetSection[] {
  return CABINET_KINDS.filter(({ kind }) => !kinds || kinds.includes(kind))
    .map(({ kind, title, facts, more, notes: notesOf, words, time, hasSlowFacts }) => {
      const items: CabinetItem[] = [];
      for (const item of listedItems(data, kind)) {
        if (!states.includes(lifecycleOf(item).state)) continue;
        const members = membersOf(item);
        const label = personalItemLabel(kind, members, data);
        const detail = () => facts(members, data).filter(Boolean).map(textOf).join(' · ');
        const notes = (notesOf ? notesOf(members) : textOf(members.notes)).trim();
        const allWords = () => [
          label,
          hasSlowFacts ? '' : detail(),
          notes,
          ...(words?.(members, data) ?? []),
          ...formerNames(members, data),
        ];
        const allMore = () => more?.(members, data) ?? [];
        const texts = { label, detail, more: allMore, notes, words: allWords, time: time?.(members) };
        items.push(cabinetItem(data, kind, item, texts));
      }
      return { kind, title, items: items.filter(foundBy(query)).sort(latestFirst) };
    })
    .filter(({ items }) => items.length > 0);
}

function cabinetItem(
  data: LocalData,
  kind: PersonalItemKind,
  item: PersonalRecord,
  {
    detail,
    time,
    ...texts
  }: Pick<CabinetItem, 'label' | 'more' | 'notes' | 'words'> & {
    detail: () => string;
    time: string | undefined;
  },
): CabinetItem {
  const ref = { kind, id: item.id };
  const updatedAt = firstText(item.updatedAt, item.createdAt);
  const { state } = lifecycleOf(item);
  const { rifleId } = membersOf(item);
  const isLoad = kind === 'load' && state === 'active' && textOf(rifleId) !== '';
  const rifleState = isLoad ? rifleStateOf(data, { rifleId }) : 'active';
  let told: string | undefined;
  return {
    ref,
    ...texts,
    get detail() {
      told ??= detail();
      return told;
    },
    state,
    ...(rifleState !== 'active' && { rifleState }),
    createdAt: firstText(item.createdAt),
    updatedAt,
    // What was just put away is looked for first.
    time: (state === 'active' && time) || updatedAt,
    ...countDependencies(data, ref),
    namedBy: namedElsewhere(data, ref).map(({ what }) => capitalized(what)),
    isSelected: [activeRifle(data), activeLoad(data)].includes(item as RifleProfile & LoadProfile),
  };
}

/** Stored times are in order when their characters are, which is much quicker to see. */
function latestFirst(a: CabinetItem, b: CabinetItem): number {
  if (a.time === b.time) return compareText(a.label, b.label);
  return a.time < b.time ? 1 : -1;
}
