import type { PersonalItemKind } from '../../../document/items/kinds';
import type { LocalData } from '../../../document/local-data';
import { linkedName } from '../../../records/names/former-records';
import type { Stored } from '../../../shared/stored-values';
import type { Counted } from '../../../ui/form/fields';
import type { DoubtAmong, EditField } from '../fields';
import { wordsAbout } from '../judged-fields';

export type EditLine = string | EditField | readonly EditField[];

/** One kind of record in the editor: what of it can be changed, and the rules that no single field has. */
export interface EditKind {
  title: string;
  /** The record that it belongs to, which editing never changes. */
  context?: {
    label: string;
    value(item: Stored, document: LocalData): string;
    /** What it belonged to was deleted for good, and its own form can give it to another one. */
    isGone?(item: Stored, document: LocalData): boolean;
  };
  /** The members that hold that link. */
  links?: readonly string[];
  lines: readonly EditLine[] | ((item: Stored) => readonly EditLine[]);
  /** Others load by what stands there: how every text is judged whose field doesn't do so itself. */
  wordsDoubt: DoubtAmong;
  /** What counts beside them, where they are about known rounds. */
  counted?(typed: Stored, document: LocalData, field: EditField): Counted | undefined;
  /** Where several entries can't be read, these are told before what stands higher in the form. */
  readFirst?: readonly string[];
  /** The same for values that were read and can't stand. */
  checkFirst?: readonly string[];
  note?(item: Stored, document: LocalData): string | undefined;
  /** Why the record can only be looked at. */
  readOnlyReason?(item: Stored, document: LocalData): string | undefined;
  /** The button that leads to where it can be changed, or more of it than here. */
  changedBy?(item: Stored, document: LocalData): string | undefined;
  /** Makes the record's members of what the fields gave. */
  complete?(read: Stored, item: Stored): Stored;
  problem?(values: Stored, document: LocalData): string | undefined;
}

export const recordName = (document: LocalData, kind: PersonalItemKind, id: unknown): string =>
  linkedName(document, kind, id) || `Unknown ${kind}`;

export const UNKNOWN_LOAD = 'Unknown load';

export const POSITIVE = { min: 0.000001 };
export const NOT_NEGATIVE = { min: 0 };

/** What is told of a load's rounds. */
export const ABOUT_ITS_LOAD = wordsAbout(({ loadId }, { loads }) => ({
  load: loads.find(({ id }) => id === loadId),
  title: '',
}));
