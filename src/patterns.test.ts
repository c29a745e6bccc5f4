/*
 * Reads the app's sources as text and fails when a forbidden way of writing turns up. The expected
 * lists name the offending files, so a failure shows where to look.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

/**
 * Gives paths relative to src and passes over tests, so the patterns in here don't find
 * themselves. Patterns must come without the g flag, which would make test() remember its place
 * from one file to the next.
 */
const filesWith = (pattern: RegExp): string[] =>
  readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file))
    .filter((file) => pattern.test(readFileSync(join('src', file), 'utf8')));

test('no pattern that is put together of texts names letters by `\\p`: the phone’s engine ends the app there', () => {
  expect(filesWith(/\\\\p\{/)).toEqual([]);
});

test('no pattern names its groups: the engine on which charges are timed can’t read that in a text', () => {
  // A letter has to follow, so lookbehinds such as `(?<=` and `(?<!` pass.
  expect(filesWith(/\(\?<[a-z]/i)).toEqual([]);
});

test('a pattern is put together once, and not wherever it is used: the phone’s engine takes long for each', () => {
  const made = /new RegExp\((?:[A-Z_]+|`(?:[^`$]|\$\{[A-Z_]+\})*`), '\w*'\)/.source;
  // Finds a pattern made right where it is used or kept in a lower-case constant; one kept in an
  // upper-case constant passes.
  const used = [`(?:match|matchAll|replace|search|split)\\(${made}`, `${made}\\.(?:exec|test)\\(`];
  expect(filesWith(new RegExp([...used, `const [a-z]\\w* = ${made}`].join('|')))).toEqual([]);
});

test('the pages of records draw fields by their form alone, which knows what it can save', () => {
  const drawing = filesWith(/import .*\/form\/Form(Input|Fields)'/).filter((file) =>
    file.startsWith(join('records', 'screens')),
  );
  expect(drawing).toEqual([join('records', 'screens', 'use-record-form.ts')]);
});

test('no text on results calls clicks or hits right: beside LEFT, that is a side', () => {
  const praised = /[`'][^`'\n]*\b(?:hits?|was|were) right\b/;
  /[`'][^`'\n]*\b(?:it|that|this|clicks|dial|results?|hit|\}) (?:(?:is|are|was|were) )?right\b(?! of)/;
  // The dots also match the path separator, whichever the system uses.
  const ofResults = filesWith(praised).filter((file) =>
    /^(?:calibration.shots|solution.(?:announ|beside))/.test(file),
  );
  expect(ofResults).toEqual([]);
});
