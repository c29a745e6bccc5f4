import { useState } from 'react';
import { useStore } from 'zustand';
import { useCore } from '../../core/core-context';
import { PostponableNotice } from '../../ui/TopNotice';
import { SignInAgain } from './SignInAgain';

/** Who only wants clicks now puts it away for as long as the account stays open; the settings still lead to the form. */
export function SignInEnded() {
  const hasEnded = useStore(useCore().session, ({ signInEnded }) => signInEnded);
  const [isPutAway, setPutAway] = useState(false);
  const [isSigningIn, setSigningIn] = useState(false);
  if (!hasEnded || isPutAway) return null;
  return (
    <>
      <PostponableNotice
        label="SIGN IN AGAIN"
        onLater={() => setPutAway(true)}
        onPress={() => setSigningIn(true)}
        text="The server has ended this phone’s sign-in, as it does after a new password, or when a phone from before the server was set up again has brought its records. Sign in again before you go to the range: once the app has been closed, it may show no clicks until you have done so, and that needs reception. What you change stays on this phone until then."
      />
      {isSigningIn && <SignInAgain onBack={() => setSigningIn(false)} />}
    </>
  );
}
