/*
 * Sets out how two records of shooting are edited: a DOPE record and a chronograph session. A DOPE
 * record that follows from the result of a shot can only be looked at here, and a button leads to
 * that result. A session can be changed, but its lists of velocities depend on each other and its
 * report on them, so they are reconciled with the stored session after the fields are read. That
 * step needs both what was typed and the stored item.
 */
import { CLOCK_FACE, hourOnFace, readClockHour } from '../../../ballistics/condition-fields';
import { whyNotCounting } from '../../../calibration/shots/dope-exceptions';
import { loadOfResult } from '../../../calibration/shots/dope-record-texts';
import { HORIZONTAL_SIDES, VERTICAL_SIDES } from '../../../calibration/shots/entry/result-entries';
import { shotOfRecord } from '../../../calibration/shots/entry/save-result';
import { asCorrected, asMeasured } from '../../../chronograph/left-out';
import { reportByNow } from '../../../chronograph/report-lines';
import { loadOfSession } from '../../../records/names/load-then';
import { shotOn } from '../../../records/names/session-words';
import { readAsMetres, stringDoubt } from '../../../records/plausible/plausible-string';
import { ABOUT } from '../../../records/record-words';
import { isSameContent } from '../../../shared/same-content';
import { listOf, type Stored, textOf } from '../../../shared/stored-values';
import { parseEditorNumber } from '../../../ui/form/typed-number';
import { choice, date, impact, NOTES, number, optionalNumber, text, velocities, yesOrNo } from '../fields';
import { wordsAbout } from '../judged-fields';
import { ABOUT_ITS_LOAD, type EditKind, NOT_NEGATIVE, POSITIVE, recordName, UNKNOWN_LOAD } from './edit-kind';

/**
 * Has a parser of its own, since a clock hour can be written in ways that a plain number can't:
 * `readClockHour` helps to read the text, and `hourOnFace` then settles the hour.
 */
const WIND_FROM = {
  ...number('windFromClock', 'Wind from clock', 'Wind clock', { min: 0, max: 12 }, (typed) =>
    hourOnFace(parseEditorNumber(typed, 'Wind clock', readClockHour)),
  ),
  hint: CLOCK_FACE,
};

/**
 * The notes are judged beside the load that `loadId` points to. If that load isn't in the
 * document, the judge gets undefined for it.
 */
export const DOPE: EditKind = {
  title: 'Edit DOPE record',
  ...ABOUT_ITS_LOAD,
  context: {
    label: 'Rifle and load',
    // Each half has its own fallback, so one lost link doesn't hide the other name: at worst this
    // reads "Unknown rifle · Unknown load".
    value: (record, document) =>
      `${recordName(document, 'rifle', record.rifleId)} · ${loadOfResult(document, record) || UNKNOWN_LOAD}`,
  },
  links: ['rifleId', 'loadId'],
  // Changed alone, one of its values would contradict the others and the history.
  readOnlyReason: ({ id }, document) =>
    shotOfRecord(document, textOf(id)) &&
    (whyNotCounting(document, textOf(id)) ??
      'This record follows from the result of a shot. Correct that to change any of it.'),
  // Hangs on the same `shotOfRecord` test as the reason above, so a record locked because of its
  // shot also shows the way to correct it. Change both together.
  changedBy: ({ id }, document) => shotOfRecord(document, textOf(id)) && 'CORRECT RESULT',
  lines: [
    date('observedAt', 'Observed date / time', 'Observed date'),
    number('distanceM', 'Distance (m)', 'Distance', { min: 1 }),
    [
      number('elevationMoa', 'Elevation (MOA)', 'Elevation'),
      number('windMoa', 'Wind (MOA)', 'Wind correction'),
    ],
    'Conditions',
    [
      number('temperatureC', 'Temperature (°C)', 'Temperature'),
      number('pressureHpa', 'Pressure (hPa)', 'Pressure', { min: 1 }),
    ],
    [
      number('humidityPct', 'Humidity (%)', 'Humidity', { min: 0, max: 100 }),
      number('windSpeedKmh', 'Wind speed (km/h)', 'Wind speed', NOT_NEGATIVE),
    ],
    WIND_FROM,
    'Observed impact',
    [
      impact('impactVerticalCm', 'Vertical (cm)', 'Vertical impact', VERTICAL_SIDES),
      impact('impactHorizontalCm', 'Horizontal (cm)', 'Horizontal impact', HORIZONTAL_SIDES),
    ],
    yesOrNo('confirmed', 'Confirmed DOPE', 'Confirmed', 'Not confirmed'),
    NOTES,
  ],
};

/**
 * Raw velocities that can't be read are told before accepted ones, although they stand lower in
 * the form. Among values that can't stand, the captured date comes first.
 */
export const SESSION: EditKind = {
  title: 'Edit chronograph session',
  ...wordsAbout(ABOUT.chronographSession),
  context: {
    label: 'Load',
    value: (session, document) => loadOfSession(document, session) || UNKNOWN_LOAD,
  },
  links: ['loadId'],
  lines: [
    text('fileName', 'Session name / file name', 'Session name or file name is required.'),
    date('capturedAt', 'Captured date / time', 'Captured date', {
      required: false,
      placeholder: 'Not known',
      load: shotOn,
    }),
    choice('source', 'Source', [
      { value: 'manual', label: 'Manual' },
      { value: 'garmin', label: 'Garmin' },
      { value: 'labradar', label: 'Labradar' },
      { value: 'csv', label: 'CSV' },
    ]),
    velocities('acceptedVelocitiesFps', 'Accepted velocities (fps)', 'Accepted velocity', {
      required: true,
      hint: 'Separate readings with commas, spaces or new lines. Statistics are recalculated on save.',
      // The suggestion is joined with commas because it has to be a text that this same field can
      // read again. If the readings can't be taken as metres, the doubt stands without a
      // suggestion.
      doubt(value) {
        const doubt = stringDoubt(value as number[]);
        return doubt && { ...doubt, instead: readAsMetres(value as number[])?.join(', ') };
      },
    }),
    velocities('rejectedVelocitiesFps', 'Rejected velocities (fps)', 'Rejected velocity'),
    velocities('rawVelocitiesFps', 'Raw velocities (fps)', 'Raw velocity'),
    optionalNumber('estimatedBcG7', 'Estimated G7 BC', 'Estimated G7 BC', POSITIVE, null),
    {
      key: 'report',
      label: 'Session report',
      hint: 'One report line per row.',
      multiline: true,
      // Shows the report with the figures as they are now, not the stored lines. `complete` has to
      // compare with the same `reportByNow`, or an untouched report would look edited.
      load: (session) => reportByNow(session).join('\n'),
      // Blank rows are dropped and each line is trimmed: "First \n\n Second" becomes "First" and
      // "Second", and an empty field becomes an empty list.
      read: (typed) =>
        typed
          .split('\n')
          .map((line) => line.trim())
          .filter(Boolean),
    },
  ],
  readFirst: ['rawVelocitiesFps'],
  checkFirst: ['capturedAt'],
  // `read` is what the fields gave and `item` the session as it was stored. Nothing is written
  // into either of them; the result is a new object.
  complete(read, item) {
    const fpsOf = (session: Stored, key: string) => listOf(session[key]) as number[];
    // Taken from the stored session, not from the form, because it serves as the reference for
    // both lists and shows whether the raw field was edited.
    const raw = fpsOf(item, 'rawVelocitiesFps');
    // Each list is passed with its stored version and the stored raw readings, so that
    // `asMeasured` can relate a typed figure to the reading behind it. This has to come before the
    // raw readings are corrected, which starts from these results.
    const measured = Object.fromEntries(
      ['acceptedVelocitiesFps', 'rejectedVelocitiesFps'].map((key) => [
        key,
        asMeasured(fpsOf(read, key), fpsOf(item, key), raw),
      ]),
    );
    // A chronograph's own readings stand; what was typed may have been mistyped.
    const isTyped = item.source === 'manual' && isSameContent(read.rawVelocitiesFps, raw);
    // Only its figures follow the rounds: nobody has changed it.
    const isUntouched = isSameContent(read.report, reportByNow(item));
    // Later members win. The measured lists replace the typed ones, and the raw readings are only
    // corrected for a manual session whose raw field was left alone; for a "garmin" session, or
    // after an edit of that field, the spread adds nothing and the form's raw list stands. An
    // untouched report goes back to its stored lines, so figures worked out for display aren't
    // saved as if someone had typed them.
    return {
      ...read,
      ...measured,
      ...(isTyped && { rawVelocitiesFps: asCorrected({ ...measured, rawVelocitiesFps: raw }) }),
      report: isUntouched ? listOf(item.report) : read.report,
    };
  },
};
