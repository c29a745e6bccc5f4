/*
 * Lets the user change the account's e-mail or password, or sign out. The typed values go to
 * `updateAccount` of the root, which shows the result itself, so this form handles no messages.
 * While an account action runs, `working` disables the update button.
 */
import { useStore } from 'zustand';
import { Button } from '../../ui/Button';
import { Field } from '../../ui/Field';
import { Section } from '../../ui/Section';
import { useRoot } from '../root-context';
import { useDraft } from '../use-draft';

/** The e-mail and password of the account, and the way out of it. */
export function AccountSettings() {
  const { actions, working } = useRoot();
  const busy = useStore(working);
  const [email, setEmail] = useDraft('new email');
  const [password, setPassword] = useDraft('new password');

  async function update() {
    // False means failed or turned away because another action was running; the fields then keep
    // what was typed.
    if (!(await actions.updateAccount({ email, password }))) return;
    setEmail('');
    setPassword('');
  }

  return (
    <Section accent="blue" eyebrow="SECURE ACCOUNT" title="Change sign-in details">
      <Field
        keyboardType="email-address"
        label="New email (optional)"
        onChangeText={setEmail}
        value={email}
      />
      <Field
        label="New password (optional)"
        onChangeText={setPassword}
        placeholder="At least 12 characters"
        secureTextEntry
        value={password}
      />
      <Button disabled={busy} label="UPDATE ACCOUNT" onPress={update} variant="secondary" />
      <Button label="SIGN OUT" onPress={actions.signOut} variant="danger" />
    </Section>
  );
}
