/*
 * Tells why changes haven't reached the server and lists what was kept apart from the record, each
 * only when there is something to say. Both parts read the document and so vanish by themselves
 * once it no longer gives cause. For the waiting changes, the session and the last upload problem
 * decide between a refusal, an ordinary wait and silence.
 */
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { disputedResults } from '../../calibration/ledger/shot-results';
import { createResultRequests } from '../../calibration/shots/entry/result-requests';
import { useCore, useDocument, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createAccount } from '../account';
import { keptBeside } from '../record-sync/kept-apart';

/** Why changes still wait for the server, and what couldn't take its place in the record. */
export function SyncNotes() {
  // Only the first disputed result is offered; when it is settled, the next takes its place.
  const [disputed] = useDocument((document) => disputedResults(document.calibration));
  const { enterResult } = useSubject(createResultRequests);
  const isWaiting = useDocument(({ pendingSync }) => pendingSync);
  // Joined into one string, because equal strings compare as equal, while a list built at each
  // reading would look new every time. It is split again below, so a text must not contain a line
  // break, and as each text is also its key, no two should be the same.
  const apart = useDocument((document) => keptBeside(document).join('\n'));
  return (
    <>
      {isWaiting && <Waiting />}
      {apart !== '' && (
        <View aria-live="polite" style={cardStyles.recordCard}>
          <Text style={textStyles.cardTitle}>Kept beside your record</Text>
          {apart.split('\n').map((text) => (
            <Text key={text} style={textStyles.cardBody}>
              {text}
            </Text>
          ))}
          {disputed && (
            <Button
              label="SAY WHICH RESULT IS RIGHT"
              onPress={() => enterResult(disputed.shot.id)}
              variant="ghost"
            />
          )}
        </View>
      )}
    </>
  );
}

/** Being out of reach is ordinary at a range; a server that refuses is not. */
function Waiting() {
  // The order of the cases matters. A reason counts only while the server is reachable, so one
  // left over from earlier doesn't turn a phone out of range into a refused one.
  const { session } = useCore();
  const { uploadProblem } = useSubject(createAccount);
  const { sentence } = useStore(uploadProblem);
  const isOnline = useStore(session, ({ transportOnline }) => transportOnline);
  const isAutomatic = useDocument(({ settings }) => settings.autoSync);
  if (isOnline && sentence) {
    return (
      <Text aria-live="polite" style={cardStyles.rejected}>
        Your changes are safe on this phone, but the server doesn’t have them yet.{' '}
        {isAutomatic && 'The app tries again by itself. '}The reason: {sentence}
      </Text>
    );
  }
  // Reachable, automatic and without a problem, the changes need nothing from anybody. With
  // automatic sync off the text stays even online, since somebody has to press the button.
  if (isOnline && isAutomatic) return null;
  return (
    <Text aria-live="polite" style={cardStyles.accepted}>
      Your changes are safe on this phone. They go to the server{' '}
      {isAutomatic
        ? 'by themselves as soon as it can be reached.'
        : 'when you press SYNC QUEUED CHANGES NOW.'}
    </Text>
  );
}
