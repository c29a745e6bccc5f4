/*
 * Shows the responsibility notice with the chip that accepts it, spread out while it is due or its
 * acceptance is unsaved, and folded away afterwards. The chip reads the draft, while the check for
 * what is due reads the saved revision, so accepting alone doesn't fold it. The form place
 * registered under the notice key lets the form lead to this view.
 */
import { StyleSheet, Text, View } from 'react-native';
import { useFormPlace } from '../../../ui/form/use-form-place';
import { LdChip } from '../../../ui/strong/LdChip';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { obstaclesOf } from '../../model/plans/executable';
import { LOAD_DEVELOPMENT_SAFETY_NOTICE } from '../../model/plans/safety-notice';
import { NOTICE_KEY } from '../../plan-editor/way-through-fields';
import { usePlace } from '../bench-context';
import { Fold } from '../Fold';
import { usePlanContent, usePlanEditor } from './plan-context';

const TITLE = 'RESPONSIBILITY NOTICE';

/** Whoever accepts it has all of it before their eyes. Once that is saved, it makes room, to be read again. */
export function SafetyNotice({ isOff }: { isOff: boolean }) {
  const { acceptSafetyNotice, revision } = usePlanEditor();
  const { acknowledgement } = usePlace();
  const version = usePlanContent(({ safetyEnvelope }) => safetyEnvelope.safetyNoticeVersion);
  const acceptedId = usePlanContent(({ safetyEnvelope }) => safetyEnvelope.safetyAcknowledgementId);
  const { view } = useFormPlace(NOTICE_KEY, '');
  // Equal ids mean that the draft has nothing new to save, which could also be true before any
  // acceptance. That is why the notice folds only if it isn't due either.
  const isSaved = revision.safetyEnvelope.safetyAcknowledgementId === acceptedId;
  const isDue = obstaclesOf(revision, acknowledgement).some(({ at }) => at === 'notice');
  // Built once and placed in either layout, so text and chip are the same whether spread out or
  // folded.
  const notice = (
    <>
      <Text style={[common.text, styles.text]}>{LOAD_DEVELOPMENT_SAFETY_NOTICE}</Text>
      <LdChip
        disabled={isOff}
        label={
          acceptedId
            ? `NOTICE ${version ?? ''} ACCEPTED${isSaved ? '' : ' · SAVE REVISION'}`
            : 'ACCEPT CURRENT USER RESPONSIBILITY NOTICE'
        }
        onPress={() => void acceptSafetyNotice()}
        selected={Boolean(acceptedId)}
      />
    </>
  );
  return (
    <View ref={view} style={styles.notice}>
      {isDue || !isSaved ? (
        <>
          <Text style={common.accent}>{TITLE}</Text>
          {notice}
        </>
      ) : (
        <Fold summary="Accepted for this rifle and projectile" title={TITLE}>
          {notice}
        </Fold>
      )}
    </View>
  );
}

/** The smallest phone shows all of it above the button that accepts it. */
const styles = StyleSheet.create({ notice: { gap: 8 }, text: { fontSize: 13, lineHeight: 17 } });
