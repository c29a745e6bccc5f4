import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { SignInEnded } from './SignInEnded';

test('says that the server has ended the sign-in until it is put away, however often that is heard', () => {
  const { core } = signedInApp();
  const { tokenProven } = core.session;
  renderIn(core, <SignInEnded />);
  const isShown = () => screen.queryByText(/^The server has ended this phone’s sign-in/) !== null;
  expect(isShown()).toBe(false);
  act(() => tokenProven(false));
  expect(isShown()).toBe(true);
  // A server that was put back to an earlier copy may know the phone again.
  act(() => tokenProven(true));
  expect(isShown()).toBe(false);
  act(() => tokenProven(false));
  fireEvent.click(screen.getByRole('button', { name: 'LATER' }));
  act(() => tokenProven(true));
  act(() => tokenProven(false));
  expect(isShown()).toBe(false);
});
