import { expect, test } from 'vitest';
import { createRecordedAgain } from '../calibration/shots/entry/recorded-again';
import { createShooter } from '../calibration/testing/outing';
import { signedInApp } from '../testing/signed-in-app';
import { createSolutionCard } from './solution-card';

test.each([
  ['the same rifle', {}, { zero: '100', click: '¼ MOA' }],
  ['another rifle', { rifleId: 'other' }, undefined],
])('a hit that is recorded again with %s keeps of its day what is true of that', (_, other, saidOfDay) => {
  const { rifle, load, calculate, fire } = createShooter();
  const fired = fire(300);
  const { solution } = calculate(400);
  const { core } = signedInApp({ rifles: [rifle], loads: [load], lastSolution: { ...solution, ...other } });
  const shot = { ...fired, enteredAt: fired.usedAt, usedAt: '2011-10-12T21:59:00.000Z' };
  core.subject(createRecordedAgain).begin(shot);
  const { beginEarlierDay, cardNow } = core.subject(createSolutionCard);
  beginEarlierDay();
  expect(cardNow(core.documents.latest())).toMatchObject({ shotOn: '2011-10-12', saidOfDay });
});
