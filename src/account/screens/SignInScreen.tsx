/*
 * Draws one form for signing in, accepting an invitation and creating the owner account. The mode
 * comes from the session and picks the title, the fields and the label of the button, while what
 * is typed goes into the account's form store at each keystroke. Button and keyboard share one
 * submit, which runs `signIn` through `connecting`; as long as that is busy, the buttons for
 * submitting and going back are disabled. Opened over a record, the page also offers the way back
 * to it.
 */
import { useRef } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../core/core-context';
import type { SignInMode } from '../../core/session';
import { opensOffline } from '../../platform/offline-page';
import { DEFAULT_SERVER } from '../../shared/build-settings';
import { AppLogo } from '../../ui/AppLogo';
import { Button } from '../../ui/Button';
import { Field, type FieldProps, type Focusable } from '../../ui/Field';
import { QuietLine } from '../../ui/QuietLine';
import { StatusDot } from '../../ui/StatusDot';
import { body, strong, title } from '../../ui/styles/type';
import { Title } from '../../ui/Title';
import { outdoorColors as colors } from '../../ui/theme';
import { createAccount } from '../account';
import { PHOTOS_STAY } from '../only-here';
import { CHANGED_ELSEWHERE, forgottenPassword, type SignInForm } from '../sign-in';

/**
 * Keyed by every mode, so that a new one doesn't compile until it has its words.
 */
const WORDS: Record<SignInMode, { title: string; submit: string }> = {
  login: { title: 'Sign in', submit: 'SIGN IN' },
  register: { title: 'Accept your invitation', submit: 'CREATE ACCOUNT' },
  bootstrap: { title: 'Create the owner account', submit: 'CREATE ACCOUNT' },
};

interface SignInField extends Pick<FieldProps, 'label' | 'keyboardType' | 'placeholder' | 'secureTextEntry'> {
  /**
   * Names the value in the form store that the field shows and writes, so it has to be one of that
   * form's own keys.
   */
  key: keyof SignInForm;
  /** Where it isn't asked for in every one. */
  modes?: readonly SignInMode[];
}

/**
 * The order on the page, and with it the order in which the keyboard moves on. The password is
 * asked for in every mode and stands last, so submitting from the keyboard comes after everything
 * else.
 */
const FIELDS: readonly SignInField[] = [
  { key: 'serverAddress', label: 'Server address', keyboardType: 'url', placeholder: DEFAULT_SERVER },
  {
    key: 'displayName',
    label: 'Display name',
    placeholder: 'Your name',
    modes: ['register', 'bootstrap'],
  },
  {
    key: 'invitationCode',
    label: 'Invitation code',
    placeholder: 'Invitation code',
    modes: ['register'],
  },
  { key: 'email', label: 'Email address', keyboardType: 'email-address', placeholder: 'you@example.com' },
  { key: 'password', label: 'Password', placeholder: 'At least 12 characters', secureTextEntry: true },
];

/** Where the browser asks the server for a page that was closed. */
const HOW_LONG = opensOffline ? '' : ', as long as this page stays open';

const SIGN_IN_ENDED = `The server has ended this phone’s sign-in, as it does after a new password or when it was set up again. Your records are still on this phone, also what the server doesn’t have yet. Sign in to open them. ${CHANGED_ELSEWHERE}`;

/** `onBack` leads to the record that is still open behind it. */
export function SignInScreen({ onBack }: { onBack?: () => void }) {
  const { session } = useCore();
  const { signInForm, signIn, connecting } = useSubject(createAccount);
  // While the server has no owner, `bootstrapRequired` hides the way to an invitation and the help
  // with a forgotten password, as there is no account yet to which either could belong.
  const { signInMode: mode, bootstrapRequired, transportOnline: online, signInEnded } = useStore(session);
  const form = useStore(signInForm);
  const busy = useStore(connecting) !== null;
  // Changes only the mode. What was typed stays in the form store, so an address entered for
  // signing in is still there when somebody goes on to register.
  const choose = (chosen: SignInMode) => session.happened({ type: 'entryChosen', mode: chosen });

  const submit = () => void connecting.run('Signing in', signIn);

  const registering = mode === 'register';
  // Three fields for signing in, four for the first owner, who has no invitation code, and all
  // five for an invitation.
  const fields = FIELDS.filter(({ modes }) => !modes || modes.includes(mode));
  // The controls by their place among the fields now shown, not among all of them: when signing
  // in, the password is at 2, with an invitation at 4. A ref serves here because filling it must
  // not cause another render.
  const controls = useRef<(Focusable | null)[]>([]);
  // The text under the title has three cases. If the server ended the sign-in, whoever came from
  // the open record gets only the part about changes made elsewhere, and whoever finds the page by
  // itself gets the whole explanation. Otherwise it tells what works offline and what needs the
  // server.
  return (
    <ScrollView
      contentContainerStyle={styles.authScroll}
      keyboardShouldPersistTaps="handled"
      style={styles.authPage}
    >
      <AppLogo />
      <View>
        <Text style={styles.authKicker}>PRIVATE RANGE RECORD</Text>
        <Title accessibilityRole="header" style={styles.authTitle}>
          {WORDS[mode].title}
        </Title>
      </View>
      <Text style={styles.authBody}>
        {signInEnded
          ? // Whoever comes from the open record has just read why.
            onBack
            ? CHANGED_ELSEWHERE
            : SIGN_IN_ENDED
          : `Your calculator works offline after first sign-in${HOW_LONG}. AI, photos, voice and synchronization use your private server. ${PHOTOS_STAY}`}
      </Text>
      {fields.map(({ key, ...field }, place) => (
        <Field
          {...field}
          key={key}
          onChangeText={(text) => signInForm.setState({ [key]: text })}
          onNext={place < fields.length - 1 ? () => controls.current[place + 1]?.focus() : undefined}
          onStrong
          onSubmit={submit}
          ref={(control) => {
            // This callback is a new one at each render, so React first calls the old one with
            // null and then this one with the control. After a change of mode the places therefore
            // fit the new fields, and those no longer used hold null.
            controls.current[place] = control;
          }}
          value={form[key]}
        />
      ))}
      <Button disabled={busy} label={busy ? 'CONNECTING...' : WORDS[mode].submit} onPress={submit} onStrong />
      {onBack && (
        <Button disabled={busy} label="BACK TO MY RECORD" onPress={onBack} onStrong variant="secondary" />
      )}
      {!bootstrapRequired && (
        <>
          <Button
            label={registering ? 'BACK TO SIGN IN' : 'REGISTER WITH INVITATION'}
            onPress={() => choose(registering ? 'login' : 'register')}
            onStrong
            variant="secondary"
          />
          <Text style={styles.authHelp}>
            The first server owner does not need an invitation. Once an owner account exists, every additional
            account requires a code created by that owner.
          </Text>
          {!registering && <QuietLine onStrong texts={[forgottenPassword(form.email.trim())]} />}
        </>
      )}
      <View style={styles.connectionRow}>
        <StatusDot status={online ? 'online' : 'offline'} />
        <Text style={styles.connectionLine}>{online ? 'Server reachable' : 'Server not yet confirmed'}</Text>
      </View>
    </ScrollView>
  );
}

/**
 * The page is dark throughout, hence the colours made for a strong surface. The content has
 * `flexGrow` and not a fixed share of the height: a short form is centred on the page, and a long
 * one can outgrow it and scroll.
 */
const styles = StyleSheet.create({
  authPage: { backgroundColor: colors.surfaceStrong, flex: 1 },
  authScroll: { flexGrow: 1, gap: 16, justifyContent: 'center', padding: 22 },
  authKicker: { ...strong(12, 2), color: colors.accentOnStrong },
  authTitle: { ...title(37, 42), color: colors.textOnStrong },
  authBody: { ...body(16, 23), color: colors.textOnStrongMuted },
  authHelp: { ...body(14, 20), color: colors.textOnStrongMuted },
  connectionRow: { alignItems: 'center', flexDirection: 'row', gap: 8, justifyContent: 'center' },
  connectionLine: { ...body(13, 18), color: colors.textOnStrongMuted, textAlign: 'center' },
});
