/*
 * Shows one photo of the batch being edited, chosen by the value at hand in the review's store.
 * The page of that value gives the default index, and a press on the PHOTO button overrides it
 * until another value comes to hand. The address found for the chosen photo then decides between
 * nothing, a notice and the movable picture.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument } from '../../../core/core-context';
import { useShownPhoto } from '../../../targets/photos/screens/use-shown-photo';
import { Button } from '../../../ui/Button';
import { textStyles } from '../../../ui/styles/text';
import type { BatchEditor } from '../../editor/batch-editor';
import { photoOfPage, photosOf, spotOnPhoto } from '../../photo/sheet-photos';
import { MovablePhoto } from '../MovablePhoto';
import { reloadingStyles as styles } from '../styles';
import { useReview } from './review-context';

/** The photographed sheet: it stays in view, and shows the value that is looked at. */
export function SheetPhoto({ editor }: { editor: BatchEditor }) {
  const batch = useStore(editor, (state) => state.batch);
  const atHand = useStore(useReview().atHand);
  const photos = photosOf(batch);
  const ofPage = useDocument((document) => photoOfPage(document, batch, atHand?.place?.pageIndex ?? 1));
  /** The user leafed on; the next value brings its own sheet back. */
  const [leafed, setLeafed] = useState({ from: atHand, index: ofPage });
  // The leafed index counts only while the value at hand is the very object it was set under, so
  // no effect has to reset it. With three photos, a press at index 2 gives (2 + 1) % 3 = 0, the
  // first again.
  const index = leafed.from === atHand ? leafed.index : ofPage;
  const uri = photos[index]?.uri ?? '';
  const address = useShownPhoto(uri);
  // `undefined` and `null` must stay apart: the first draws nothing, the second draws the notice
  // below.
  if (!uri || address === undefined) return null;
  if (address === null) {
    return (
      <View style={styles.photoMissing}>
        <Text style={textStyles.smallMutedOnDark}>The photo is on the phone that took it.</Text>
      </View>
    );
  }
  return (
    <View style={styles.photoAbovePage}>
      <MovablePhoto
        address={address}
        key={uri}
        spotOf={atHand}
        spotOn={(size) => atHand && spotOnPhoto(size, batch, atHand.place, atHand.fieldKey)}
      >
        {photos.length > 1 && (
          <Button
            compact
            label={`PHOTO ${index + 1} OF ${photos.length} ▸`}
            onPress={() => setLeafed({ from: atHand, index: (index + 1) % photos.length })}
            variant="ghost"
          />
        )}
      </MovablePhoto>
    </View>
  );
}
