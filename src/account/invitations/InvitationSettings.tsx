import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDraft, useSubject } from '../../core/core-context';
import { Button, buttonStyles } from '../../ui/Button';
import { Field } from '../../ui/Field';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import { createAccount } from '../account';
import { InvitationRow } from './InvitationRow';
import { createInvitations, FRIENDS_EMAIL } from './invitations';

/** For the server's owner alone: who may join, who came, and the codes to hand on. */
export function InvitationSettings() {
  const isOwner = useStore(useCore().session, ({ accountRole }) => accountRole === 'owner');
  return isOwner ? <InvitationRegisterSection /> : null;
}

function InvitationRegisterSection() {
  const invitations = useSubject(createInvitations);
  const { register, codes, loading } = useStore(invitations);
  const working = useStore(useSubject(createAccount).working) !== null;
  const [email, setEmail] = useDraft(FRIENDS_EMAIL);
  const { look } = invitations;
  const { appState } = useCore().platform;
  useEffect(() => {
    look();
    return appState.add((state) => state === 'active' && look());
  }, [look, appState]);
  return (
    <Section accent="orange" eyebrow="ADMINISTRATION" title="Invitation-only accounts">
      <Field
        keyboardType="email-address"
        label="Friend's email"
        onChangeText={setEmail}
        onSubmit={invitations.createInvitation}
        placeholder="friend@example.com"
        value={email}
      />
      <Button disabled={working} label="CREATE STANDARD INVITATION" onPress={invitations.createInvitation} />
      <Text style={textStyles.smallMuted}>
        Every new account starts blank. A rifle or load can be added manually or imported later as a separate,
        explicit personal profile copy.
      </Text>
      <View style={styles.registerHead}>
        <Text style={styles.registerTitle}>Administrator invitation register</Text>
        <Button
          compact
          disabled={loading || working}
          label={loading ? 'LOADING…' : 'REFRESH'}
          onPress={invitations.refreshInvitations}
          style={buttonStyles.buttonSmall}
          variant="ghost"
        />
      </View>
      <Text style={textStyles.smallMuted}>
        Email addresses and status stay on the server. One-time codes exist only until this screen closes or a
        new code replaces them.
      </Text>
      {!loading && register.invitations.length === 0 && (
        <Text style={textStyles.cardBody}>No invitations have been created yet.</Text>
      )}
      {register.invitations.map((record) => (
        <InvitationRow disabled={working} issue={codes[record.id] ?? null} key={record.id} record={record} />
      ))}
    </Section>
  );
}

const styles = StyleSheet.create({
  registerHead: {
    alignItems: 'center',
    borderTopColor: colors.borderSubtle,
    borderTopWidth: 1,
    flexDirection: 'row',
    gap: 10,
    paddingTop: 14,
  },
  registerTitle: { ...strong(16, 0, '700'), color: colors.text, flex: 1 },
});
