import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import { createShooter } from '../testing/outing';
import { shotLabels } from './shot-texts';

const { settings } = createDefaultData();

test('shots of one minute are told apart by their dials', () => {
  const shooter = createShooter();
  const [first, second] = [shooter.fire(300), shooter.fire(300, undefined, '-2')];
  const labels = shotLabels([first, { ...second, id: first.id, usedAt: first.usedAt }], settings);
  expect(labels.map((label) => label.split(' · ')[0])).toEqual([
    expect.stringMatching(/UP \/ 0$/),
    expect.stringMatching(/UP \/ 2.LEFT$/),
  ]);
});
