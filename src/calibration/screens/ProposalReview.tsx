/*
 * Lists calibration proposals in a fold, each as a card with its facts, its evidence and the
 * buttons that decide on it. One note field below serves all the cards: ProposalReview holds its
 * text by load and hands the current one to each card. A pressed button sends its action, the
 * proposal and the note to decide, along with a callback that empties the note unless the action
 * is 'evaluate'.
 */
import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import { recordStyles } from '../../records/screens/styles';
import { inScopeUnit } from '../../shared/units';
import { withChosenUnits } from '../../shared/units-in-text';
import { Button, buttonStyles } from '../../ui/Button';
import { DisclosureSection } from '../../ui/DisclosureSection';
import { Empty } from '../../ui/Empty';
import { FewAtFirst } from '../../ui/FewAtFirst';
import { Field } from '../../ui/Field';
import { QuietLine } from '../../ui/QuietLine';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { useFold } from '../../ui/use-fold';
import { createCalibration } from '../calibration';
import { type CardLine, latestFirst, type ProposalCard } from '../proposals/card';
import { PROPOSAL_ACTIONS } from '../proposals/review';
import { useSoughtPart } from './use-sought-part';

/**
 * Line takes its allowed looks from these keys, so a new look of a card line needs an entry here.
 */
const LOOKS = { accepted: cardStyles.accepted, warning: recordStyles.warning, plain: textStyles.cardBody };

/** Carries each proposal of the active pair to its decision: the latest stands on top. */
export const ProposalReview = memo(function ProposalReview({ cards }: { cards: readonly ProposalCard[] }) {
  // Another load's decision must not take what was written of this one.
  const [notes, setNotes] = useState<Readonly<Record<string, string>>>({});
  // Read off the first card, which presumes that all the cards given belong to one load.
  const loadId = cards[0]?.proposal.baseProfile.loadId ?? '';
  const note = notes[loadId] ?? '';
  const { isSought, place } = useSoughtPart('decisions');
  // There are two reasons for the fold to be open: somebody was led to this part, or at least one
  // card is due.
  const [isOpen, toggle] = useFold(isSought || cards.some(({ isDue }) => isDue));
  // Sorted once for both uses, so the summary of the closed fold speaks of the same proposal that
  // stands on top when it is open.
  const inOrder = latestFirst(cards);
  return (
    <View ref={place}>
      <DisclosureSection
        expanded={isOpen}
        eyebrow="REVIEWED DOPE CALIBRATION"
        onToggle={toggle}
        summary={`What your Range Days change in this load · ${inOrder[0]?.summary ?? 'nothing yet'}`}
        title="Propose → Review → Apply / Reject → Revert"
      >
        {cards.length === 0 && (
          <Empty text="No calibration proposal exists. Start a Range Day, record a CALIBRATION FIT result, then choose PROPOSE + FREEZE CANDIDATE." />
        )}
        <FewAtFirst few={2} items={inOrder}>
          {(card) => (
            <Card
              card={card}
              key={card.proposal.id}
              note={note}
              // It was written of this decision, not of the next one.
              onNoteKept={() => setNotes((now) => ({ ...now, [loadId]: '' }))}
            />
          )}
        </FewAtFirst>
        {cards.some(({ buttons }) => buttons.length > 0) && (
          <Field
            label="Decision / audit note"
            multiline
            onChangeText={(text) => setNotes({ ...notes, [loadId]: text })}
            placeholder="Why this proposal is being applied, rejected or reverted"
            value={note}
          />
        )}
      </DisclosureSection>
    </View>
  );
});

interface CardProps {
  card: ProposalCard;
  note: string;
  /**
   * Bound to the load that the card was drawn for: if another load is shown by the time it is
   * called, that one's note stays as it is.
   */
  onNoteKept: () => void;
}

function Card({ card, note, onNoteKept }: CardProps) {
  const { proposal, status, lines, evidence, buttons } = card;
  const { decide } = useSubject(createCalibration);
  // Found through the proposal's base profile, so the scope unit is that of the rifle it was made
  // for. It is undefined if the rifle is no longer in the document.
  const rifle = useDocument(({ rifles }) => rifles.find(({ id }) => id === proposal.baseProfile.rifleId));
  const settings = inScopeUnit(
    useDocument((document) => document.settings),
    rifle,
  );
  // The first line becomes the title and is shown as it stands, while the others are put into the
  // chosen units. Their text also serves as the key, so no two facts of a card may read the same.
  const [title, ...facts] = lines;
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardTitle}>{title?.text}</Text>
      {facts.map((line) => (
        <Line key={line.text} {...line} text={withChosenUnits(line.text, settings)} />
      ))}
      {buttons.length > 0 && (
        <View style={buttonStyles.buttonRow}>
          {buttons.map(({ action, isEnabled }) => (
            <Button
              disabled={!isEnabled}
              key={action}
              label={PROPOSAL_ACTIONS[action].label}
              // A verdict keeps no note.
              onPress={() => decide(action, proposal, note, action === 'evaluate' ? undefined : onNoteKept)}
              style={buttonStyles.buttonGrow}
              variant={PROPOSAL_ACTIONS[action].look}
            />
          ))}
        </View>
      )}
      <QuietLine
        isDue={status === 'under_review'}
        texts={evidence.map((text) => withChosenUnits(text, settings))}
      />
    </View>
  );
}

/**
 * A line that names no look is shown as plain text.
 */
const Line = ({ text, look = 'plain' }: Omit<CardLine, 'look'> & { look?: keyof typeof LOOKS }) => (
  <Text style={LOOKS[look]}>{text}</Text>
);
