/*
 * Checks by tables how a typed date is read, and what is asked where it is doubtful. readTypedDate
 * gives the date as year, month and day, with the time where one was typed, or null where it
 * settles on no day. dateDoubt is handed the current time and may give a message, one suggested
 * date or several readings to choose from. Two tables for readTypedDate fake the clock, as it
 * takes no such argument.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { dateDoubt, readTypedDate } from './typed-date';

// Between slashes, day and month count only if one order fits: 25 can't be a month and 7/7 is the
// same either way, but 7/3 gives null. With points and the year last, the day comes first. Hours
// come out of 24: 12:05:33 AM becomes 00:05:33, and 12:20 pm stays 12:20.
test.each([
  ['2026-12-25', '2026-12-25'],
  [' 2026/3/7 ', '2026-03-07'],
  ['25.12.2026', '2026-12-25'],
  ['7.3.2026', '2026-03-07'],
  ['12/25/2026', '2026-12-25'],
  ['25/12/2026', '2026-12-25'],
  ['7/7/2026', '2026-07-07'],
  ['7/3/2026', null], // The 7th of March here, the 3rd of July there.
  ['Dec 25, 2026', '2026-12-25'],
  ['25 December 2026', '2026-12-25'],
  ['26 aug 2006', '2006-08-26'],
  ['26-Aug-06', '2006-08-26'],
  ['26.aug.2006', '2006-08-26'],
  ['26aug2006', '2006-08-26'],
  ['26. maj 2006', '2006-05-26'],
  ['3 desember 2019 14:30', '2019-12-03 14:30'],
  ['25/8-06', '2006-08-25'],
  ['25. 8. 2006', '2006-08-25'],
  ['5/8-06', null],
  ['May 01, 2026 10:12', '2026-05-01 10:12'],
  ['June 7th, 1995', '1995-06-07'],
  ['7 juin 1995', '1995-06-07'],
  ['1er août 1995', '1995-08-01'],
  ['3. März 2019', '2019-03-03'],
  ['3 mrt. 2019', '2019-03-03'],
  ['3 Desember 2019', '2019-12-03'],
  ['7 de junio de 1995', '1995-06-07'],
  ["2 Oktober '89", '1989-10-02'],
  ['3 Mrt 93', '1993-03-03'],
  ['12 Okt 05', '2005-10-12'], // Beside a month’s name, the year stands last.
  ["Dec 25, '98", '1998-12-25'],
  ['vrydag 6 Mei 1994', '1994-05-06'],
  ['Fri., May 6, 1994', '1994-05-06'],
  ['Mar 6 1994', '1994-03-06'], // No mardi.
  ['lot 6 Mei 1994', null],
  ['7 jui 1995', null], // Two French months begin so.
  ['7 marble 2019', null],
  ['2026-12-25 08:30', '2026-12-25 08:30'],
  ['2026-12-25T08:30:00.000Z', '2026-12-25T08:30:00.000Z'],
  ['2028-02-29', '2028-02-29'],
  ['2026-02-29', null],
  ['31.4.2026', null],
  ['2026-13-01', null],
  ['2026-12-255', null],
  ['2026-12-25 25:00', null],
  ['25.12.26', '2026-12-25'],
  ['25/12/26', null], // Some put the year first.
  ['27/12/26, 9:20 am', '2026-12-27 09:20'], // Not of 1927.
  ['98.03.14', '1998-03-14'],
  ['3/14/98', '1998-03-14'],
  ['14.3.98', '1998-03-14'],
  ['98-03-14', '1998-03-14'],
  ['December 27, 2026 at 9:20 AM', '2026-12-27 09:20'],
  ['December 27, 2026 at 9:20\u202fPM', '2026-12-27 21:20'],
  ['12/27/26, 12:05:33 AM', '2026-12-27 00:05:33'],
  ['2026-12-27, 9:20 a.m.', '2026-12-27 09:20'],
  ['27 Dec 2026, 12:20 pm', '2026-12-27 12:20'],
  ['Sunday, 27 December 2026 at 09:20:33 SAST', '2026-12-27 09:20:33'],
  ['Sun Dec 27 09:20:33 2026', '2026-12-27 09:20:33'],
  ['Sun Dec 27 2026 09:20:33 GMT+0200 (South Africa Standard Time)', '2026-12-27 09:20:33'],
  ['2026-12-27 09:20:33 +0200', '2026-12-27 09:20:33+0200'],
  ['9:20 AM 12/27/2026', '2026-12-27 09:20'],
  ['Dec-27-2026 9:20', '2026-12-27 09:20'],
  ['27. Dezember 2026 um 09:20', '2026-12-27 09:20'],
  ['søndag den 27. december 2026 kl. 09.20.33', '2026-12-27 09:20:33'],
  ['27.12.2026 klo 9.20', '2026-12-27 09:20'],
  ['27 déc. 2026, 09 h 20 min 33 s', '2026-12-27 09:20:33'],
  ['27 de diciembre de 2026 a las 9:20 a. m.', '2026-12-27 09:20'],
  ['27 dicembre 2026 alle ore 09:20', '2026-12-27 09:20'],
  ['27 December 2026 at noon', null],
  ['last summer', null],
  ['Lot 2026', null],
  ['', null],
])('reads %j as %j', (typed, date) => {
  expect(readTypedDate(typed)).toBe(date);
});

// Seen from noon on 30 December 2026, that morning still counts, while the 31st must be of 2025.
// 29.2. goes back to 2024, the latest leap year, and 31.4. exists in no year.
test.each([
  ['28.12.', '2026-12-28'],
  ['28. 12.', '2026-12-28'],
  ['30.12. 08:30', '2026-12-30 08:30'],
  ['31.12.', '2025-12-31'],
  ['25 Oct 08:30', '2026-10-25 08:30'],
  ['29.2.', '2024-02-29'],
  ['31 Dec', '2025-12-31'],
  ['Dec 19th', '2026-12-19'],
  ['19th of Dec', '2026-12-19'],
  ['Mo, 28. Dez.', '2026-12-28'],
  ['28.12', null], // “03.05” may be a month and its year.
  ['31.4.', null],
])('without a year, %j is the latest such day: %j', (typed, date) => {
  // Months count from 0 in Date, so 11 is December. Timers stay real, as only Date is faked.
  vi.useFakeTimers({ now: new Date(2026, 11, 30, 12), toFake: ['Date'] });
  // Runs after a failed expectation, too, so the fixed clock can't leak into the next row.
  onTestFinished(() => void vi.useRealTimers());
  expect(readTypedDate(typed)).toBe(date);
});

// 4.1.27 is only five days ahead. For 4.1.77, 1977 is just under 50 years back and 2077 just over
// 50 ahead, so 1977 wins.
test.each([
  ['4.1.27', '2027-01-04'],
  ['Jan 4, 27', '2027-01-04'],
  ['27-01-04', null], // Either of the 4th in 2027, or the 27th in 2004.
  ['27/12/26', '2026-12-27'], // Nobody dates what is a year ahead.
  ['4.1.77', '1977-01-04'],
])('at the end of 2026, the year of %j is the nearest: %j', (typed, date) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 30, 12), toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  expect(readTypedDate(typed)).toBe(date);
});

const NOON = new Date(2026, 11, 25, 12);

// The columns are the typed text, a part of the message and the date suggested instead. That keeps
// day and month but takes the latest year in which they aren't ahead of NOON: 2062-12-20 becomes
// 2026-12-20, and 2026-12-26 becomes 2025-12-26. Without a day, as in May 1922, there is a message
// but no suggestion.
test.each([
  ['2026-12-25', undefined, undefined],
  ['1987-06-01', undefined, undefined],
  ['', undefined, undefined],
  ['2026-12-26', 'still to come', '2025-12-26'],
  ['2027-01-03', 'still to come', '2026-01-03'],
  ['4.1.27', 'still to come', '2026-01-04'],
  ['2062-12-20', 'still to come', '2026-12-20'],
  ['1926-12-20', 'long past', '2026-12-20'],
  ['0026-12-20', 'long past', '2026-12-20'],
  ['30.2.2026', 'is no date: February 2026 has no 30th.', undefined],
  ['31.2.24', 'February 2024 has no 31st', undefined], // And not of 2031.
  ['31/2/24', 'February 2024 has no 31st', undefined],
  ['31 April 2026', 'April 2026 has no 31st', undefined],
  ['2026-02-29', 'February 2026 has no 29th', undefined],
  ["spring '22", undefined, undefined],
  ['2027', 'still to come', undefined],
  ['May 1922', 'long past', undefined],
  ['before the move', 'is no date that can be read', undefined],
])('asks about %j: %s', (typed, told, instead) => {
  const doubt = dateDoubt(typed, NOON);
  if (told) expect(doubt?.message).toContain(told);
  else expect(doubt).toBeUndefined();
  expect(doubt?.instead).toBe(instead);
});

// The day-first reading is offered first. 12/11/2027 is ahead in both orders, so both are offered
// in 2026, while 30/2/2027 fits neither. 3/23 may be a month with its year or a day without one.
// NOON is itself a Friday, so "Fri" means the one a week before.
test.each([
  ['11/2/2019', ['2019-02-11', '2019-11-02']],
  ['1/2/03', ['2003-02-01', '2003-01-02']],
  ['5/8-06', ['2006-08-05', '2006-05-08']],
  ['1/12/2026 08:30', ['2026-12-01 08:30', '2026-01-12 08:30']],
  ['12/11/2027', ['2026-11-12', '2026-12-11']],
  ['30/2/2027', undefined],
  ['7 jui 1995', ['1995-06-07', '1995-07-07']],
  ['3/23', ['March 2023', '2026-03-23']],
  ['feb 23', ['February 2023', '2026-02-23']],
  ['yesterday', ['2026-12-24']],
  ['i går', ['2026-12-24']],
  ['last Saturday', ['2026-12-19']],
  ['Fri', ['2026-12-18']],
])('offers the days that %j can be', (typed, days) => {
  expect(dateDoubt(typed, NOON)?.readings?.map(({ enters }) => enters)).toEqual(days);
});

test('a date that is still to come in every reading is none that can’t be read', () => {
  // Both 2 January and 1 February 2027 lie after NOON.
  expect(dateDoubt('02/01/2027', NOON)?.message).toBe('“02/01/2027” is still to come. Which day is meant?');
});

test('a day is offered in words', () => {
  const labels = dateDoubt('11/2/2019', NOON)?.readings?.map(({ label }) => label);
  expect(labels).toEqual(['11 February 2019', '2 November 2019']);
});
