/*
 * Lets the owner change the e-mail or password of the account, sign in again once the session has
 * ended, or sign out. What is typed lives in drafts, which go to the account together and are
 * emptied only after it has accepted them. The fields for repeating the new password and for the
 * current one appear when something typed makes them necessary.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument, useDraft, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { Field } from '../../ui/Field';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { createAccount } from '../account';
import { PHOTOS_STAY } from '../only-here';
import { SignInAgain } from './SignInAgain';

/** Whoever gives the phone away may take signing out for more than it is. */
const STAYS_HERE = `Signing out leaves your record and photos on this phone. To delete them here, remove the app, or in a browser this site’s data. What only this phone has is lost then. ${PHOTOS_STAY}`;

/** The e-mail and password of the account, and the way out of it. */
export function AccountSettings() {
  const { updateAccount, signOut, working } = useSubject(createAccount);
  // Signing in again is offered only while this holds, and its form needs a press as well. Once
  // the session is good again, both disappear without being closed.
  const hasEnded = useStore(useCore().session, ({ signInEnded }) => signInEnded);
  const [isSigningIn, setSigningIn] = useState(false);
  const busy = useStore(working) !== null;
  const presentEmail = useDocument(({ settings }) => settings.ownerUserId);
  const [email, setEmail] = useDraft('new email');
  const [password, setPassword] = useDraft('new password');
  const [repeatedPassword, setRepeatedPassword] = useDraft('new password again');
  const [currentPassword, setCurrentPassword] = useDraft('current password');

  async function update() {
    // After a refusal the drafts stay, so that a mistyped password doesn't cost the owner the rest
    // of the form.
    if (!(await updateAccount({ email, password, repeatedPassword, currentPassword }))) return;
    // Passwords mustn't linger in the drafts after they have served. Emptying them also hides the
    // two extra fields again.
    for (const empty of [setEmail, setPassword, setRepeatedPassword, setCurrentPassword]) empty('');
  }

  // Hiding a field doesn't empty its draft: update passes on all four, and it is up to
  // updateAccount to judge which of them matter. A new e-mail alone asks for the current password,
  // a new password for its repetition too.
  return (
    <Section accent="blue" eyebrow="SECURE ACCOUNT" title="Change sign-in details">
      <View>
        <Text style={textStyles.smallMuted}>You sign in as</Text>
        <Text selectable style={textStyles.cardTitle}>
          {presentEmail}
        </Text>
      </View>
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
      {password !== '' && (
        <Field
          label="New password again"
          onChangeText={setRepeatedPassword}
          secureTextEntry
          value={repeatedPassword}
        />
      )}
      {(password !== '' || email !== '') && (
        <Field
          label="Current password"
          onChangeText={setCurrentPassword}
          secureTextEntry
          value={currentPassword}
        />
      )}
      <Button disabled={busy} label="UPDATE ACCOUNT" onPress={update} variant="secondary" />
      {hasEnded && <Button label="SIGN IN AGAIN ON THIS PHONE" onPress={() => setSigningIn(true)} />}
      {hasEnded && isSigningIn && <SignInAgain onBack={() => setSigningIn(false)} />}
      <Text style={textStyles.smallMuted}>{STAYS_HERE}</Text>
      <Button label="SIGN OUT" onPress={signOut} variant="danger" />
    </Section>
  );
}
