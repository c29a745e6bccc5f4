import type { Steps } from '../shared/in-turns';
import type { Stored } from '../shared/stored-values';
import type { Sides } from './join/sides';
import type { UnreadableRecord } from './join/unreadable';
import type { LocalData } from './local-data';

/** What a part's repair may need to know beside the part itself. */
export interface Reading {
  /** The whole document as it was stored, before any repair. */
  stored: Stored;
  /** When the document last changed: stands in for times that its parts lack. */
  documentTime: string;
  /** What takes long to check waits for `proof`. */
  provenLater: boolean;
}

interface AnyPart<Value> {
  /** What it is before anybody has entered anything. */
  empty(now: string): Value;
  /**
   * The sound value that any stored one gives; a sound one comes back as the same object. The parts that stand
   * before this one in the table are sound already.
   */
  repair(stored: unknown, document: LocalData, reading: Reading): Value;
  /** Only of a list that neither the first screen nor another part's repair needs to look into. */
  isReadLater?: boolean;
  /**
   * Cuts a long value that has just arrived into values that are quick to repair, leaving out what is held already.
   * Lists need no rule of their own.
   */
  pieces?(stored: unknown, held: Value): Iterable<unknown>;
  /** Makes up for what `repair` has left for later; fails when the value is damaged. */
  proof?(value: Value): Steps<void>;
  /** Only where `repair` or `proof` may fail: parts a damaged value into what passes both, and the records that don't. */
  readable?(stored: unknown): Steps<{ value: unknown; unreadable: UnreadableRecord[] }>;
  /** The records that are only ever added, by `idIn`: a copy that lacks one has lost it. */
  recordIds?(value: Value): ReadonlySet<string>;
}

/** What somebody is about to shoot with, and in which conditions: no other phone changes that. */
export interface PhonePart<Value> extends AnyPart<Value> {
  belongsTo: 'phone';
}

/** When an edit stands among the shots: never before one that it follows, though a clock was ahead when that was fired. */
export type InHistory = (editedAt: string) => string;

export interface AccountPart<Value> extends AnyPart<Value> {
  belongsTo: 'account';
  /** Makes one value of two phones' that differ, and loses nothing that either has entered. */
  join(sides: Sides<Value>): Value;
  /** Notes in an edited value what joining it will have to know of the edit, and since when something is so. */
  edited?(before: Value, after: Value, inHistory?: InHistory): Value;
}

/** All that the app needs to know of one part of the document. Each subject describes its own. */
export type DocumentPart<Value> = PhonePart<Value> | AccountPart<Value>;
