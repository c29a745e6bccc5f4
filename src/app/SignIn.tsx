/*
 * Connects the sign-in screen to the stores of the root context. Form changes go into signInForm
 * and mode changes into the session, and both come back as props on the next render; submitting is
 * left to actions.signIn.
 */
import { useStore } from 'zustand';
import { SignInScreen } from '../account/screens/SignInScreen';
import type { SignInForm } from '../account/sign-in';
import { DEFAULT_SERVER } from '../shared/build-settings';
import { useRoot } from './root-context';

export function SignIn() {
  const { session, signInForm, actions } = useRoot();
  const { signInMode, bootstrapRequired, transportOnline } = useStore(session);
  const form: SignInForm = useStore(signInForm);
  return (
    <SignInScreen
      bootstrapRequired={bootstrapRequired}
      defaultServer={DEFAULT_SERVER}
      form={form}
      mode={signInMode}
      onForm={(change) => signInForm.setState(change)}
      onMode={(mode) => session.setState({ signInMode: mode })}
      onSubmit={actions.signIn}
      online={transportOnline}
    />
  );
}
