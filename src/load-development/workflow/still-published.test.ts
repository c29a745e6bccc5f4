/*
 * Checks which numbers in words around an uncharged powder raise a notice: one in the powder’s
 * name stays quiet, one in the notes is told.
 */
import { expect, test } from 'vitest';
import { charge, createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { noticeOfCharges } from './still-published';

test.each([
  ['', ''],
  ['load 43', 'How much powder do the rounds of “Charge ladder” get? “43” may be more than'],
])(
  'the number in a powder’s name is no charge where none is planned yet, as one in its notes may be: “%s”',
  (notes, told) => {
    const { plan, profile, revision } = createReadyPlan();
    const name = 'Kestrel 52';
    // No charge is planned, so words are all there is to compare: both 52 in the name and 43 in
    // the notes lie above 38.
    const powder = { name, charge: null, publishedStartCharge: null, publishedMaxCharge: charge('38') };
    const step = ladder([name], { variable: 'powder' });
    const testPoints = step.testPoints.map((point) => ({ ...point, powder, notes }));
    const compared = { ...revision, steps: [{ ...step, testPoints }] };
    const snapshot = { plans: [plan], profiles: [profile], revisions: [compared] };
    const notice = noticeOfCharges({ plan, revision: compared, snapshot });
    // A cut of zero characters would match whatever the notice says; undefined compares all of it.
    expect(notice.slice(0, told.length || undefined)).toBe(told);
  },
);
