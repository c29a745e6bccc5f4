import { preferStored } from './prefer-stored';
import { isSameContent } from './same-content';
import { isRecord, textOf } from './stored-values';

// Reads and writes the JSON of a long record of which little has changed since the last time. The entries of lists
// are remembered as text, and every step is short, so that the screen can answer between two of them.

const texts = new WeakMap<object, string>();

function entryText(entry: unknown): string {
  if (typeof entry !== 'object' || entry === null) return JSON.stringify(entry) ?? 'null';
  const text = texts.get(entry) ?? JSON.stringify(entry);
  texts.set(entry, text);
  return text;
}

/** How long the entry of a list is as text. */
export const entryLength = (entry: unknown): number => entryText(entry).length;

/** The text that `JSON.stringify` gives, in parts: joining them would take one long step. */
export function* writeLongJson(value: unknown): Generator<void, string[]> {
  const parts: string[] = [];
  yield* writeParts(value, parts);
  return parts;
}

/** The same in one go and one text: quick once most of the value is remembered. */
export function longJson(value: unknown): string {
  const parts: string[] = [];
  for (const _ of writeParts(value, parts));
  return parts.join('');
}

/** Remembers the texts of a long value, so that writing it takes no long step later. */
export const prepareLongJson = (value: unknown): Generator<void, void> => writeParts(value, []);

/** Whether both are written as the same text: quick where they share most of their members. */
export function isSameLongJson(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (a === undefined || b === undefined) return false;
  if (!isRecord(a) || !isRecord(b)) return longJson(a) === longJson(b);
  return Object.keys({ ...a, ...b }).every((name) => isSameLongJson(a[name], b[name]));
}

function* writeParts(value: unknown, parts: string[]): Generator<void, void> {
  let separator = '';
  if (Array.isArray(value)) {
    parts.push('[');
    for (const entry of value) {
      parts.push(separator, entryText(entry));
      separator = ',';
      yield;
    }
    parts.push(']');
  } else if (isRecord(value)) {
    parts.push('{');
    for (const name of Object.keys(value)) {
      if (value[name] === undefined) continue;
      parts.push(separator, JSON.stringify(name), ':');
      yield* writeParts(value[name], parts);
      separator = ',';
    }
    parts.push('}');
  } else {
    parts.push(entryText(value));
  }
}

/**
 * The value that `JSON.parse` gives, except that whatever says the same as something held is that very object. What
 * the app remembers about it holds again, so a sync costs what has changed and not what there is.
 */
export function* readLongJson(text: string, held: readonly unknown[]): Generator<void, unknown> {
  const reader = new JsonReader(text);
  const value = yield* readValue(reader, held);
  reader.take('');
  return value;
}

function* readValue(reader: JsonReader, held: readonly unknown[]): Generator<void, unknown> {
  if (reader.next() === '{') return yield* readRecord(reader, held.filter(isRecord));
  if (reader.next() === '[') return yield* readList(reader, held.filter(Array.isArray));
  return reader.takeValue();
}

function* readRecord(
  reader: JsonReader,
  held: readonly Record<string, unknown>[],
): Generator<void, Record<string, unknown>> {
  const members: [name: string, value: unknown][] = [];
  for (let goesOn = reader.begin('{', '}'); goesOn; goesOn = reader.goOn('}')) {
    const name = reader.takeName();
    reader.take(':');
    const heldMembers = held.map((record) => record[name]);
    members.push([name, yield* readValue(reader, heldMembers)]);
  }
  return asHeld(Object.fromEntries(members), held);
}

function* readList(reader: JsonReader, held: readonly unknown[][]): Generator<void, unknown[]> {
  const lists = held.map((list) => new HeldList(list));
  const entries: unknown[] = [];
  for (let goesOn = reader.begin('[', ']'); goesOn; goesOn = reader.goOn(']')) {
    const next = lists.find((list) => reader.takeText(list.expectedText()));
    if (next) {
      entries.push(next.takeExpected());
    } else {
      const entry = reader.takeValue();
      const copies = lists.map((list) => list.find(entry));
      entries.push(copies.find(Boolean) ?? entry);
    }
    yield;
  }
  return asHeld(entries, held);
}

function asHeld<Value extends object>(value: Value, held: readonly object[]): Value {
  for (const known of held) if (preferStored(known, value) === known) return known as Value;
  return value;
}

/** A list as it is held, and the entry that should come next when the received one is in the same order. */
class HeldList {
  private expected = 0;
  private positions: Map<string, number> | null = null;

  constructor(private readonly entries: readonly unknown[]) {}

  expectedText(): string {
    const entry = this.entries[this.expected];
    return isRecord(entry) ? entryText(entry) : '';
  }

  takeExpected(): unknown {
    this.expected += 1;
    return this.entries[this.expected - 1];
  }

  /** The held copy of an entry that came in another order or another form of text; none when it was changed. */
  find(entry: unknown): unknown {
    this.positions ??= new Map(this.entries.map((held, position) => [idOf(held), position]));
    const position = this.positions.get(idOf(entry));
    if (position === undefined) return undefined;
    this.expected = position + 1;
    const held = this.entries[position];
    return isSameContent(held, entry) ? held : undefined;
  }
}

const idOf = (entry: unknown): string => (isRecord(entry) ? textOf(entry.id) : '');

class JsonReader {
  private at = 0;

  constructor(private readonly text: string) {}

  /** The next character that isn't blank; the empty text at the end. */
  next(): string {
    while (/\s/.test(this.text.charAt(this.at))) this.at += 1;
    return this.text.charAt(this.at);
  }

  take(character: string): void {
    if (this.next() !== character) throw new SyntaxError('The text is not valid JSON.');
    this.at += 1;
  }

  /** Begins a list or record; false when it is empty. */
  begin(start: string, end: string): boolean {
    this.take(start);
    const isEmpty = this.next() === end;
    if (isEmpty) this.take(end);
    return !isEmpty;
  }

  /** Takes what stands behind an item; false when that is the end. */
  goOn(end: string): boolean {
    const hasMore = this.next() === ',';
    this.take(hasMore ? ',' : end);
    return hasMore;
  }

  /** Takes the text of a whole record if it comes next. */
  takeText(expected: string): boolean {
    this.next();
    const end = this.at + expected.length;
    // Engines compare two texts much faster than they look for one inside the other.
    const isNext = expected !== '' && this.text.slice(this.at, end) === expected;
    if (isNext) this.at = end;
    return isNext;
  }

  takeName(): string {
    const name = this.takeValue();
    if (typeof name !== 'string') throw new SyntaxError('The text is not valid JSON.');
    return name;
  }

  takeValue(): unknown {
    this.next();
    const start = this.at;
    this.at = endOfValue(this.text, start);
    return JSON.parse(this.text.slice(start, this.at));
  }
}

function endOfValue(text: string, start: number): number {
  let depth = 0;
  for (let at = start; at < text.length; at += 1) {
    const character = text.charAt(at);
    if (character === '"') {
      at = endOfText(text, at);
      if (depth === 0) return at + 1;
    } else if (character === '{' || character === '[') {
      depth += 1;
    } else if (character === '}' || character === ']') {
      if (depth === 0) return at;
      depth -= 1;
      if (depth === 0) return at + 1;
    } else if (character === ',' && depth === 0) {
      return at;
    }
  }
  return text.length;
}

/** Where the quotation mark stands that ends the text begun here. */
function endOfText(text: string, start: number): number {
  let end = text.indexOf('"', start + 1);
  while (end > 0) {
    let backslashes = 0;
    while (text.charAt(end - 1 - backslashes) === '\\') backslashes += 1;
    if (backslashes % 2 === 0) return end;
    end = text.indexOf('"', end + 1);
  }
  return text.length;
}
