/*
 * Follows typed entries through saving: into the ledger, into the DOPE list, back into the form,
 * and through corrections and refusals. The tests of one shot share it and its shooter, but `save`
 * never hands its ledger back to that shooter, so each test begins with a shot that has no result.
 * Where an earlier result is needed, the ledger that came out of the first save is passed on.
 */
import { describe, expect, test } from 'vitest';
import { effectiveObservationForShot } from '../../ledger/shot-results';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter, taken } from '../../testing/outing';
import { entriesOf } from './correction';
import { FIRST_ENTRIES, type ResultEntries } from './result-entries';
import { saveShotResult, withSavedResult } from './save-result';

const shooter = createShooter();
const shot = shooter.fire(400);
/**
 * A case names only the entries it is about; MEASURED supplies the rest.
 */
const save = (entries: Partial<ResultEntries>, ledger = shooter.ledger) =>
  saveShotResult(ledger, shot.id, { ...MEASURED, ...entries }, shooter.now());

describe('entering a result', () => {
  test('keeps it for the calibration and for the DOPE list', () => {
    const { ledger, dopeRecord } = taken(
      save({ impactVertical: '-2,5', impactHorizontal: '+4', notes: ' Gusty ' }),
    );
    // The bare numbers count as cm here: "-2,5" with a decimal comma becomes -25 mm in the ledger,
    // and the flat record turns that back into -2.5 cm. The blanks around the note are gone in
    // both.
    expect(ledger.dopeObservations.at(-1)).toMatchObject({
      notes: 'Gusty',
      rawEvidence: { canonicalImpact: { verticalMm: -25, horizontalMm: 40 } },
    });
    expect(dopeRecord).toMatchObject({
      distanceM: 400,
      impactVerticalCm: -2.5,
      impactHorizontalCm: 4,
      notes: 'Gusty',
    });
  });

  // A unit typed behind the number wins over the one chosen for the field, so "-2,5 cm" in a mm
  // field is -25 mm. Only a bare number takes the field's unit.
  test.each<[typed: string, unit: ResultEntries['impactUnit'], mm: number]>([
    ['-30 mm', 'mm', -30],
    ['-2,5 cm', 'mm', -25],
    ['-25', 'mm', -25],
    ['-30 mm', 'cm', -30],
  ])('an impact of “%s” in a field for %s is %d mm', (impactVertical, impactUnit, verticalMm) => {
    const { ledger } = taken(save({ impactVertical, impactUnit }));
    const { rawEvidence } = ledger.dopeObservations.at(-1)!;
    expect(rawEvidence).toMatchObject({ canonicalImpact: { verticalMm } });
  });

  test('clicks to the centre count to the side that is typed or chosen', () => {
    // The sign alone gives the side: "-2" is stored as 2 DOWN and also as -2 signed clicks. The
    // unreadable impact does not stop the save, since a dialled result isn't read from it.
    const { ledger } = taken(save({ method: 'dialled', elevationChange: '-2', impactVertical: 'hidden' }));
    expect(ledger.dopeObservations.at(-1)?.rawEvidence).toMatchObject({
      elevation: { change: { magnitude: 2, direction: 'DOWN' }, signedChangeClicks: -2 },
    });
  });

  // An unsigned "3" tells no side, so a direction is asked for, and a centre with one axis is
  // refused as half filled in.
  test.each<[entries: Partial<ResultEntries>, sentence: string]>([
    [{ impactVertical: 'two' }, 'Impact vertical must be a valid number.'],
    [{ impactHorizontal: ' ' }, 'Impact horizontal must be a valid number.'],
    [{ method: 'dialled', finalWindDial: '3X' }, 'Final wind dial must be a valid number.'],
    [{ method: 'dialled', windChange: '3' }, 'Choose RIGHT or LEFT.'],
    [{ shotCount: FIRST_ENTRIES.shotCount }, 'Enter how many shots were fired.'],
    [{ centreVertical: '+3' }, 'Enter both group-centre axes in mm, or leave both blank.'],
  ])('%j: %s', (entries, message) => {
    expect(save(entries).refusal).toEqual({ title: 'Cannot save result', message });
  });

  test('a result that came from another phone meanwhile is not overwritten', () => {
    const { ledger } = taken(save({ inspectionState: 'dead_centre' }));
    // This save goes to a ledger that has a result already and names none to correct, so it is
    // refused.
    expect(save({}, ledger).refusal?.message).toMatch(/^Append-only correction must explicitly supersede/);
  });

  test.each<Partial<ResultEntries>>([
    { impactVertical: '-2.3', impactHorizontal: '+0.7', confidence: 'low', notes: 'Gusty' },
    { impactVertical: '-35.97', impactHorizontal: '-30.63', impactUnit: 'mm' },
    { centreVertical: '-4', centreHorizontal: '+1.5', extremeSpread: '31', shotCount: '5' },
    { method: 'dialled', elevationChange: '+2', finalWindDial: '-3' },
    { inspectionState: 'dead_centre', meanRadius: '0' },
    { inspectionState: 'not_inspected', shotCount: '' },
  ])('%j stands in the form again when it is corrected', (entries) => {
    const { ledger } = taken(save(entries));
    const saved = ledger.dopeObservations.at(-1)!;
    // The form must get back the very strings that were typed, signs and decimals included, after
    // they went through millimetres in the ledger.
    expect(entriesOf(saved)).toEqual({ ...MEASURED, ...entries });
    const corrected = saveShotResult(ledger, shot.id, MEASURED, shooter.now(), saved.id);
    expect(effectiveObservationForShot(taken(corrected).ledger, shot.id)?.supersedesObservationId).toBe(
      saved.id,
    );
  });

  test.each<[what: string, entries: Partial<ResultEntries>, notes: string, list: object[]]>([
    ['takes the place of the wrong one', { impactVertical: '+3' }, '', [{ impactVerticalCm: 3 }]],
    [
      'leaves what its owner wrote there in Trash',
      { impactVertical: '+3' },
      'Mirage',
      [{ impactVerticalCm: 3 }, { notes: 'Mirage', lifecycle: { state: 'trashed' } }],
    ],
    [
      'leaves an impact that nothing replaces in Trash',
      { inspectionState: 'not_inspected' },
      '',
      [{ impactVerticalCm: 30, lifecycle: { state: 'trashed' } }],
    ],
  ])('a corrected result %s', (_, entries, notes, list) => {
    // Three results of one shot follow each other: +300, then +30, then the entries of the case.
    // `correct` looks up the result that stands at that moment, because a correction has to name
    // it.
    const wrong = taken(save({ impactVertical: '+300' }));
    const correct = (typed: Partial<ResultEntries>, { ledger }: typeof wrong) => {
      const { id } = effectiveObservationForShot(ledger, shot.id)!;
      return taken(saveShotResult(ledger, shot.id, { ...MEASURED, ...typed }, shooter.now(), id));
    };
    const again = correct({ impactVertical: '+30' }, wrong);
    // The record of +30 takes the place of the first one and keeps its id. The third save still
    // finds it, since the earlier record ids reach back to the first observation.
    const once = withSavedResult(withSavedResult([], wrong), again);
    // With a note of its owner and a new `updatedAt`, the record no longer counts as saved by the
    // app alone, so it goes to Trash instead of being replaced.
    const edited = once.map((record) => (notes ? { ...record, notes, updatedAt: shooter.now() } : record));
    expect(withSavedResult(edited, correct(entries, again))).toMatchObject(list);
  });

  test('a slip that a candidate rests on is corrected, and the candidate says so', () => {
    const fitting = createShooter();
    fitting.startDay();
    for (const distanceM of [300, 400]) fitting.enterResult(fitting.fire(distanceM));
    fitting.propose();
    // The results were entered for 300 m and then 400 m, so index 1 is the one at 400 m, which the
    // warning has to name.
    const { shotEventId, id } = fitting.ledger.dopeObservations[1]!;
    const warnings = () =>
      fitting.card().lines.flatMap(({ text }) => (text.includes('was corrected') ? [text] : []));
    expect(warnings()).toEqual([]);
    const entries = { ...MEASURED, impactVertical: '-1' };
    fitting.take(saveShotResult(fitting.ledger, shotEventId, entries, fitting.now(), id));
    expect(effectiveObservationForShot(fitting.ledger, shotEventId)?.group.centre?.verticalMm).toBe(-10);
    expect(warnings()).toEqual([
      'The result at 400 m was corrected since, and this rests on the old one. Don’t apply it, and calibrate again.',
    ]);
  });
});
