/*
 * Checks when a note needs a question about its charge and when an earlier answer still covers it.
 * The tables try the word readers by themselves: a former note against a new one, then single
 * notes for words of a charge or a warning. The last test runs the whole path, with answers fed
 * back into loadNotesDoubt.
 */
import { expect, test } from 'vitest';
import { answerTo } from '../../called-right';
import { knownCharge } from '../known-charge';
import { loadNotesDoubt } from '../words-doubts';
import { isAnsweredBy } from './answered-notes';
import { isOnlyOfShooting } from './range-words';
import { mayTellOfCharge } from './told-of-charge';

// A note without hints is covered whatever it replaces, so “Matrize nachgestellt” passes.
// Otherwise the pieces of the former note must turn up again in order: “-0,5” and “0,5” are
// different pieces, and “no” isn't found in “heaped scoops”, so neither answer carries over.
test.each([
  ['Lapua, 4th firing', 'Lapua 4th firing', true],
  ['Lapua, 4th firing', 'Matrize nachgestellt', true],
  ['a heaped scoop, each', 'A heaped scoop each. Lapua brass', true],
  ['a heaped scoop each', 'a heaped scoop each, and one more', false],
  ['no heaped scoops', 'heaped scoops', false],
  ['-0,5 gr', '0,5 gr', false],
  ['0.5 gr', '5 gr', false],
  ['Lapua, 4th firing', 'Lapua, 4th firing, randvoll', false],
  ['', 'Lapua, 4th firing', false],
])('what was said of “%s” holds for “%s”: %s', (former, note, isAnswered) => {
  const hints = (words: string) => mayTellOfCharge(words, ['Harrier']);
  expect(isAnsweredBy(former, note, hints)).toBe(isAnswered);
});

test.each([
  ['top!', true],
  ['Sauber · alles gut', true],
  ['ok?', false],
  ['gut gefüllt', false],
  ['best one', true],
  ['necks turned, annealed', true],
  ['annealed, one up', false],
  ['gave them 3', false],
])('“%s” says nothing that its owner is to be asked about: %s', (note, isNothing) => {
  expect(!mayTellOfCharge(note, ['Harrier'], 41)).toBe(isNothing);
});

test.each([
  ['wind 3 mph left', true],
  ['Very good, wind from the right', true],
  ['wind 3 mph left, stiff bolt lift', false],
  ['clean, but hard to open', false],
])('“%s” warns of nothing: %s', (note, isNothing) => {
  expect(isOnlyOfShooting(note)).toBe(isNothing);
});

test.each([
  ['Overall length 2.260 in', false],
  ['overfilled', true],
  ['a little over', true],
  ['overcharge', true],
  ['underthrown', true],
  ['overdone', true],
])('“%s” may tell of another charge: %s', (note, mayTell) => {
  expect(mayTellOfCharge(note, ['Harrier'])).toBe(mayTell);
});

test('small talk that nobody here can read costs one question for as much of a powder, and what tells of more one each time', () => {
  const rounds = { rifleId: 'r', cartridge: '.308 Win', bullet: 'Sitka MatchKing', bulletWeightGrains: 168 };
  const load = { ...rounds, powder: 'Harrier', powderChargeGrains: 41 };
  const published = [{ ...load, planId: 'p', plan: 'Ladder', mostGrains: 42.5 }];
  const notes = [
    '168 gr SMK, OAL 71.1',
    'Lekker dag op die baan, min wind',
    'Nuwe loop ingeskiet, skiet mooi reguit',
    'Vir die kompetisie op Bloemfontein',
    'Die kinders het gehelp',
    '2 gr meer as laas',
    'Doppies by Pieter gekoop',
    "'n skep ekstra",
  ];
  const answers: string[] = [];
  // The callback fills the same array that it passes on, so the order of the notes matters: an
  // answer counts for those after it.
  const asked = notes.filter((note) => {
    const doubt = loadNotesDoubt(note, { ...knownCharge(load, published), answers });
    if (doubt) answers.push(answerTo(doubt.message, note));
    return doubt !== undefined;
  });
  // notes[1] is the first unreadable one, and its answer covers 2, 3, 4 and 6. Those at 5 and 7
  // speak of more powder, which that answer doesn't reach.
  expect(asked).toEqual([notes[1], notes[5], notes[7]]);
});
