import { useState } from 'react';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../core/core-context';
import { FullPage } from '../../ui/FullPage';
import { PostponableNotice } from '../../ui/TopNotice';
import { createAccount } from '../account';
import { SignInScreen } from './SignInScreen';

/** Who only wants clicks now puts it away for as long as the account stays open, which it does until somebody has signed in. */
export function SignInEnded() {
  const hasEnded = useStore(useCore().session, ({ signInEnded }) => signInEnded);
  const { signInForm, connecting } = useSubject(createAccount);
  const [isPutAway, setPutAway] = useState(false);
  const [isSigningIn, setSigningIn] = useState(false);
  if (!hasEnded) return null;
  function goBack() {
    // What the server has answered by then opens the account all the same.
    if (connecting.getState() !== null) return;
    signInForm.setState({ password: '' });
    setSigningIn(false);
  }
  if (isSigningIn) {
    return (
      <FullPage label="Sign in again" onBack={goBack}>
        <SignInScreen onBack={goBack} />
      </FullPage>
    );
  }
  if (isPutAway) return null;
  return (
    <PostponableNotice
      label="SIGN IN AGAIN"
      onLater={() => setPutAway(true)}
      onPress={() => setSigningIn(true)}
      text="The server has ended this phone’s sign-in, as it does after a new password. Clicks and records are still here, but what you change stays on this phone until you sign in again."
    />
  );
}
