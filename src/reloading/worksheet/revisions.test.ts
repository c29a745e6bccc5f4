/*
 * Checks how the revisions of a form are numbered, kept in a history, merged from two phones and
 * found again by their printed code. A small helper builds the templates, with one column for each
 * letter, so different letters mean a different structure. Results are mostly compared as short
 * strings of id, revision and name. Each test makes its own history, so their order doesn't
 * matter.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import { compactTemplatePayload } from '../../paper/qr/worksheet-payload';
import { resolveReloadWorksheetRevision as resolve, uniqueReloadWorksheetTemplates } from './revisions';
import { resolveReloadWorksheetFromQr as lookUp } from './scanned-code';
import {
  currentWorksheet,
  knownWorksheets,
  mergeWorksheetTemplateHistory,
  repairWorksheetSettings,
  withCurrentWorksheet,
} from './settings';
import { createReloadWorksheetTemplate } from './template';

/**
 * "ab" gives two custom number columns with the keys a and b. The empty builtInFieldKeys is
 * needed: left out, the six built-in columns would come first.
 */
const form = (revision: number, labels: string, name = 'Form', id = 'form') =>
  createReloadWorksheetTemplate({
    id,
    revision,
    name,
    layout: 'individual_rounds',
    builtInFieldKeys: [],
    customFields: [...labels].map((label) => ({ label })),
  });

/**
 * Columns don't show here, so two equal strings may still be two structures.
 */
const names = (forms: readonly { id: string; revision: number; name: string }[]) =>
  forms.map(({ id, revision, name }) => `${id} ${revision} ${name}`);

test('a known form is used again under its new name; another one is the next revision', () => {
  const history = [form(1, 'ab'), form(3, 'abc')];
  const current = form(3, 'abc', 'Newest');
  // Revision 3 is held already with the same columns, so it only takes the new name and keeps its
  // place.
  expect(names(uniqueReloadWorksheetTemplates(current, history))).toEqual(['form 1 Form', 'form 3 Newest']);
  // The columns decide, not the number: "ab" is revision 1, whatever the candidate's 7 says.
  expect(names([resolve(current, history, form(7, 'ab', 'Old one'))])).toEqual(['form 1 Old one']);
  // The highest known revision of this id is 3, so the next is 4; the gap at 2 isn't filled.
  expect(resolve(current, history, form(1, 'abd')).revision).toBe(4);
  // No revision of this id is known, so counting starts at 1 and the candidate's 9 is dropped.
  expect(resolve(current, history, form(9, 'x', 'Other', 'other')).revision).toBe(1);
});

test('the document knows every form that was current', () => {
  let document = createDefaultData();
  const first = currentWorksheet(document);
  document = withCurrentWorksheet(document, form(1, 'ab'));
  document = withCurrentWorksheet(document, form(1, 'ab', 'Renamed'));
  expect(currentWorksheet(document).name).toBe('Renamed');
  expect(names(knownWorksheets(document))).toEqual([...names([first]), 'form 1 Renamed']);
});

test('sound settings keep their objects, and a form that stands twice stays where it stood first', () => {
  const stored = {
    reloadWorksheetTemplate: form(2, 'b'),
    reloadWorksheetTemplates: [form(2, 'b'), form(1, 'a')],
  };
  // The current form is in the list already, so nothing is appended and the very same array must
  // come back.
  expect(repairWorksheetSettings(stored).reloadWorksheetTemplates).toBe(stored.reloadWorksheetTemplates);
  const twice = { ...stored, reloadWorksheetTemplates: [form(2, 'b'), form(1, 'a'), form(2, 'b')] };
  expect(names(repairWorksheetSettings(twice).reloadWorksheetTemplates)).toEqual([
    'form 2 Form',
    'form 1 Form',
  ]);
});

test('of two phones that gave one number to two forms, both stay, and their code names neither', () => {
  const here = { reloadWorksheetTemplate: form(2, 'ab'), reloadWorksheetTemplates: [form(1, 'a')] };
  const there = {
    reloadWorksheetTemplate: form(2, 'ac'),
    reloadWorksheetTemplates: [form(1, 'a', 'New name')],
  };
  const history = mergeWorksheetTemplateHistory(here, there);
  expect(names(history)).toEqual(['form 1 New name', 'form 2 Form', 'form 2 Form']);
  // The code is made of id and revision alone, so it fits both "ab" and "ac", and two matches give
  // null.
  expect(lookUp(here.reloadWorksheetTemplate, history, compactTemplatePayload('form', 2))).toBeNull();
  expect(lookUp(here.reloadWorksheetTemplate, history, compactTemplatePayload('form', 1))).toBe(history[0]);
  // Two forms numbered 2 still count as one highest number, so the next is 3.
  expect(resolve(history[1], history, form(1, 'abc')).revision).toBe(3);
});

test.each([
  ['the whole code in small letters', (code: string) => ` ${code.toLowerCase()} `, true],
  ['a code among other words', (code: string) => `form ${code}`, true],
  ['the checksum alone', (code: string) => code.split('|')[1], true],
  ['another revision of the form', () => compactTemplatePayload('form', 9), false],
  ['an empty text', () => ' ', false],
])('looks a form up by %s', (_, scanned, isFound) => {
  // No code can name the last two: they must not keep the others from being found.
  const history = [form(1, 'a'), form(2, 'b'), form(10_000, 'c'), form(1, 'd', 'Long', 'x'.repeat(161))];
  // The scanned text is put into capitals and searched for a code, so small letters, blanks and
  // words around it do no harm.
  const found = lookUp(form(1, 'a'), history, scanned(compactTemplatePayload('form', 2)));
  expect(found).toEqual(isFound ? history[1] : null);
});
