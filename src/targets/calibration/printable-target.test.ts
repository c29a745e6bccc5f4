import { readFileSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { sha256Bytes } from '../../shared/sha256';
import { createPrintableTarget, type PrintableTargetInput } from './printable-target';
import {
  PRINTABLE_TARGET_LOGO_ASSET_SHA256,
  printableTargetTemplateChecksumForVersion,
  printableTargetTemplateIdentity,
} from './template';

const SHEET: PrintableTargetInput = { mode: 'zero-group', paperSize: 'a4' };
const targetId = 'QNT-0123456789AB';

test('a new sheet gets a random id and keeps only labels that say something', () => {
  const target = createPrintableTarget(
    {
      ...SHEET,
      context: { profileLabel: ' Veld \t  rifle ', loadLabel: ' \n ', distanceLabel: 'm'.repeat(96) },
    },
    () => 0.9999999999999999,
  );
  expect(target).toEqual({
    ...SHEET,
    targetId: 'QNT-ZZZZZZZZZZZZ',
    context: { profileLabel: 'Veld rifle', distanceLabel: 'm'.repeat(96) },
  });
  expect(createPrintableTarget(target)).toEqual(target);
  expect(createPrintableTarget({ ...SHEET, context: { loadLabel: ' ' } })).not.toHaveProperty('context');
});

test.each<[string, object, string]>([
  ['mode first', { mode: 'plinking', paperSize: 'A4' }, 'Unsupported printable target mode: plinking'],
  ['paper', { paperSize: 'A4' }, 'Unsupported target paper size: A4'],
  ['empty id', { targetId: '' }, 'QNT-XXXXXXXXXXXX'],
  ['id in lower case', { targetId: targetId.toLowerCase() }, 'QNT-XXXXXXXXXXXX'],
  [
    'long label',
    { context: { loadLabel: `\0${'x'.repeat(96)}` } },
    'Load label must be 96 characters or fewer.',
  ],
  [
    'control',
    { context: { distanceLabel: 'a\u007fb' } },
    'Distance label cannot contain control characters.',
  ],
  ['number', { context: { profileLabel: 308 } }, 'Profile label must be plain text.'],
])('refuses a sheet with a bad %s', (_, change, message) => {
  expect(() => createPrintableTarget({ ...SHEET, ...change } as PrintableTargetInput)).toThrow(message);
});

test.each([1, -0.1, Number.NaN])('a random source that gives %d is not asked again', (fraction) => {
  const random = vi.fn(() => fraction);
  expect(() => createPrintableTarget(SHEET, random)).toThrow('random source');
  expect(random).toHaveBeenCalledTimes(1);
});

test('the code names the sheet and the exact template that it was drawn with', () => {
  const current = printableTargetTemplateIdentity({ ...SHEET, targetId });
  const legacy = printableTargetTemplateIdentity({ ...SHEET, targetId }, '1.0');
  const other = printableTargetTemplateIdentity({ ...SHEET, targetId: 'QNT-000000000000' });
  expect(current.qrPayload).toMatch(/^QNT1\|[0-9A-Z]{7}\|[0-9A-Z]{3}$/);
  expect(current.qrPayload.endsWith(current.templateChecksum.slice(-3))).toBe(true);
  expect(legacy.templateChecksum).not.toBe(current.templateChecksum);
  expect(other.templateChecksum).toBe(current.templateChecksum);
  expect(other.qrPayload).not.toBe(current.qrPayload);
  expect(() => printableTargetTemplateIdentity({ ...SHEET, targetId }, '2.0')).toThrow(
    'Unsupported printable target template version: 2.0.',
  );
});

/** Sheets on paper carry these: they may change only together with the template's version. */
test('the checksums of published templates stay', () => {
  expect(printableTargetTemplateChecksumForVersion('1.0', 'zero-group', 'letter')).toBe('01VO924');
  expect(printableTargetTemplateChecksumForVersion('1.1', 'zero-group', 'letter')).toBe('1BF2RHG');
});

test('the template names the logo that the app ships', () => {
  expect(sha256Bytes(readFileSync('assets/tallowvane-logo.png'))).toBe(PRINTABLE_TARGET_LOGO_ASSET_SHA256);
});
