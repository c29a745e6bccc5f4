/*
 * Shows where records are synced to and how that stands, and lets the owner change the server,
 * sync now or retry a failed restore. The last acknowledged write, the queue of this phone and the
 * latest restore check are told apart, because none of them proves the others. The address field
 * keeps its own draft and hands it to the account only when it is left.
 */
import { useEffect, useRef, useState } from 'react';
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument, useSettings, useSubject } from '../../core/core-context';
import { DEFAULT_SERVER } from '../../shared/build-settings';
import { normalizeConfiguredApiUrl } from '../../shared/server-address';
import { localTimeText } from '../../shared/times';
import { afterPress } from '../../ui/after-press';
import { Button } from '../../ui/Button';
import { Field } from '../../ui/Field';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { ToggleLine } from '../../ui/ToggleLine';
import { createAccount } from '../account';
import { DevelopmentStatus } from '../development-session/DevelopmentStatus';
import { SqliteLifetimeDiagnostic } from './SqliteLifetimeDiagnostic';
import { SyncNotes } from './SyncNotes';

export function ConnectionSettings() {
  // The action is renamed because restore, below, is the state of the latest check, with its phase
  // and detail.
  const { restoreStatus, restore: restoreAgain, syncNow, working } = useSubject(createAccount);
  const [settings, change] = useSettings();
  const pending = useDocument(({ pendingSync }) => pendingSync);
  const restore = useStore(restoreStatus);
  const busy = useStore(working) !== null;
  const [diagnosticsOpen, setDiagnosticsOpen] = useState(false);
  // This tells only of the past: a phone can have synced yesterday and still have edits waiting,
  // which pending says.
  const acknowledged = settings.lastSyncAt
    ? localTimeText(settings.lastSyncAt)
    : 'No cabinet acknowledgement has been recorded';
  // The sync button rests while the account is working on anything. Retrying is offered only after
  // a restore that ended in an error, and the diagnostics exist only while they are open.
  return (
    <Section accent="blue" eyebrow="PRIVATE SERVER" title="Connection and sync">
      <ServerAddress />
      <Text style={textStyles.smallMuted}>
        Production default: {DEFAULT_SERVER}. A custom development API can still be entered here.
      </Text>
      <ToggleLine
        label="Automatic sync preference"
        note="Records remain queued locally whenever the server is unavailable."
        onChange={(autoSync) => change({ autoSync })}
        value={settings.autoSync}
      />
      <Button disabled={busy} label={pending ? 'SYNC QUEUED CHANGES NOW' : 'SYNC NOW'} onPress={syncNow} />
      <Text style={textStyles.smallMuted}>
        Cabinet acknowledgement history: {acknowledged}. This records a prior confirmed cabinet write; it is
        not a current record count or a complete current sync.
      </Text>
      <Text aria-live="polite" style={textStyles.smallMuted}>
        Current cabinet queue:{' '}
        {pending
          ? 'Newer cabinet edits are queued locally on this device.'
          : 'No cabinet edits are currently queued on this device.'}
      </Text>
      <SyncNotes />
      <Text aria-live="polite" style={textStyles.smallMuted}>
        Latest restore check ({restore.phase}; not a current record count): {restore.detail}
      </Text>
      {restore.phase === 'error' && (
        <Button label="RETRY SERVER RESTORE" onPress={restoreAgain} variant="secondary" />
      )}
      <DevelopmentStatus />
      <Button
        label={diagnosticsOpen ? 'HIDE STORAGE DIAGNOSTICS' : 'STORAGE DIAGNOSTICS'}
        onPress={() => setDiagnosticsOpen(!diagnosticsOpen)}
        variant="ghost"
      />
      {diagnosticsOpen && <SqliteLifetimeDiagnostic />}
    </Section>
  );
}

/** A half-typed address is nobody's server: it counts only when the field is left. */
function ServerAddress() {
  const { session } = useCore();
  const { changeServerAddress } = useSubject(createAccount);
  const [{ serverAddress }] = useSettings();
  // Null means that nobody is typing, and the saved address shows. An emptied field is a draft
  // too, which is why the code asks for null and not for any empty value: otherwise the old
  // address would spring back under the owner's fingers.
  const [draft, setDraft] = useState<string | null>(null);
  // An address that was typed back to what it was changes nothing. Clearing the draft afterwards
  // makes the field show the saved address again, whatever became of the change.
  const leave = () => {
    if (draft !== null && draft !== serverAddress) changeServerAddress(draft);
    setDraft(null);
  };
  // The phone tells a field nothing when another tab takes its place.
  const leaveLater = useRef(leave);
  // Renewed at each render, because the effect below runs its cleanup with what it saw at first:
  // without the ref it would call the first leave, whose draft is null, and lose what was typed.
  // The blur handler reads it late for the same reason.
  leaveLater.current = leave;
  useEffect(() => () => leaveLater.current(), []);
  const signedInTo = session.signedInServer();
  // Goes by the saved address and not by the draft, so the warning doesn't come and go with each
  // letter. The saved address is normalized first, so that a mere difference in spelling isn't
  // taken for another server. Whoever isn't signed in gets no warning.
  const other = signedInTo !== null && normalizeConfiguredApiUrl(serverAddress) !== signedInTo;
  return (
    <>
      <Field
        error={
          normalizeConfiguredApiUrl(draft ?? serverAddress)
            ? undefined
            : 'This is not a usable server address.'
        }
        keyboardType="url"
        label="Server address"
        onBlur={() => afterPress(() => leaveLater.current())}
        onChangeText={setDraft}
        value={draft ?? serverAddress}
      />
      {other && (
        <Text aria-live="polite" style={cardStyles.rejected}>
          You are signed in to {signedInTo}. Nothing is sent to another server before you sign in there: sign
          out, then sign in.
        </Text>
      )}
    </>
  );
}
