import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../../ballistics/environment/environment';
import { calculateBallistics } from '../../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import type { LocalData } from '../../document/local-data';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { NextToClicks } from './NextToClicks';

const RIFLE = { rifles: [exampleRifle], activeRifleId: exampleRifle.id };
const PAIR = { ...RIFLE, loads: [exampleLoad], activeLoadId: exampleLoad.id };
const lastSolution = calculateBallistics(exampleRifle, exampleLoad, createDefaultEnvironment());

test.each<[what: string, record: Partial<LocalData>, next: string[]]>([
  ['a rifle without ammunition', RIFLE, ['ADD ITS AMMUNITION']],
  ['a second one after the first clicks', { ...RIFLE, lastSolution }, ['ADD ITS AMMUNITION']],
  [
    'a rifle whose load lacks something',
    { ...PAIR, loads: [{ ...exampleLoad, bulletWeightGrains: 0 }] },
    ['ENTER IT'],
  ],
  ['a complete pair', PAIR, ['GO TO MY CLICKS']],
  ['a pair that had clicks', { ...PAIR, lastSolution }, []],
  ['a rifle that isn’t in use', { ...PAIR, activeRifleId: '' }, []],
])('after %s was saved, one press leads on', (_, record, next) => {
  renderIn(signedInApp(record).core, <NextToClicks savedId={exampleRifle.id} />);
  expect(screen.queryAllByRole('button').map(({ textContent }) => textContent)).toEqual(next);
});
