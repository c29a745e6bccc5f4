/*
 * Plays the server's verdict on the phone's token through `tokenProven` and checks what the notice
 * and the sign-in page make of it. The session, not a real request, drives each test, and `act`
 * lets React draw the outcome before it is looked at.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { renderIn } from '../../testing/render-in';
import { signedInApp } from '../../testing/signed-in-app';
import { createAccount } from '../account';
import { SignInEnded } from './SignInEnded';
import { SignInScreen } from './SignInScreen';

test('says that the server has ended the sign-in until it is put away, however often that is heard', () => {
  const { core } = signedInApp();
  const { tokenProven } = core.session;
  renderIn(core, <SignInEnded />);
  const isShown = () =>
    screen.queryByText(/^The server has ended this phone’s sign-in.*once the app has been closed/) !== null;
  expect(isShown()).toBe(false);
  act(() => tokenProven(false));
  expect(isShown()).toBe(true);
  // A server that was put back to an earlier copy may know the phone again.
  act(() => tokenProven(true));
  expect(isShown()).toBe(false);
  act(() => tokenProven(false));
  fireEvent.click(screen.getByRole('button', { name: 'LATER' }));
  // The verdict turns good and bad once more. The notice draws nothing in between but stays
  // mounted, and so remembers that it was put away.
  act(() => tokenProven(true));
  act(() => tokenProven(false));
  expect(isShown()).toBe(false);
});

test('leads to the sign-in form and back, and keeps no password that was typed there', () => {
  const { core } = signedInApp();
  const { signInForm } = core.subject(createAccount);
  renderIn(core, <SignInEnded />);
  act(() => core.session.tokenProven(false));
  fireEvent.click(screen.getByRole('button', { name: 'SIGN IN AGAIN' }));
  fireEvent.change(screen.getByLabelText('Password'), { target: { value: 'half of it' } });
  fireEvent.click(screen.getByRole('button', { name: 'BACK TO MY RECORD' }));
  expect(screen.queryByLabelText('Password')).toBeNull();
  // The form's values live in the account and outlast the page, so closing it has to clear the
  // password expressly.
  expect(signInForm.getState().password).toBe('');
  // A token that the server refuses doesn't sign anybody out: the record stays open behind the
  // form.
  expect(core.session.getState().authPhase).toBe('signedIn');
});

test('whoever finds the sign-in page after that reads why, and that nothing is lost', () => {
  const { core } = signedInApp();
  renderIn(core, <SignInScreen />);
  const isSaid = () =>
    screen.queryByText(/has ended this phone’s sign-in.*Your records are still on this phone/) !== null;
  // Signing out alone must not bring up the explanation; it takes the refused token as well.
  act(() => core.session.happened({ type: 'signedOut' }));
  expect(isSaid()).toBe(false);
  act(() => core.session.tokenProven(false));
  expect(isSaid()).toBe(true);
});
