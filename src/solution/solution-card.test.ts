/*
 * Checks what the solution card fills in for an earlier day when a hit is recorded again after the
 * app has ended. One app begins the entry, and a second one on the same databases opens the card.
 */
import { expect, test } from 'vitest';
import { createRecordedAgain } from '../calibration/shots/entry/recorded-again';
import { createShooter } from '../calibration/testing/outing';
import { sightOf } from '../records/rifle/sight';
import { scratchDatabases } from '../testing/scratch-databases';
import { signedInApp } from '../testing/signed-in-app';
import { createSolutionCard } from './solution-card';

const IN_MIL = { clickUnit: 'mil', clickValue: 0.1 } as const;

test.each([
  ['the same rifle', {}, {}, { zero: '100', click: '¼ MOA' }],
  ['the same rifle, whose click was corrected since', IN_MIL, {}, { zero: '100', click: '0.1 MRAD' }],
  ['another rifle', {}, { rifleId: 'other' }, undefined],
])(
  'a hit that is recorded again with %s keeps of its day what is true of that',
  (_, right, other, saidOfDay) => {
    const shooter = createShooter();
    const { rifle: typed, load, calculate, fire } = shooter;
    const now = { ...typed, ...right };
    // The typed sight is listed as wrong, so the shot's dial is read in the corrected clicks: 0.1
    // MRAD in place of ¼ MOA.
    const rifle = { ...now, correctedSight: { right: sightOf(now), wrong: [sightOf(typed)] } };
    const fired = fire(300);
    // Another distance than the shot's 300 m, since what is said of the day depends on the rifle
    // alone.
    const { solution } = calculate(400);
    // At UTC+2 this is 23:59, still 12 October by local time.
    const shot = { ...fired, enteredAt: fired.usedAt, usedAt: '2011-10-12T21:59:00.000Z' };
    const record = {
      ...{ rifles: [rifle], loads: [load], lastSolution: { ...solution, ...other } },
      calibration: { ...shooter.ledger, shotEvents: [shot] },
    };
    const databases = scratchDatabases();
    const before = signedInApp(record, { databases });
    before.core.subject(createRecordedAgain).begin(shot);
    before.setAppState('background');
    // The phone has ended the app in between.
    const { core } = signedInApp(record, { databases });
    // Unless this app finds the hit still being recorded again, beginEarlierDay starts with an
    // empty shotOn.
    const { beginEarlierDay, cardNow } = core.subject(createSolutionCard);
    beginEarlierDay();
    expect(cardNow(core.documents.latest())).toMatchObject({ shotOn: '2011-10-12', saidOfDay });
  },
);
