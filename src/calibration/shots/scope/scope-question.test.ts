/*
 * Fires three groups under the record of one scope, enters another scope afterwards, and checks
 * when `scopeQuestion` asks which shots belong to the new one. Where it asks, the second group is
 * named as the first with the new scope. That answer goes through `shotAround`, `onSince` and
 * `withFirstShot` back into the document, which must then raise no further question. The flight
 * ledger has to tell the first group with the former scope and the other two with the new one.
 */
import { expect, test } from 'vitest';
import { clickRadians } from '../../../ballistics/angles';
import { createDefaultData } from '../../../document/defaults';
import { rifles } from '../../../records/document-parts';
import type { RifleProfile } from '../../../records/record-types';
import { createShooter } from '../../testing/outing';
import { flightLedger } from '../flight-ledger';
import { onSince, shotAround } from './first-shot';
import { scopeQuestion, withFirstShot } from './scope-question';

const QUARTER = { clickUnit: 'moa', clickValue: 0.25 } as const;
const MIL = { clickUnit: 'mil', clickValue: 0.1 } as const;
const LONGVIEW = { scope: 'Longview', ...QUARTER };

/** Three groups with the scope of the record, of which the last two went as the clicks of `fired` would have them. */
function shotBefore(now: Partial<RifleProfile>, fired: Partial<RifleProfile>) {
  const shooter = createShooter();
  shooter.rifle = { ...shooter.rifle, ...LONGVIEW };
  // The load flies just as its record says, so a miss can come only from the clicks.
  shooter.trueBcG7 = shooter.load.bcG7;
  for (const distanceM of [300, 400, 500]) {
    const shot = shooter.fire(distanceM);
    const { elevationClicks } = shot.actualInitialDial;
    const turret = { ...QUARTER, ...(distanceM > 300 && fired) };
    // With 40 clicks dialled, 0.1 mil in place of ¼ MOA gives 40 × 0.0273 mrad, or 1.09 mrad too
    // high: some 43.6 cm at 400 m. The plus in the result is fixed, so while the dial goes up,
    // `fired` must not have smaller clicks than the record.
    const highRad = elevationClicks * (clickRadians(turret) - clickRadians(QUARTER));
    const highCm = Math.tan(highRad) * distanceM * 100;
    shooter.enterResult(shot, { impactVertical: `+${highCm.toFixed(1)}`, shotCount: '5' });
  }
  return { shooter, rifle: { ...shooter.rifle, ...now } };
}

// Groups count five rounds each: the same day puts all three in doubt, 15, and other clicks only
// the two that went by them, 10.
test.each<
  [
    what: string,
    now: Partial<RifleProfile>,
    fired: Partial<RifleProfile>,
    daysLater: number,
    asked: object | null,
  ]
>([
  ['the same clicks, entered that day', { scope: 'Ridge' }, {}, 0, { count: 15, isLikely: false }],
  ['the same clicks, entered later', { scope: 'Ridge' }, {}, 3, null],
  [
    'other clicks, which the shots went by',
    { scope: 'Ridge', ...MIL },
    MIL,
    3,
    { count: 10, isLikely: true },
  ],
  ['other clicks, which they didn’t go by', { scope: 'Ridge', ...MIL }, {}, 0, null],
  ['no other one', {}, {}, 0, null],
])(
  'a new scope with %s is asked about only with a reason, also where an older release kept no former one',
  (_, now, fired, daysLater, asked) => {
    const { shooter, rifle } = shotBefore(now, fired);
    const updatedAt = new Date(Date.parse(shooter.now()) + daysLater * 86_400_000).toISOString();
    const [kept] = rifles.edited!([shooter.rifle], [{ ...rifle, updatedAt }]) as [RifleProfile];
    // Without these two fields, the former scope can be told only from the shots, and the outcome
    // must be the same.
    const { formerMounted: _former, remountedAt: _at, ...older } = kept;
    for (const each of [kept, older as RifleProfile]) {
      const document = {
        ...createDefaultData(),
        rifles: [each],
        loads: [shooter.load],
        calibration: shooter.ledger,
      };
      const question = scopeQuestion(document, each);
      expect(question && { count: question.count, isLikely: !!question.isLikely }).toEqual(asked);
      if (!question) continue;
      const around = shotAround(question.rifle, question.change, document);
      // The list runs by time, so index 1 is the group at 400 m, and the one at 300 m before it
      // bounds how early the scope can have come on.
      const since = onSince(around[1], around, question.change);
      const said = withFirstShot(each.id, question.change, since)(document);
      // As another edit of its rifle, which must not pass for one more scope.
      const answered = { ...said, rifles: rifles.edited!(document.rifles, said.rifles) };
      expect(scopeQuestion(answered, answered.rifles[0]!)).toBeNull();
      const scopes = flightLedger(answered).shotEvents.map(({ snapshot }) => snapshot.rifle.scope);
      expect(scopes).toEqual(['Longview', 'Ridge', 'Ridge']);
    }
  },
);
