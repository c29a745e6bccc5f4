import { useStore } from 'zustand';
import { useDraft, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { Field } from '../../ui/Field';
import { Section } from '../../ui/Section';
import { createAccount } from '../account';

/** The e-mail and password of the account, and the way out of it. */
export function AccountSettings() {
  const { updateAccount, signOut, working } = useSubject(createAccount);
  const busy = useStore(working) !== null;
  const [email, setEmail] = useDraft('new email');
  const [password, setPassword] = useDraft('new password');

  async function update() {
    if (!(await updateAccount({ email, password }))) return;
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
      <Button label="SIGN OUT" onPress={signOut} variant="danger" />
    </Section>
  );
}
