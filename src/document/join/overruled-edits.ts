import { preferStored } from '../../shared/prefer-stored';
import { isSameContent } from '../../shared/same-content';
import { isRecord, listOf, membersOf, type Stored, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import type { PhonePart } from '../document-part';
import { isSaidAlike } from '../items/fields';
import { findItem } from '../items/items';
import {
  COLLECTION_OF_KIND,
  type LifecycleState,
  type PersonalItemKind,
  type PersonalItemRef,
  personalItemLabel,
} from '../items/kinds';
import { isPersonalItemVisible, lifecycleOf } from '../items/lifecycle';
import type { DocumentParts, LocalData } from '../local-data';
import { openCopies } from './open-copies';

/**
 * What a record said before another phone's change took its place, null for nothing. What stands there now is read when
 * it is told.
 */
export interface ReplacedValues {
  kind: PersonalItemKind;
  id: string;
  values: Readonly<Record<string, unknown>>;
}

/** A record that was changed on one phone while another one put it away. */
export interface PutAwayRecord {
  kind: PersonalItemKind;
  id: string;
  place: PutAwayPlace;
}

export type PutAwayPlace = Exclude<LifecycleState, 'active'>;

/** A copy that holds what another phone made of the same record. */
export interface KeptCopy {
  kind: PersonalItemKind;
  id: string;
  isCopy: true;
}

/** What one phone has measured beside what another one has changed: both stand, and nobody has entered them together. */
export interface PairedValues {
  kind: PersonalItemKind;
  id: string;
  paired: Readonly<Record<string, unknown>>;
}

/** Two records of one thing. */
export interface Double extends PersonalItemRef {
  other: string;
  /** They only share their name: these members tell that they are two things. */
  differIn?: readonly string[];
}

/**
 * What is there twice. Where two phones had each put away the one that the other one kept, only the named ones are in use
 * (`isSettled`).
 */
export interface Doubles {
  doubles: readonly Double[];
  isSettled?: true;
}

/** A record that was changed on this phone before somebody signed in, with what another phone knows of it. */
export interface UnsentEdit extends ReplacedValues {
  did: 'added' | 'changed' | 'restored' | 'deleted' | PutAwayPlace;
  /** What it was called. */
  name: string;
  /** What was entered in place of each value. Another phone may have replaced that by now. */
  entered?: ReplacedValues['values'];
}

/** All of them together: whoever was away from home for days reads it once. */
export interface UnsentEdits {
  unsent: readonly UnsentEdit[];
  /** What else of the document was changed. */
  parts?: readonly (keyof DocumentParts)[];
  /** What was in load development, by the names of its plans. */
  development?: readonly string[];
}

/** Something that met another phone's change and couldn't stand beside it, maybe in a sentence already. */
export type OverruledEdit =
  string | ReplacedValues | PutAwayRecord | KeptCopy | PairedValues | Doubles | UnsentEdits;

/** Each stays until somebody has read it, the record says the same again, or has left the place to which it was put. */
export const overruledEdits: PhonePart<OverruledEdit[]> = {
  belongsTo: 'phone',
  empty: () => [],
  repair: (stored, document) =>
    preferStored(
      stored,
      listOf(stored).flatMap<OverruledEdit>((edit) =>
        typeof edit === 'string' ? edit : stillTrue(edit, document),
      ),
    ),
};

function stillTrue(stored: unknown, document: LocalData): OverruledEdit[] {
  const {
    kind: name,
    id: known,
    place,
    values: replaced,
    isCopy,
    paired,
    doubles,
    unsent,
  } = membersOf(stored);
  if (unsent) {
    const edits = listOf(unsent).flatMap((edit) => stillUnsent(edit as UnsentEdit, document));
    const told = { ...(stored as UnsentEdits), unsent: edits };
    return edits.length > 0 || told.parts || told.development ? [told] : [];
  }
  if (doubles) {
    const told = stored as Doubles;
    const open = told.doubles.filter((double) => isStillSo(double, told, document));
    return open.length > 0 ? [{ ...told, doubles: open }] : [];
  }
  const [kind, id] = [textOf(name) as PersonalItemKind, textOf(known)];
  const item = Object.hasOwn(COLLECTION_OF_KIND, kind) && findItem(document, { kind, id });
  if (!item) return [];
  if (isCopy)
    return openCopies(document).some(({ copy }) => copy === item) ? [{ kind, id, isCopy: true }] : [];
  if (isRecord(paired)) {
    const isPutRight = Object.keys(stillReplaced(paired, item)).length > 0;
    return isPutRight ? [] : [{ kind, id, paired }];
  }
  const { state } = lifecycleOf(item);
  if (state !== 'active' && state === place) return [{ kind, id, place: state }];
  if (!isRecord(replaced)) return [];
  const values = stillReplaced(replaced, item);
  return Object.keys(values).length > 0 ? [{ kind, id, values }] : [];
}

/** Whoever has put one away, restored it or given it another name needs to be told no more. */
function isStillSo(double: Double, { isSettled }: Doubles, document: LocalData): boolean {
  const { kind, id, other, differIn } = double;
  const items = [id, other].map((each) => findItem(document, { kind, id: each }));
  const [one, two] = items.map((item) =>
    item && isPersonalItemVisible(item) ? bareName(personalItemLabel(kind, { ...item })) : undefined,
  );
  const [said, others] = items.map(membersOf) as [Stored, Stored];
  if (differIn?.every((member) => isSaidAlike(said[member], others[member]))) return false;
  // Sessions are doubles by their rounds, whatever they are called.
  const isDouble = kind === 'chronographSession' ? two !== undefined : one === two;
  return one !== undefined && (isSettled ? two === undefined : isDouble);
}

function stillReplaced(replaced: ReplacedValues['values'], item: object): ReplacedValues['values'] {
  const now = membersOf(item);
  return Object.fromEntries(
    Object.entries(replaced).filter(([member, value]) => !isSaidAlike(now[member] ?? null, value)),
  );
}

/** Whoever has put the values right has read of them, and what another phone has entered since was not changed here. */
function stillUnsent(edit: UnsentEdit, document: LocalData): UnsentEdit[] {
  const { kind, id, did, name, entered } = edit;
  const item = Object.hasOwn(COLLECTION_OF_KIND, kind) && findItem(document, { kind, id });
  if (!item) return did === 'deleted' ? [edit] : [];
  const now = membersOf(item);
  const isAsEntered = (member: string) => !entered || isSaidAlike(now[member] ?? null, entered[member]);
  const replaced = Object.entries(stillReplaced(membersOf(edit.values), item));
  const values = Object.fromEntries(replaced.filter(([member]) => isAsEntered(member)));
  const isPutRight = Object.keys(membersOf(edit.values)).length > 0 && Object.keys(values).length === 0;
  const isMovedOn = (did === 'archived' || did === 'trashed') && lifecycleOf(item).state !== did;
  return isPutRight || isMovedOn ? [] : [{ kind, id, did, name, values, ...(entered && { entered }) }];
}

export const isUnsent = (edit: OverruledEdit): edit is UnsentEdits =>
  typeof edit === 'object' && 'unsent' in edit;

/** What somebody else may have entered reaches no other phone before its owner knows of it. */
export const awaitsReader = ({ overruledEdits }: LocalData): boolean => overruledEdits.some(isUnsent);
export const READ_FIRST = 'Read at the top of the page what was changed on this phone before you signed in.';

export function withOverruled(document: LocalData, edits: readonly OverruledEdit[]): LocalData {
  const news = edits.filter((edit) => !document.overruledEdits.some((known) => isSameContent(known, edit)));
  return news.length > 0 ? { ...document, overruledEdits: [...document.overruledEdits, ...news] } : document;
}

export const withoutOverruled = (document: LocalData, read: OverruledEdit): LocalData => ({
  ...document,
  overruledEdits: document.overruledEdits.filter((edit) => edit !== read),
});
