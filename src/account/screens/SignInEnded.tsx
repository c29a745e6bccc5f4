import { useState } from 'react';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../core/core-context';
import { PostponableNotice } from '../../ui/TopNotice';
import { createAccount } from '../account';

/** Who only wants clicks now puts it away for as long as the account stays open. */
export function SignInEnded() {
  const hasEnded = useStore(useCore().session, ({ signInEnded }) => signInEnded);
  const { signInAgain } = useSubject(createAccount);
  const [isPutAway, setPutAway] = useState(false);
  if (!hasEnded || isPutAway) return null;
  return (
    <PostponableNotice
      label="SIGN IN AGAIN"
      onLater={() => setPutAway(true)}
      onPress={signInAgain}
      text="The server has ended this phone’s sign-in, as it does after a new password. Clicks and records are still here, but what you change stays on this phone until you sign in again."
    />
  );
}
