/*
 * Shows the supporting files kept with a run as cards, from which an original can be opened or
 * shared. An empty list renders nothing at all, heading included. Each card asks useOriginal where
 * its file lies, and the answer decides between a button, a note and neither. Pressing the button
 * sends the sharing through the card's own outcome, which also locks that button until the sharing
 * has ended.
 */
import { Text, View } from 'react-native';
import { useOutcome } from '../../../core/use-outcome';
import { listOf, textOf } from '../../../shared/stored-values';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import { useBench, usePlace } from '../bench-context';
import { usePointName } from '../point-name';
import { useOriginal } from './use-original';

const ELSEWHERE = 'Metadata retained; original bytes are not available on this device yet.';

/** The files that a run has, each with the way to look at it. */
export function SavedAttachments({ attachments }: { attachments: readonly EvidenceEnvelope[] }) {
  if (attachments.length === 0) return null;
  return (
    <View style={{ gap: 8 }}>
      <Text style={common.accent}>SAVED SUPPORTING ATTACHMENTS</Text>
      <FewAtFirst few={5} items={attachments}>
        {(attachment) => <SavedAttachment attachment={attachment} key={attachment.id} />}
      </FewAtFirst>
    </View>
  );
}

function SavedAttachment({ attachment }: { attachment: EvidenceEnvelope }) {
  const { attachments } = useBench();
  const outcome = useOutcome('Attachment could not be opened.');
  // Three answers matter here: undefined, while the place is still unknown, shows neither note nor
  // button; null shows the note; a path shows the button. A plain falsy test would flash the note
  // before the lookup has ended.
  const original = useOriginal(attachment);
  const { run } = usePlace();
  const nameOf = usePointName();
  const { title, mimeType, testPointIds } = attachment.payload;
  // Follows the order of the run's results, not the order of the links: with results A, B, C and
  // links C, A it gives "A, C". Without a run it is undefined and without a match it is empty, and
  // both read as "Run only" below.
  const points = run?.results
    .filter(({ testPointId }) => listOf(testPointIds).includes(testPointId))
    .map(nameOf)
    .join(', ');

  async function open(uri: string): Promise<string> {
    await attachments.share(uri, attachment);
    return '';
  }

  return (
    <LdCard>
      <Text style={common.subheading}>{textOf(title)}</Text>
      <Text style={common.muted}>{`${textOf(mimeType)} · ${points || 'Run only'} · record-only`}</Text>
      {original === null && <Text style={common.text}>{ELSEWHERE}</Text>}
      {original && (
        <LdButton
          accessibilityLabel={`Open supporting attachment ${textOf(title)}`}
          disabled={outcome.doing !== null}
          label="OPEN / SHARE ORIGINAL"
          onPress={() => void outcome.run('Opening the original', () => open(original))}
        />
      )}
      <LdOutcome {...outcome} />
    </LdCard>
  );
}
