/*
 * Shows one photographed form as a card: the picture, a title and summary that follow the draft's
 * status, up to four notices, and the buttons that act on it. It keeps no state of its own;
 * everything comes from the draft, and both buttons only call back to the parent. Retrying is
 * offered just while the draft is queued or has failed, whereas discarding is offered in every
 * status. While busy, both buttons are disabled.
 */
import { Image, Text, View } from 'react-native';
import { useShownPhoto } from '../../../targets/photos/screens/use-shown-photo';
import { Button } from '../../../ui/Button';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { type ReloadPhotoDraft, reloadPhotoDraftSummary } from '../../photo/draft';
import { reloadingStyles as styles } from '../styles';

interface ReloadPhotoReviewProps {
  draft: ReloadPhotoDraft;
  busy?: boolean;
  onRetry: () => void;
  onDiscard: () => void;
}

const MOST_NOTICES = 4;

/** Where a photographed form stands, and what can be done about it. */
export function ReloadPhotoReview({ draft, busy = false, onRetry, onDiscard }: ReloadPhotoReviewProps) {
  const { status, warnings, unresolvedText, localImageUri } = draft;
  // Null is told apart from other empty results below: only null brings the line that the photo is
  // on another phone.
  const photo = useShownPhoto(localImageUri);
  const beside = unresolvedText && `The sheet also says “${unresolvedText}”.`;
  // Empty entries go before the cut, so they take no place. The unread text stands last: with
  // three warnings it is the fourth notice, with four or more it is dropped.
  const notices = [...warnings, beside].filter(Boolean).slice(0, MOST_NOTICES);
  return (
    <View style={cardStyles.recordCard}>
      <View style={styles.photoRow}>
        {photo && (
          <Image
            accessibilityLabel="The photographed form"
            resizeMode="cover"
            source={{ uri: photo }}
            style={styles.photo}
          />
        )}
        <View style={styles.photoCopy}>
          <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>PHOTO-ASSISTED RELOADING DRAFT</Text>
          <Text accessibilityRole="header" style={textStyles.cardTitle}>
            {status === 'review' ? 'Values ready for your review' : 'Reloading photo retained'}
          </Text>
          <Text aria-live="polite" style={textStyles.cardBody}>
            {reloadPhotoDraftSummary(draft)}
          </Text>
        </View>
      </View>
      {photo === null && <Text style={textStyles.smallMuted}>The photo is on the phone that took it.</Text>}
      {notices.map((notice) => (
        <Text key={notice} style={styles.notice}>
          NOTICE: {notice}
        </Text>
      ))}
      <Text style={textStyles.smallMuted}>
        The original photo, extraction candidate and your edits remain linked until you save this draft or
        move it to Trash.
      </Text>
      {(status === 'queued' || status === 'failed') && (
        <Button disabled={busy} label={busy ? 'EXTRACTING...' : 'RETRY EXTRACTION'} onPress={onRetry} />
      )}
      <Button
        disabled={busy}
        label="DELETE (MOVE PHOTO DRAFT TO TRASH)"
        onPress={onDiscard}
        variant="ghost"
      />
    </View>
  );
}
