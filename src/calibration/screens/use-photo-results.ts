import { useMemo, useRef } from 'react';
import { ask } from '../../core/asking';
import { useCore, useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import type { PhotoResults } from '../../targets/photos/finish-review';
import { readTypedNumber } from '../../ui/form/typed-number';
import { createCalibration } from '../calibration';
import { findShot } from '../ledger/ledger-lookup';
import { timeOfNextEntry } from '../ledger/ledger-time';
import { effectiveObservationForShot, isOfOtherRounds } from '../ledger/shot-results';
import { notedLast } from '../ledger/standing-shots';
import { otherThanPhotoQuestion, questionsBesidePhoto } from '../shots/entry/beside-photo';
import { entriesOnPhoto } from '../shots/entry/correction';
import { asFiredWithNamed } from '../shots/entry/fired-with';
import { nextClicksText } from '../shots/entry/next-steps';
import { noteAnew } from '../shots/entry/noted-anew';
import { otherRoundsText, readRounds, roundsEntries } from '../shots/entry/other-rounds';
import { createResultRequests } from '../shots/entry/result-requests';
import { withMeasuredResult } from '../shots/entry/save-result';
import { flightLedger } from '../shots/flight-ledger';
import { toldLedger } from '../shots/put-away';
import { besideEarlierAtZero, savedAtZero, UNSAVED } from '../shots/zero/said-by-result';
import { settledAtZero } from '../shots/zero/settled-at-zero';
import { knownZeroings } from '../shots/zero/shown-zeroings';
import type { ResultForm } from './use-result-form';

/** Where a result asks for nothing of its own: whoever saved it was promised the next clicks. */
const NEXT_CLICKS = 'Your next clicks stand on the SOLUTION tab.';

/** What they are called may still be typed. */
const UNNAMED = { observation: { otherRounds: '' } };

/** A photo gives the result of its shot; the notes that were typed for that stand with it. */
export function usePhotoResults(form: ResultForm): PhotoResults {
  const { documents, platform } = useCore();
  const { dialogs } = platform;
  const { enterResult } = useSubject(createResultRequests);
  const { askOfPhotoResult, noteAtSheet } = useSubject(createCalibration);
  const before = useRef<LocalData | null>(null);
  const latest = useRef(form);
  latest.current = form;
  const { ofOtherRounds } = form;
  // Every key typed into a result would draw the photo again.
  return useMemo(() => {
    const shotNow = (shotEventId: string) => {
      const { calibration } = documents.latest();
      const shot = findShot(calibration, shotEventId);
      return shot ? notedLast(calibration, shot).id : shotEventId;
    };
    return {
      take(document, input) {
        before.current = document;
        const { shotEventId } = input;
        const typed = latest.current.typedFor(shotEventId);
        const known = { ...input, notes: typed?.notes.trim() || input.notes };
        const anew = typed && asFiredWithNamed(document, shotEventId, typed);
        if (!anew) return withMeasuredResult(document, { ...known, rounds: typed && readRounds(typed) });
        const at = timeOfNextEntry(document, input.observedAt);
        const noted = anew.refusal ? anew : noteAnew(document.calibration, shotEventId, anew.shot, at);
        if (noted.refusal) throw new Error(noted.refusal.message);
        const { ledger: calibration, shotEventId: notedId } = noted;
        return withMeasuredResult({ ...document, calibration }, { ...known, shotEventId: notedId });
      },
      questions(shotEventId, group) {
        const document = documents.latest();
        const shot = findShot(document.calibration, shotEventId);
        const typed = latest.current.typedFor(shotEventId);
        return shot && typed ? questionsBesidePhoto(typed, shot, group, document) : [];
      },
      shotNow,
      fired: (shotEventId) => readTypedNumber(latest.current.typedFor(shotEventId)?.shotCount ?? ''),
      enter(shotEventId, known) {
        const open = () => enterResult(shotEventId);
        if (!known) return open();
        const typed = latest.current.typedFor(shotEventId);
        const take = () => {
          latest.current.fillIn(shotEventId, {
            ...entriesOnPhoto(known),
            ...(typed && { ...roundsEntries(readRounds(typed)), notes: typed.notes }),
          });
          open();
        };
        const question = typed && otherThanPhotoQuestion(typed, known, documents.latest().settings);
        if (question) ask(dialogs, question, take, open);
        else take();
      },
      otherRounds(shotEventId) {
        const document = documents.latest();
        const observation = effectiveObservationForShot(document.calibration, shotEventId);
        if (!observation) return ofOtherRounds.includes(shotEventId) ? otherRoundsText(UNNAMED) : '';
        const text = otherRoundsText({ observation });
        return text && (nextClicksText(document, shotEventId) || text);
      },
      settled(shotEventId) {
        const document = documents.latest();
        const shot = findShot(document.calibration, shotEventId);
        if (!shot) return '';
        return (
          settledAtZero(document, shot) ||
          besideEarlierAtZero(flightLedger(document), knownZeroings(document), shot)
        );
      },
      atZero(shotEventId) {
        const document = documents.latest();
        const shot = findShot(document.calibration, shotEventId);
        return shot && savedAtZero(flightLedger(document), knownZeroings(document), shot);
      },
      next(shotEventId) {
        const document = documents.latest();
        const result = effectiveObservationForShot(document.calibration, shotEventId);
        return result ? nextClicksText(document, shotEventId) || NEXT_CLICKS : UNSAVED;
      },
      isPutAway(shotEventId) {
        const document = documents.latest();
        return (
          !findShot(toldLedger(document), shotEventId) && !isOfOtherRounds(document.calibration, shotEventId)
        );
      },
      noteAtSheet(shotEventId, sheet) {
        const note = noteAtSheet(shotEventId, sheet);
        return (
          note &&
          (() => {
            const notedId = note();
            if (notedId) latest.current.follow(shotEventId, notedId);
            return notedId;
          })
        );
      },
      onTaken(shotEventId) {
        latest.current.wentAlong(shotEventId);
        if (before.current) askOfPhotoResult(before.current, shotNow(shotEventId));
      },
    };
  }, [documents, dialogs, enterResult, askOfPhotoResult, noteAtSheet, ofOtherRounds]);
}
