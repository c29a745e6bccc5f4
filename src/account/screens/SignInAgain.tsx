import { useSubject } from '../../core/core-context';
import { FullPage } from '../../ui/FullPage';
import { createAccount } from '../account';
import { SignInScreen } from './SignInScreen';

/** The sign-in form over the open record, which closes only once somebody has signed in. */
export function SignInAgain({ onBack }: { onBack: () => void }) {
  const { signInForm, connecting } = useSubject(createAccount);
  function goBack() {
    // What the server has answered by then opens the account all the same.
    if (connecting.getState() !== null) return;
    signInForm.setState({ password: '' });
    onBack();
  }
  return (
    <FullPage label="Sign in again" onBack={goBack}>
      <SignInScreen onBack={goBack} />
    </FullPage>
  );
}
