/*
 * Lays the phone's and the server's version of one record next to each other and sends the owner's
 * choice on. The sentences at the top are built from the conflict and from whether some
 * differences are kept in any case. A press on either choice builds a request and passes it to
 * onResolve inside one tracked action, whose state disables the buttons, blocks leaving and
 * supplies the text of a failure. The review doesn't close itself after a choice; the owner of
 * onResolve takes it away.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useOutcome } from '../../../core/use-outcome';
import { textOf } from '../../../shared/stored-values';
import { localTimeText } from '../../../shared/times';
import { Button, buttonStyles } from '../../../ui/Button';
import { FullPage } from '../../../ui/FullPage';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { outdoorColors as colors } from '../../../ui/theme';
import type { LoadDevelopmentConflictResolutionRequest } from '../../store/sync/conflict-resolution';
import type { DifferenceInWords } from '../../store/sync/conflict-words';
import {
  conflictKind,
  conflictName,
  createLoadDevelopmentConflictResolutionRequest,
  type ShownConflict,
} from './conflict-choice';

/**
 * Six contested fields are all shown, without a button. With seven, the first six appear and the
 * button reads SHOW ALL CHANGED FIELDS · 7.
 */
const FEW = 6;
/**
 * The flag is true when at least one difference is kept whichever copy wins; otherwise the text
 * says that nothing was merged.
 */
const oneRecord = (isSomeKept: boolean): string =>
  `The phone and server copies differ. ${isSomeKept ? 'The shots and measurements of both are kept, whichever you choose.' : 'Nothing was merged automatically.'} This choice affects only this record.`;

/** The phone's own entries sound lost by that. */
const WHAT_BECOMES_OF_THEM =
  'If you keep the phone copy, what it says here goes to the server instead, and nothing else is lost there.';

/**
 * Shown when something outside this review holds the choice back; a save of its own has a
 * different text.
 */
const WAIT = 'You can choose in a moment: something else is still being saved or sent.';

/**
 * Zero has its own sentence, because keeping the phone copy then creates an upload where none was
 * waiting. One gives "1 pending phone change", two give "2 pending phone changes".
 */
const pendingNote = (count: number): string =>
  count === 0
    ? 'No phone changes are waiting to upload; keeping the phone copy will create one recovery upload.'
    : `${count} pending phone change${count === 1 ? '' : 's'} will be replaced only for this record.`;

const bothCopies = ({ localPayload, remotePayload }: ShownConflict): string =>
  `PHONE is what you entered here, last changed ${localTimeText(textOf(localPayload.updatedAt))}. SERVER is what your other phone has sent, last changed ${localTimeText(textOf(remotePayload.updatedAt))}.`;

interface ConflictReviewProps {
  conflict: ShownConflict;
  differences: readonly DifferenceInWords[];
  busy: boolean;
  /**
   * A rejection counts as a failed choice: its text appears above the buttons, and the owner can
   * choose again.
   */
  onResolve: (request: LoadDevelopmentConflictResolutionRequest) => Promise<void>;
  onClose: () => void;
}

/** Both versions side by side, with the choice always within reach of the thumb. */
export function ConflictReview(props: ConflictReviewProps) {
  const { conflict, differences, busy, onResolve, onClose } = props;
  const [showsAll, setShowsAll] = useState(false);
  // The sentence is for a failure that brings no words of its own; the panel's tests expect an
  // Error's message to be shown as it is.
  const saving = useOutcome('The choice could not be confirmed. Your conflict remains available for review.');
  const isSaving = saving.doing !== null;
  // Being busy elsewhere turns off the two choices but still lets the owner close the review. A
  // save from here turns off closing as well.
  const isOff = busy || isSaving;
  // The cards, their limit of six and the number on the button all go by this list. It being
  // shorter than differences is how the text above learns that something is kept.
  const contested = differences.filter(({ isKept }) => !isKept);

  // Building the request inside the action lets an exception there end like a rejected save. The
  // request is made from the conflict on the screen, so it carries the fingerprints of the
  // versions the owner has compared.
  const choose = (choice: LoadDevelopmentConflictResolutionRequest['choice']) =>
    saving.run('Saving your choice', async () => {
      // Awaited, so that the action lasts as long as the save. The empty text returned afterwards
      // leaves no alert behind on success.
      await onResolve(createLoadDevelopmentConflictResolutionRequest(conflict, choice));
      return '';
    });

  // Going back does nothing during a save, as the close button does. The foot with the failure,
  // the waiting text and both choices stands outside the ScrollView, so a long list of fields
  // can't scroll it away.
  return (
    <FullPage label="Review sync conflict" onBack={() => isSaving || onClose()}>
      <View style={styles.head}>
        <Text accessibilityRole="header" style={common.subheading}>
          Review sync conflict
        </Text>
        <LdButton
          accessibilityLabel="Close conflict review without choosing a copy"
          compact
          disabled={isSaving}
          label="CLOSE — KEEP UNRESOLVED"
          onPress={onClose}
        />
      </View>
      <ScrollView contentContainerStyle={styles.body}>
        <Text accessibilityRole="header" style={common.subheading}>
          {`Choose which ${conflictKind(conflict)} to keep`}
        </Text>
        <Text style={common.text}>{conflictName(conflict)}</Text>
        <Text style={common.muted}>{oneRecord(contested.length < differences.length)}</Text>
        <Text style={common.muted}>{bothCopies(conflict)}</Text>
        {(showsAll ? contested : contested.slice(0, FEW)).map(({ path, label, phone, server }) => (
          <LdCard key={path}>
            <Text style={common.accent}>{label}</Text>
            <Text style={[common.text, styles.phone]}>{`PHONE · ${phone}`}</Text>
            <Text style={[common.text, styles.server]}>{`SERVER · ${server}`}</Text>
          </LdCard>
        ))}
        {contested.length > FEW && (
          <LdButton
            compact
            label={showsAll ? 'SHOW FEWER CHANGED FIELDS' : `SHOW ALL CHANGED FIELDS · ${contested.length}`}
            onPress={() => setShowsAll(!showsAll)}
          />
        )}
        <Text style={common.warning}>{pendingNote(conflict.pendingCommandIds.length)}</Text>
        {conflict.pendingCommandIds.length > 0 && <Text style={common.muted}>{WHAT_BECOMES_OF_THEM}</Text>}
        <TechnicalDetails {...conflict} />
      </ScrollView>
      <View style={styles.foot}>
        {saving.text !== '' && !isSaving && (
          <Text accessibilityRole="alert" selectable style={common.warning}>
            {saving.text}
          </Text>
        )}
        <View aria-live="polite">
          {isOff && <Text style={common.muted}>{isSaving ? 'Saving your choice…' : WAIT}</Text>}
        </View>
        <View style={buttonStyles.buttonRow}>
          <Button
            disabled={isOff}
            label="KEEP PHONE COPY"
            onPress={() => void choose('keep_local')}
            onStrong
            style={buttonStyles.buttonGrow}
            variant="success"
          />
          <Button
            disabled={isOff}
            label="USE SERVER COPY"
            onPress={() => void choose('accept_remote')}
            onStrong
            style={buttonStyles.buttonGrow}
            variant="secondary"
          />
        </View>
      </View>
    </FullPage>
  );
}

/**
 * Folded away at first, since the choice doesn't depend on it. The lines can be selected for
 * copying.
 */
function TechnicalDetails({ localFingerprint, remoteFingerprint, conflictId }: ShownConflict) {
  const [isShown, setShown] = useState(false);
  // The leading word keeps the lines apart as keys even if two of the values were equal.
  const lines = [`PHONE ${localFingerprint}`, `SERVER ${remoteFingerprint}`, `CONFLICT ${conflictId}`];
  return (
    <>
      <LdButton
        compact
        label={isShown ? 'HIDE TECHNICAL DETAILS' : 'SHOW TECHNICAL DETAILS'}
        onPress={() => setShown(!isShown)}
      />
      {isShown &&
        lines.map((line) => (
          <Text key={line} selectable style={common.muted}>
            {line}
          </Text>
        ))}
    </>
  );
}

/**
 * The body has no padding at its top because the head already ends with 14 of its own.
 */
const styles = StyleSheet.create({
  head: { gap: 10, padding: 14 },
  body: { gap: 12, padding: 14, paddingTop: 0 },
  phone: { color: colors.successOnStrong },
  server: { color: colors.warningOnStrong },
  foot: { borderTopColor: colors.borderOnStrong, borderTopWidth: 1, gap: 8, padding: 14 },
});
