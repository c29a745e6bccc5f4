import { StyleSheet, Text, View } from 'react-native';
import { useSubject } from '../../core/core-context';
import { localTimeText, nowMs } from '../../shared/times';
import { Button, buttonStyles } from '../../ui/Button';
import { QuietLine } from '../../ui/QuietLine';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { code, strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import { forgottenPassword } from '../sign-in';
import type { InvitationRecord } from './invitation';
import { createInvitations } from './invitations';
import type { InvitationIssue } from './register';
import { type InvitationRowAction, invitationRegisterActions } from './sharing';

interface InvitationRowProps {
  record: InvitationRecord;
  /** The code in force, when this phone made it since it signed in. */
  issue: InvitationIssue | null;
  disabled: boolean;
}

export function InvitationRow({ record, issue, disabled }: InvitationRowProps) {
  const { openInvitationComposer, reissueInvitation, revokeInvitation } = useSubject(createInvitations);
  const run: Record<InvitationRowAction['id'], () => void> = {
    email: () => openInvitationComposer(record, 'email'),
    whatsapp: () => openInvitationComposer(record, 'whatsapp'),
    reissue: () => reissueInvitation(record),
    revoke: () => revokeInvitation(record),
  };
  return (
    <View accessibilityLabel={`Invitation for ${record.email}`} role="group" style={cardStyles.recordCard}>
      <View style={styles.head}>
        <Text selectable style={styles.email}>
          {record.email}
        </Text>
        <Text style={[styles.status, record.status === 'active' && styles.statusActive]}>
          {record.status.toUpperCase()}
        </Text>
      </View>
      <Text style={textStyles.smallMuted}>
        Created {localTimeText(record.createdAt)} · Expires {localTimeText(record.expiresAt)}
      </Text>
      {record.acceptedByEmail && (
        <Text style={textStyles.smallMuted}>Accepted by {record.acceptedByEmail}</Text>
      )}
      {record.status === 'accepted' && (
        <QuietLine texts={[forgottenPassword(record.acceptedByEmail ?? record.email)]} />
      )}
      {issue && record.status === 'active' && (
        <View style={styles.codeBox}>
          <Text selectable style={styles.code}>
            CURRENT ONE-TIME CODE: {issue.code}
          </Text>
        </View>
      )}
      <View style={buttonStyles.buttonRow}>
        {invitationRegisterActions(record, issue !== null, nowMs()).map(({ id, label, enabled }) => (
          <Button
            disabled={disabled || !enabled}
            key={id}
            label={label}
            onPress={run[id]}
            style={styles.action}
            variant={id === 'revoke' ? 'danger' : 'secondary'}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  head: {
    alignItems: 'center',
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    justifyContent: 'space-between',
  },
  email: { ...strong(16, 0, '700'), color: colors.text, flexShrink: 1 },
  status: { ...strong(12, 0.8), color: colors.textMuted },
  statusActive: { color: colors.successText },
  /** Two in a row on the narrowest phone too. */
  action: { flexBasis: 120, flexGrow: 1 },
  codeBox: { backgroundColor: colors.selectionSurface, borderRadius: 10, padding: 12 },
  code: { ...code(15), color: colors.text },
});
