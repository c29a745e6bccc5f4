import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { saidOfThisBarrel } from '../rifle/said-since';
import { ShotWithThisBarrel } from './ShotWithThisBarrel';

test('one load’s rounds change since when a barrel is on only once its owner has read what else that changes', async () => {
  const former = { part: '', published: '', barrelLengthMm: 660, isWorn: true };
  const rifle = { ...exampleRifle, formerBarrels: [{ ...former, until: '2025-03-15T10:00:00.000Z' }] };
  const { core, answer, shown } = signedInApp({ rifles: [rifle] });
  const rounds = { createdAt: '2026-05-01T10:00:00.000Z', capturedAt: '2022-04-01' };
  renderIn(core, <ShotWithThisBarrel said={saidOfThisBarrel(rifle, rounds)} />);
  const onSince = () => core.documents.latest().rifles[0]?.formerBarrels?.[0]?.until.slice(0, 4);
  fireEvent.click(screen.getByRole('button', { name: 'SHOT WITH THE BARREL OF NOW' }));
  expect(onSince()).toBe('2025');
  expect(shown.at(-1)?.message).toMatch(/got it on 15 March 2025.* If it was on by 1 April 2022, /);
  await act(async () => answer('YES, IT WAS ON'));
  expect(onSince()).toBe('2022');
});
