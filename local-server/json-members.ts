import { setImmediate as othersAreServed } from 'node:timers/promises';

const byteOf = (character: string) => character.charCodeAt(0);
const [QUOTE, BACKSLASH, UNICODE] = [byteOf('"'), byteOf('\\'), byteOf('u')];
const [COMMA, COLON, SPACE] = [byteOf(','), byteOf(':'), byteOf(' ')];
const [RECORD, RECORD_END] = [byteOf('{'), byteOf('}')];
const [LIST, LIST_END] = [byteOf('['), byteOf(']')];

/** Tells of each byte whether it is one of these. */
function oneOf(characters: string): Uint8Array {
  const bytes = new Uint8Array(256);
  for (const character of characters) bytes[byteOf(character)] = 1;
  return bytes;
}
const BLANK = oneOf(' \n\r\t');
const ESCAPED = oneOf('"\\/bfnrt');
const IN_TEXT = new Uint8Array(256).fill(1, SPACE);
IN_TEXT[QUOTE] = 0;
IN_TEXT[BACKSLASH] = 0;
const HEX_DIGIT = oneOf('0123456789abcdefABCDEF');
const IN_PLAIN_VALUE = oneOf('0123456789+-.Eaeflnrstu');
const PLAIN_VALUE = /^(?:-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[Ee][+-]?\d+)?|true|false|null)$/;

/** Goes over JSON, and builds nothing of it. */
class JsonWalk {
  at = 0;

  constructor(private readonly json: Buffer) {}

  fail(): never {
    throw new SyntaxError('This text is not valid JSON.');
  }

  private isOne(bytes: Uint8Array, at: number): boolean {
    return bytes[this.json[at]!] === 1;
  }

  private skipAll(bytes: Uint8Array): void {
    const { json } = this;
    let { at } = this;
    while (bytes[json[at]!] === 1) at += 1;
    this.at = at;
  }

  /** The next byte that isn't blank; none at the end. */
  next(): number | undefined {
    this.skipAll(BLANK);
    return this.json[this.at];
  }

  take(byte: number): boolean {
    const isNext = this.next() === byte;
    if (isNext) this.at += 1;
    return isNext;
  }

  skip(byte: number): void {
    if (!this.take(byte)) this.fail();
  }

  skipText(): void {
    this.skip(QUOTE);
    this.skipAll(IN_TEXT);
    while (this.json[this.at] === BACKSLASH) {
      this.skipEscape();
      this.skipAll(IN_TEXT);
    }
    if (this.json[this.at] !== QUOTE) this.fail();
    this.at += 1;
  }

  private skipEscape(): void {
    const digits = this.json[this.at + 1] === UNICODE ? 4 : 0;
    if (digits === 0 && !this.isOne(ESCAPED, this.at + 1)) this.fail();
    this.at += 2;
    for (const end = this.at + digits; this.at < end; this.at += 1) {
      if (!this.isOne(HEX_DIGIT, this.at)) this.fail();
    }
  }

  /** A number or a word. */
  skipPlainValue(): void {
    const start = this.at;
    this.skipAll(IN_PLAIN_VALUE);
    if (!PLAIN_VALUE.test(this.json.toString('latin1', start, this.at))) this.fail();
  }
}

export const isList = (json?: Buffer): boolean => json?.[0] === LIST;

/** The text, number or word that is written; nothing for what holds other values. */
export const plainValue = (json?: Buffer): unknown =>
  !json || json[0] === LIST || json[0] === RECORD ? undefined : JSON.parse(json.toString());

/** Phones read JSON some 500 levels deep, and what is kept may lie a little deeper in a reply. */
const DEEPEST = 400;
const LONGEST_NAME = 100;
/** Some milliseconds' work. */
const VALUES_AT_ONCE = 50_000;

/**
 * Members of a JSON object, each as it was written; null when the JSON is no object. However many values they hold,
 * that takes no memory, and others are served meanwhile.
 */
export async function findMembers<Name extends string>(
  json: Buffer,
  names: readonly Name[],
): Promise<Partial<Record<Name, Buffer>> | null> {
  const walk = new JsonWalk(json);
  const found: Partial<Record<Name, Buffer>> = {};
  if (walk.next() !== RECORD) return null;

  /** The ends of what is open, the innermost last. */
  const ends: number[] = [];
  let member: { name?: Name; start: number } = { start: 0 };

  function beginMember() {
    walk.next();
    const start = walk.at;
    walk.skipText();
    const name = json.subarray(start, walk.at);
    walk.skip(COLON);
    walk.next();
    if (ends.length > 1) return;
    const written = name.length > LONGEST_NAME ? '' : JSON.parse(name.toString());
    member = { name: names.find((wanted) => wanted === written), start: walk.at };
  }

  let values = 0;
  do {
    values += 1;
    if (values % VALUES_AT_ONCE === 0) await othersAreServed();
    const first = walk.next();
    if (first === RECORD || first === LIST) {
      walk.skip(first);
      const end = first === RECORD ? RECORD_END : LIST_END;
      ends.push(end);
      if (ends.length > DEEPEST) walk.fail();
      if (walk.next() !== end) {
        if (first === RECORD) beginMember();
        continue;
      }
    } else if (first === QUOTE) {
      walk.skipText();
    } else {
      walk.skipPlainValue();
    }
    // A value has ended, and with it perhaps what it lies in.
    for (;;) {
      if (ends.length === 1 && member.name) found[member.name] = json.subarray(member.start, walk.at);
      if (ends.length === 0 || walk.take(COMMA)) break;
      walk.skip(ends.pop()!);
    }
    if (ends.at(-1) === RECORD_END) beginMember();
  } while (ends.length > 0);
  if (walk.next() !== undefined) walk.fail();
  return found;
}
