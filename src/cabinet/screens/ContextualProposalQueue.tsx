/*
 * Lists the pending proposals of one destination as cards and lets the user decide on them one at
 * a time. `review` is the gate for approving and rejecting: it locks all cards, waits for
 * `onReview` and unlocks them again. A card chooses its buttons by whether its payload can be
 * shown and whether it sets values by itself. This component removes no proposal; a decided one
 * goes away when `proposals` no longer yields it as pending.
 */
import { useRef, useState } from 'react';
import { Image, Text, View } from 'react-native';
import type { DocumentSettings } from '../../document/local-data';
import { localTimeText } from '../../shared/times';
import { Button } from '../../ui/Button';
import { Title } from '../../ui/Title';
import { useFold } from '../../ui/use-fold';
import type { ProposalRecord } from '../proposals/proposal-types';
import { proposalLines, setsValues } from '../proposals/proposal-values';
import {
  PROPOSAL_FORM_LABELS,
  PROPOSAL_QUEUES,
  PROPOSAL_SOURCE_LABELS,
  type ProposalDestination,
  payloadPreview,
  pendingProposalsForDestination,
} from '../proposals/proposals';
import { ActionButton } from './ActionButton';
import { proposalStyles as styles } from './proposal-styles';

interface ContextualProposalQueueProps {
  proposals: readonly ProposalRecord[];
  destination: ProposalDestination;
  /** For the units that the user chose. */
  settings?: DocumentSettings;
  /** The rifle and load that a proposal is about. */
  pairOf?: (proposal: ProposalRecord) => string | undefined;
  /**
   * May return a promise; the cards then stay locked until it settles.
   */
  onReview: (proposal: ProposalRecord, approve: boolean) => void | Promise<void>;
  /** Leads to the form of a change that the proposal doesn't make by itself. */
  onEnter: (proposal: ProposalRecord) => void;
}

/** The changes that wait for the user's word, beside the records they concern; nothing when none waits. */
export function ContextualProposalQueue({
  proposals,
  destination,
  settings,
  pairOf,
  onReview,
  onEnter,
}: ContextualProposalQueueProps) {
  // The id of the proposal being saved, or null. A non-null id makes all cards busy, but only the
  // card with that id says "SAVING…".
  const [reviewedId, setReviewedId] = useState<string | null>(null);
  /** Refuses a second press that comes before the first one has been drawn. */
  const inFlight = useRef(false);
  const pending = pendingProposalsForDestination(proposals, destination);
  // Has to stay below the hooks: React needs the same hooks in each render, also when the last
  // proposal goes and nothing is drawn.
  if (pending.length === 0) return null;

  async function review(proposal: ProposalRecord, approve: boolean) {
    if (inFlight.current) return;
    // Set before the first `await`, in the same turn as the press. The state below changes the
    // buttons only with the next render, so a quick second press could still arrive through an
    // enabled button.
    inFlight.current = true;
    setReviewedId(proposal.id);
    try {
      await onReview(proposal, approve);
    } finally {
      // Released after a failure as well as a success; otherwise one rejected promise would lock
      // the queue for good.
      inFlight.current = false;
      setReviewedId(null);
    }
  }

  const { title, description } = PROPOSAL_QUEUES[destination];
  return (
    <View style={styles.queue} testID={`contextual-proposal-queue-${destination}`}>
      <View>
        <Text style={styles.eyebrow}>CONFIRM BEFORE SAVE</Text>
        <Title accessibilityRole="header" style={styles.title}>
          {title}
        </Title>
        <Text style={styles.text}>{description}</Text>
      </View>
      {pending.map((proposal) => (
        <ProposalCard
          busy={reviewedId !== null}
          key={proposal.id}
          onEnter={() => onEnter(proposal)}
          onReview={(approve) => review(proposal, approve)}
          pair={pairOf?.(proposal)}
          proposal={proposal}
          saving={proposal.id === reviewedId}
          settings={settings}
        />
      ))}
    </View>
  );
}

interface ProposalCardProps extends Pick<ContextualProposalQueueProps, 'settings'> {
  proposal: ProposalRecord;
  pair: string | undefined;
  /**
   * True while any proposal of the queue is being saved, this one or another.
   */
  busy: boolean;
  saving: boolean;
  onReview: (approve: boolean) => void;
  onEnter: () => void;
}

function ProposalCard({ proposal, pair, settings, busy, saving, onReview, onEnter }: ProposalCardProps) {
  const { id, kind, title, summary, source, imageUri, createdAt } = proposal;
  const { reviewable, text } = payloadPreview(proposal);
  // Three cases follow. An unreadable payload gets no form label, and its APPROVE is disabled. A
  // readable one that sets values, or whose kind has no form, gets a plain APPROVE. A readable one
  // that sets nothing gets the form button, and APPROVE becomes DONE. DONE still calls
  // `onReview(true)`: it closes the proposal after the user has entered the values, and enters
  // nothing itself.
  const formLabel = reviewable && !setsValues(proposal) ? PROPOSAL_FORM_LABELS[kind] : undefined;
  return (
    <View style={styles.card} testID={`proposal-${id}`}>
      {imageUri && (
        <Image
          accessibilityLabel={`Source image for ${title}`}
          resizeMode="cover"
          source={{ uri: imageUri }}
          style={styles.image}
        />
      )}
      <Text style={styles.source}>
        {PROPOSAL_SOURCE_LABELS[source]} · {localTimeText(createdAt)}
      </Text>
      <Text style={styles.cardTitle}>{title}</Text>
      <Text style={styles.summary}>{summary}</Text>
      {pair && <Text style={styles.text}>For {pair}</Text>}
      {proposalLines(proposal, settings).map((line) => (
        <Text key={line} style={styles.text}>
          {line}
        </Text>
      ))}
      {!reviewable && (
        <Text aria-live="assertive" selectable style={[styles.payload, styles.payloadUnreadable]}>
          {text}
        </Text>
      )}
      {formLabel && (
        <>
          <Text style={styles.text}>
            This alone changes no record. Enter the values yourself, then press DONE.
          </Text>
          <ActionButton disabled={busy} label={formLabel} onPress={onEnter} tone="primary" />
        </>
      )}
      <View style={styles.actions}>
        <ActionButton
          disabled={busy || !reviewable}
          label={saving ? 'SAVING…' : formLabel ? 'DONE' : 'APPROVE'}
          onPress={() => onReview(true)}
          style={styles.approve}
          tone={formLabel ? 'neutral' : 'primary'}
        />
        <ActionButton
          disabled={busy}
          label="REJECT"
          onPress={() => onReview(false)}
          style={styles.reject}
          tone="danger"
        />
      </View>
      {reviewable && <Payload text={text} />}
    </View>
  );
}

/** All that is stored with a proposal, for whoever wants to know. */
function Payload({ text }: { text: string }) {
  // Starts folded, and the text is mounted only while open, so the raw payload is neither seen nor
  // read aloud before that.
  const [isOpen, toggle] = useFold(false);
  return (
    <>
      <Button
        compact
        label={isOpen ? 'HIDE THE DETAILS ▲' : 'ALL DETAILS ▼'}
        onPress={toggle}
        variant="ghost"
      />
      {isOpen && (
        <Text selectable style={styles.payload}>
          {text}
        </Text>
      )}
    </>
  );
}
