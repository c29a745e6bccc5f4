/*
 * Shows the target photos saved with a run, each with its label and a button to remove it. A photo
 * passes two lookups before it appears: useOriginal finds the file, then useShownPhoto turns that
 * into an address that an image can load. Either may answer null, which shows the same note, or
 * undefined, which shows nothing yet. Tapping the small picture opens it on a full page, where it
 * can be moved.
 */
import { useState } from 'react';
import { Image, StyleSheet, Text, View } from 'react-native';
import { MovablePhoto } from '../../../reloading/screens/MovablePhoto';
import { useShownPhoto } from '../../../targets/photos/screens/use-shown-photo';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { FullPage } from '../../../ui/FullPage';
import { Pressable } from '../../../ui/Pressable';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { SavedTargetPhoto } from '../../capture/manual-photo';
import type { DevelopmentRun } from '../../model/records/run-types';
import { useBench, useIsLocked } from '../bench-context';
import { useOriginal } from './use-original';

const ELSEWHERE =
  'Photo metadata retained; image bytes are not available on this device yet. Reconnect or restore the portable archive.';

/** The photos that a run has, as far as their files are on this phone. */
export const SavedPhotos = ({ photos, run }: { photos: readonly SavedTargetPhoto[]; run: DevelopmentRun }) =>
  photos.length === 0 ? null : (
    <View style={{ gap: 8 }}>
      <Text style={common.accent}>SAVED TARGET PHOTOS</Text>
      <FewAtFirst few={4} items={photos}>
        {(photo) => <SavedPhoto key={photo.evidence.id} photo={photo} run={run} />}
      </FewAtFirst>
    </View>
  );

function SavedPhoto({ photo: { evidence, label }, run }: { photo: SavedTargetPhoto; run: DevelopmentRun }) {
  const { resultPhotos } = useBench();
  const isLocked = useIsLocked();
  // Undefined means that the lookup hasn't ended, so only the strict null below brings the note.
  // Removal doesn't wait for this answer: a photo whose bytes aren't on this phone can still be
  // taken off the run, unless the bench is locked.
  const uri = useOriginal(evidence);
  return (
    <View style={{ gap: 6 }}>
      <Text style={common.text}>{label}</Text>
      {uri ? (
        <ShownPhoto label={label} uri={uri} />
      ) : (
        uri === null && <Text style={common.muted}>{ELSEWHERE}</Text>
      )}
      <LdButton
        accessibilityLabel={`Remove photo ${label}`}
        compact
        disabled={isLocked}
        label="REMOVE THIS PHOTO"
        onPress={() => void resultPhotos.remove(run, evidence)}
      />
    </View>
  );
}

/**
 * Kept apart from SavedPhoto because its hook needs a real uri; it is mounted only once there is
 * one.
 */
function ShownPhoto({ uri, label }: { uri: string; label: string }) {
  const address = useShownPhoto(uri);
  // Belongs to this one photo, so opening it leaves the others small. Both the page's way back and
  // the button end in the same close.
  const [isLarge, setLarge] = useState(false);
  const close = () => setLarge(false);
  // Both hooks have run by now, as React needs them in the same order on every render; an early
  // return may only follow them. Null tells that there is nothing to show, undefined that the
  // address is still awaited.
  if (!address) return address === null ? <Text style={common.muted}>{ELSEWHERE}</Text> : null;
  return (
    <>
      <Pressable
        accessibilityLabel={`Open saved photo ${label}`}
        accessibilityRole="button"
        onPress={() => setLarge(true)}
      >
        <Image resizeMode="contain" source={{ uri: address }} style={styles.small} />
      </Pressable>
      {isLarge && (
        <FullPage label={label} onBack={close}>
          <View style={styles.large}>
            <MovablePhoto address={address} />
          </View>
          <View style={styles.close}>
            <LdButton label="CLOSE PHOTO" onPress={close} primary />
          </View>
        </FullPage>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  small: { height: 160, width: '100%' },
  large: { flex: 1 },
  close: { flexDirection: 'row', padding: 14 },
});
