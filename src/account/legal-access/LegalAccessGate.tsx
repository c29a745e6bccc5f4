/*
 * Shows the legal notice check in place of the app, one card whose content follows the phase of
 * the legal access store. The store's state decides between a progress view, an error with a
 * retry, and the notice itself. Pressing a button calls into the legal access or account subject,
 * and the screen changes when the store does. The only state held here is whether the box is
 * ticked.
 */
import { type ReactNode, useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import { AppLogo } from '../../ui/AppLogo';
import { Button, buttonStyles } from '../../ui/Button';
import { ErrorBox } from '../../ui/ErrorBox';
import { Pressable } from '../../ui/Pressable';
import { pageStyles } from '../../ui/styles/page';
import { textStyles } from '../../ui/styles/text';
import { body, code, strong, title } from '../../ui/styles/type';
import { Title } from '../../ui/Title';
import { outdoorColors as colors } from '../../ui/theme';
import { createAccount } from '../account';
import { createLegalAccess } from './legal-access';
import { isProvisionalLegalNotice, type LegalNotice } from './notice';

/** In place of the app until the account has accepted the server's notice. */
export function LegalAccessGate() {
  // The actions and the store come from the same subject, so a retry or an acceptance shows up
  // through `gate`.
  const { gate, checkLegalAccess, acceptLegalNotice } = useSubject(createLegalAccess);
  const { signOut } = useSubject(createAccount);
  // Subscribes to the whole state, so a change of phase, message or `accepting` renders the card
  // again.
  const state = useStore(gate);
  // Each phase is tested separately, and its fields are read behind that test because the type has
  // them just there. In a phase other than these three, the card would show its small title line
  // and nothing more.
  return (
    <ScrollView contentContainerStyle={styles.page} style={pageStyles.app}>
      <AppLogo size="compact" />
      <View accessibilityViewIsModal aria-modal role="dialog" style={styles.card}>
        <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>BETA TESTER ACCESS</Text>
        {state.phase === 'checking' && (
          <>
            <Heading text="Checking access" />
            <ActivityIndicator color={colors.primary} size="large" />
            <Text aria-live="polite" style={textStyles.cardBody}>
              {state.message}
            </Text>
          </>
        )}
        {state.phase === 'error' && (
          <>
            <Heading text="Access check required" />
            <ErrorBox text={state.message} />
            <Text style={textStyles.cardBody}>
              TallowVane has not opened or synchronized your protected workspace. Retry the authenticated
              check, or sign out.
            </Text>
            <WaysOn onDecline={signOut}>
              <ActionButton label="RETRY ACCESS CHECK" onPress={checkLegalAccess} />
            </WaysOn>
          </>
        )}
        {state.phase === 'required' && (
          <NoticeToAccept
            accepting={state.accepting}
            key={`${state.notice.version} ${state.notice.textSha256}`}
            notice={state.notice}
            onAccept={acceptLegalNotice}
            onDecline={signOut}
          />
        )}
      </View>
    </ScrollView>
  );
}

interface NoticeToAcceptProps {
  notice: LegalNotice;
  /**
   * While true, the checkbox and both buttons are disabled, so an acceptance under way can't be
   * sent twice, unticked or crossed by signing out.
   */
  accepting: boolean;
  /**
   * Gets the very notice that was on screen, so what is accepted is the text that was shown, not
   * whatever is newest by then.
   */
  onAccept: (notice: LegalNotice) => void;
  onDecline: () => void;
}

function NoticeToAccept({ notice, accepting, onAccept, onDecline }: NoticeToAcceptProps) {
  // The tick belongs to one text. The gate's key joins version and digest, so when either changes
  // this component is mounted anew with the box empty. Without that key, a tick given to the old
  // text would carry over to the new one.
  const [checked, setChecked] = useState(false);
  // The full text, its version and its digest stand above the checkbox, and they are selectable so
  // that they can be copied. Accepting needs a tick and no acceptance under way: ticked while
  // `accepting` is true, the button is still disabled and reads RECORDING….
  return (
    <>
      {isProvisionalLegalNotice(notice) && <Text style={styles.provisional}>LEGAL REVIEW REQUIRED</Text>}
      <Heading text={notice.title} />
      <View style={styles.box}>
        <Text style={styles.boxLabel}>COPYRIGHT + INTELLECTUAL PROPERTY</Text>
        <Text style={textStyles.cardBody}>
          This beta and its contents are protected. Read the notice before you continue.
        </Text>
      </View>
      <Text selectable style={textStyles.cardBody}>
        {notice.bodyText}
      </Text>
      <View style={styles.box}>
        <Text style={styles.boxLabel}>NOTICE VERSION</Text>
        <Text selectable style={textStyles.cardBody}>
          {notice.version}
        </Text>
        <Text style={styles.boxLabel}>EXACT TEXT SHA-256</Text>
        <Text selectable style={styles.digest}>
          {notice.textSha256}
        </Text>
      </View>
      <Pressable
        accessibilityLabel="I have read and accept this notice."
        accessibilityRole="checkbox"
        aria-checked={checked}
        aria-disabled={accepting}
        disabled={accepting}
        onPress={() => setChecked(!checked)}
        style={styles.checkLine}
      >
        <View style={[styles.check, checked && styles.checkOn]}>
          <Text style={styles.checkMark}>{checked ? '✓' : ''}</Text>
        </View>
        <Text style={[textStyles.cardBody, pageStyles.flex]}>I have read and accept this notice.</Text>
      </Pressable>
      <WaysOn disabled={accepting} onDecline={onDecline}>
        <ActionButton
          disabled={!checked || accepting}
          label={accepting ? 'RECORDING…' : 'ACCEPT + CONTINUE'}
          onPress={() => onAccept(notice)}
        />
      </WaysOn>
      <Text style={textStyles.smallMuted}>
        Your acceptance is recorded on the server for this exact text.
      </Text>
    </>
  );
}

/**
 * The header role lets a screen reader find the title of each phase.
 */
const Heading = ({ text }: { text: string }) => (
  <Title accessibilityRole="header" style={styles.heading}>
    {text}
  </Title>
);

interface ActionButtonProps {
  label: string;
  onPress: () => void;
  disabled?: boolean;
  secondary?: boolean;
}

/**
 * `secondary` is taken out before the rest is spread, because it is translated into the button's
 * `variant`. Label, handler and `disabled` pass through unchanged.
 */
const ActionButton = ({ secondary = false, ...button }: ActionButtonProps) => (
  <Button
    {...button}
    style={[buttonStyles.buttonGrow, styles.action]}
    variant={secondary ? 'secondary' : 'primary'}
  />
);

interface WaysOnProps {
  onDecline: () => void;
  /**
   * Holds back just the decline button. Buttons passed as children need their own `disabled`, as
   * the accept button has.
   */
  disabled?: boolean;
  children: ReactNode;
}

/**
 * Declining comes first in each row, with the phase's own action after it. In the error phase
 * `disabled` is left out, so signing out stays possible when the check can't succeed.
 */
const WaysOn = ({ onDecline, disabled, children }: WaysOnProps) => (
  <View style={buttonStyles.buttonRow}>
    <ActionButton disabled={disabled} label="DECLINE + SIGN OUT" onPress={onDecline} secondary />
    {children}
  </View>
);

/**
 * Shared type styles are spread before the colour and the other properties, so what stands here
 * wins over them. The checkbox draws 36 high, but its whole line can be pressed and is at least 56
 * high.
 */
const styles = StyleSheet.create({
  page: { flexGrow: 1, gap: 18, justifyContent: 'center', padding: 14, paddingVertical: 24 },
  card: { backgroundColor: colors.surface, borderRadius: 17, gap: 14, padding: 18 },
  heading: { ...title(27, 32), color: colors.text },
  provisional: {
    ...strong(13, 1),
    alignSelf: 'flex-start',
    backgroundColor: colors.warningSurface,
    borderRadius: 8,
    color: colors.warningText,
    padding: 8,
  },
  box: { backgroundColor: colors.surfaceRaised, borderRadius: 10, gap: 4, padding: 12 },
  boxLabel: { ...strong(12, 0.8), color: colors.textMuted },
  digest: { ...code(13), color: colors.text },
  checkLine: { alignItems: 'center', flexDirection: 'row', gap: 12, minHeight: 56 },
  check: {
    alignItems: 'center',
    borderColor: colors.border,
    borderRadius: 8,
    borderWidth: 2,
    height: 36,
    justifyContent: 'center',
    width: 36,
  },
  checkOn: { backgroundColor: colors.action, borderColor: colors.action },
  checkMark: { ...body(22, 26), color: colors.textOnStrong },
  action: { minHeight: 54 },
});
