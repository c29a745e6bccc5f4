import { utf8Bytes } from '../../shared/sha256';

const DATA_CODEWORDS = 19;
const LONGEST_PAYLOAD = 17;
const BYTE_MODE = '0100';
const PADDING = [236, 17];

/** Version 1 with the lowest level of error correction: one block of 19 codewords. */
export function dataCodewords(payload: string): number[] {
  const bytes = [...utf8Bytes(payload)];
  if (bytes.length > LONGEST_PAYLOAD) {
    throw new Error('Worksheet QR payload is too long for compact Version 1 QR.');
  }
  const bits = BYTE_MODE + [bytes.length, ...bytes].map((byte) => byte.toString(2).padStart(8, '0')).join('');
  // With the indicator's four bits in front, the terminator's four always fill the last byte.
  const codewords = `${bits}0000`.match(/.{8}/g)!.map((byte) => Number.parseInt(byte, 2));
  const missing = DATA_CODEWORDS - codewords.length;
  return [...codewords, ...Array.from({ length: missing }, (_, index) => PADDING[index % 2]!)];
}

/** The powers of 2 in GF(256), twice over, so that two logarithms can be added without a remainder. */
const POWERS: number[] = [];
const LOGARITHMS: number[] = [];
for (let exponent = 0, power = 1; exponent < 2 * 255; exponent += 1) {
  POWERS[exponent] = power;
  LOGARITHMS[power] ??= exponent;
  power = power < 128 ? power * 2 : (power * 2) ^ 285;
}

const multiply = (a: number, b: number) => (a && b ? POWERS[LOGARITHMS[a]! + LOGARITHMS[b]!]! : 0);

/** The product of (x − 2⁰) … (x − 2⁶) without its leading 1. */
const GENERATOR = [127, 122, 154, 164, 11, 68, 117];

/** The Reed–Solomon remainder of the data. */
export function ecc(data: readonly number[]): number[] {
  let remainder = GENERATOR.map(() => 0);
  for (const codeword of data) {
    const factor = codeword ^ remainder[0]!;
    remainder = GENERATOR.map((coefficient, at) => (remainder[at + 1] ?? 0) ^ multiply(coefficient, factor));
  }
  return remainder;
}
