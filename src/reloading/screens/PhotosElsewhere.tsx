/*
 * Lists the photo drafts that photoDraftsElsewhere finds in the document and the book's state, and
 * draws nothing when there are none. A card names the load that its photo was taken for and offers
 * up to two ways on. Going on with the photo is handed to the book, moving the draft to the trash
 * to the caller's onLifecycle, so this component writes nothing itself.
 */
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import type { LocalData } from '../../document/local-data';
import { activeLoad } from '../../records/active-pair';
import { linkedName } from '../../records/names/former-records';
import { nameAmong } from '../../records/names/name-among';
import { Button } from '../../ui/Button';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { photoDraftsElsewhere } from '../book/lists';
import { createReloading } from '../reloading';
import type { ItemActions } from './item-actions';

/** Photos of forms that wait for another load, or for one that is gone: each has a way on from here. */
export function PhotosElsewhere({ document, onLifecycle }: ItemActions & { document: LocalData }) {
  const book = useSubject(createReloading);
  const { goOnWith } = book.photo;
  const active = activeLoad(document);
  const photos = photoDraftsElsewhere(document, useStore(book));
  // The hooks have all run by here, so leaving early doesn't change their order between two
  // drawings.
  if (photos.length === 0) return null;
  return (
    <Section eyebrow="PHOTOS OF OTHER LOADS" title="Photographed forms that wait">
      <FewAtFirst few={3} items={photos}>
        {({ draft, load }) => {
          // An empty name must fall back to the words, too, which is why this is || and not ??.
          const name = linkedName(document, 'load', draft.loadId) || 'a deleted load';
          // The photo's own load comes first, the active one steps in where that is missing. With
          // neither, the card keeps just its trash button.
          const next = load ?? active;
          return (
            <View key={draft.id} style={cardStyles.recordCard}>
              <Text accessibilityRole="header" style={textStyles.cardTitle}>
                {`Photo of ${draft.createdAt.slice(0, 10)} for ${name}`}
              </Text>
              {!load && (
                <Text style={textStyles.cardBody}>
                  {`${name} isn’t in use any more. Restore it, or go on with the photo for ${active?.name ?? 'the load that you choose next'}.`}
                </Text>
              )}
              {next && (
                <Button
                  label={`GO ON FOR ${nameAmong('load', next, document).toUpperCase()}`}
                  onPress={() => goOnWith(draft.id, next)}
                  variant="secondary"
                />
              )}
              <Button
                label="DELETE (MOVE PHOTO DRAFT TO TRASH)"
                onPress={() => onLifecycle({ kind: 'reloadPhotoDraft', id: draft.id }, 'trash')}
                variant="ghost"
              />
            </View>
          );
        }}
      </FewAtFirst>
    </Section>
  );
}
