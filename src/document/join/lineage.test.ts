/*
 * Plays out meetings between a phone and a server, and checks what their lineages tell of them.
 * Documents that say one dope record at different times are marked, uploaded and taken in, so each
 * lineage grows as the steps run. The tests then ask which side changed the record, or whether a
 * server goes on from a phone's copy.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../defaults';
import type { LocalData } from '../local-data';
import {
  asUpload,
  compareLineages,
  contentMark,
  goesOnFrom,
  lineageAfterMeeting,
  withMarks,
} from './lineage';

const dope = (updatedAt: string) => ({ id: 'dope', updatedAt });
const mark = (updatedAt: string) => contentMark(dope(updatedAt));
/**
 * Keeps the lineage as it was, so the new mark is unknown there until `withMarks` adds it.
 */
const saying = (document: LocalData, updatedAt: string): LocalData => ({
  ...document,
  dopeRecords: [dope(updatedAt)],
});
/**
 * Marks come first: what stands before the upload's name counts as common at the next meeting.
 */
const uploaded = (document: LocalData, name: string) => asUpload(withMarks(document), name);
const taken = (local: LocalData, server: LocalData): LocalData => ({
  ...server,
  lineage: lineageAfterMeeting(local, server),
});

const first = uploaded(saying(createDefaultData(), '1'), 'first');
const phone = taken(createDefaultData(), first);

test('a side that still has what the other has replaced is the one that changed nothing', () => {
  const second = uploaded(saying(phone, '2'), 'second');
  // The second upload grew from the phone's lineage and so knows mark 1, while the phone has never
  // met mark 2.
  expect(compareLineages(phone, second)(mark('1'), mark('2'))).toBe('remote');
  expect(compareLineages(taken(phone, second), first)(mark('2'), mark('1'))).toBe('local');
  expect(compareLineages(saying(phone, '3'), second)(mark('3'), mark('2'))).toBe('both');
});

test('a server that was set up again from a backup is known by what it lacks', () => {
  const second = uploaded(saying(phone, '2'), 'second');
  const third = uploaded(saying(taken(phone, second), '3'), 'third');
  expect(goesOnFrom(third, taken(phone, second))).toBe(true);
  expect(goesOnFrom(first, taken(phone, second))).toBe(false);
  // This upload branched off before the second one, so it lacks that one's name.
  expect(goesOnFrom(uploaded(saying(phone, '4'), 'other'), taken(phone, second))).toBe(false);
});

test('with releases that keep no lineage, what the phone had in common with the server counts', () => {
  const written = { ...saying(phone, '2'), lineage: undefined };
  expect(compareLineages(phone, written)(mark('1'), mark('2'))).toBe('remote');
  expect(compareLineages(saying(phone, '3'), written)(mark('3'), mark('1'))).toBe('local');
  const tried = withMarks(saying(phone, '3'));
  // Mark 3 was added after the last upload's name, so it isn't credited to a server without a
  // lineage.
  expect(compareLineages(tried, written)(mark('3'), mark('2'))).toBe('both');
  const again = { ...saying(phone, '4'), updatedAt: '2026-05-01T06:00:00.000Z', lineage: undefined };
  expect(compareLineages(taken(tried, written), again)(mark('2'), mark('4'))).toBe('remote');
});

test('a long history forgets its beginning, and nothing that the record still holds', () => {
  // These 25,000 marks make 199,999 characters, above the limit of 160,000. The last 80,000 stay,
  // and mark 1 is added anew because the record still says it.
  const marks = Array.from({ length: 25_000 }, (_, i) => String(i).padStart(7, '0')).join(' ');
  const { lineage } = withMarks({ ...phone, lineage: { upload: 'X', marks } });
  expect(lineage!.marks.length).toBeLessThan(marks.length);
  expect(lineage!.marks).toContain(mark('1'));
  expect(lineage!.marks).toContain('0024999');
});
