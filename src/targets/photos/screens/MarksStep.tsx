import { type Ref, useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useSubject } from '../../../core/core-context';
import { recordStyles } from '../../../records/screens/styles';
import { Button } from '../../../ui/Button';
import { ChoiceGroup } from '../../../ui/form/ChoiceGroup';
import { useFormPage } from '../../../ui/form/FormPage';
import { textStyles } from '../../../ui/styles/text';
import { signQuestion } from '../before-save';
import type { SignDoubt } from '../corner-signs';
import { marksOf } from '../marks';
import type { OpenReview } from '../open-review';
import type { TargetPhotoReviewDraft } from '../review/draft';
import { createTargetPhotos } from '../target-photos';
import { type AnnotationTool, nextMarkText, TOOL_CHOICES, toolText } from '../tools';
import { AnnotationSurface } from './AnnotationSurface';
import { CornerSigns } from './CornerSigns';
import { Step } from './Step';
import { useShownPhoto } from './use-shown-photo';

type MarkedPhoto = Pick<OpenReview, 'draft' | 'original'>;

const MAGNIFIER =
  'Hold your finger on the photo: a magnifier opens. Slide until its red cross stands on the point, then let go. A mark that is off can be dragged the same way: begin on it. For another hole close beside it, begin farther off.';

interface MarksStepProps extends MarkedPhoto {
  /** Which holes on the sheet are those of other shots. */
  otherHoles: string;
  signs: SignDoubt | null;
}

export function MarksStep({ draft, original, otherHoles, signs }: MarksStepProps) {
  const address = useShownPhoto(original.originalUri);
  const page = useFormPage();
  const tools = useRef<View>(null);
  const photo = useRef<View>(null);
  const showPhoto = () => photo.current && tools.current && page?.showWhole(photo.current, tools.current);
  return (
    <Step
      text="Choose a tool, then tap the exact centre on the photo. AI proposals remain separate until explicitly accepted."
      title="2 · MARK FOUR FIDUCIALS, AIM POINT AND SHOTS"
    >
      <CornerSigns />
      <Text style={textStyles.cardBody}>{MAGNIFIER}</Text>
      {otherHoles !== '' && <Text style={recordStyles.warning}>{otherHoles}</Text>}
      {address && (
        <View ref={tools} style={recordStyles.stack}>
          <MarkedPhoto
            address={address}
            draft={draft}
            onPhotoDue={showPhoto}
            original={original}
            photoRef={photo}
          />
        </View>
      )}
      {address === null && (
        <Text accessibilityRole="alert" style={recordStyles.warning}>
          This photo is not on this phone. Mark its points on the phone that took it; everything else can be
          confirmed here. If you no longer have that phone, delete this review and photograph the sheet again.
        </Text>
      )}
      {signs && signs !== 'unchecked' && (
        <Text accessibilityRole="alert" style={recordStyles.warning}>
          {signQuestion(signs, original).message}
        </Text>
      )}
      <ShotRows draft={draft} isPhotoHere={!!address} onPhotoDue={showPhoto} />
    </Step>
  );
}

interface MarkedPhotoProps extends MarkedPhoto {
  address: string;
  photoRef: Ref<View>;
  onPhotoDue: () => void;
}

function MarkedPhoto({ address, draft, original, photoRef, onPhotoDue }: MarkedPhotoProps) {
  const { dialogs } = useCore().platform;
  const photos = useSubject(createTargetPhotos);
  const { tool } = useStore(photos);
  return (
    <>
      <ChoiceGroup
        label="Tool"
        onChange={(chosen) => {
          photos.takeTool(chosen as AnnotationTool);
          onPhotoDue();
        }}
        options={TOOL_CHOICES}
        value={tool}
      />
      <AnnotationSurface
        address={address}
        draft={draft}
        onAsk={onPhotoDue}
        onMark={(marking) => photos.mark(marking.tool, marking.pixel)}
        onMiss={() =>
          dialogs.show({
            title: 'Tap inside the photo',
            message: 'The grey letterbox area is not part of the original image.',
          })
        }
        original={original}
        ref={photoRef}
        tool={tool}
      />
      <Text aria-live="polite" style={textStyles.cardMeta}>
        ACTIVE TOOL: {toolText(tool, draft.confirmedShotMarkers)} · Fiducials {draft.fiducials.length}/4 · Aim{' '}
        {draft.confirmedAimPoint ? 'YES' : 'NO'}
      </Text>
      <Text style={textStyles.cardBody}>{nextMarkText(tool, marksOf(draft))}</Text>
    </>
  );
}

interface ShotRowsProps {
  draft: TargetPhotoReviewDraft;
  isPhotoHere: boolean;
  onPhotoDue: () => void;
}

function ShotRows({ draft, isPhotoHere, onPhotoDue }: ShotRowsProps) {
  const { takeTool, review } = useSubject(createTargetPhotos);
  return draft.confirmedShotMarkers.map(({ id, pixel }, i) => (
    <View key={id} style={styles.row}>
      <Text style={[textStyles.cardBody, styles.place]}>
        SHOT {i + 1} · x {pixel.x.toFixed(1)} · y {pixel.y.toFixed(1)}
      </Text>
      <Button
        accessibilityLabel={`MOVE SHOT ${i + 1}`}
        compact
        disabled={!isPhotoHere}
        label="MOVE"
        onPress={() => {
          takeTool(`move:${id}`);
          onPhotoDue();
        }}
        variant="ghost"
      />
      <Button
        accessibilityLabel={`REMOVE SHOT ${i + 1}`}
        compact
        disabled={!isPhotoHere}
        label="REMOVE"
        onPress={() => review({ type: 'remove_shot_marker', id })}
        variant="danger"
      />
    </View>
  ));
}

const styles = StyleSheet.create({
  row: { alignItems: 'center', flexDirection: 'row', gap: 8 },
  place: { flex: 1 },
});
