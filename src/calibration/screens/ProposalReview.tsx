import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import { useSubject } from '../../core/core-context';
import { recordStyles } from '../../records/screens/styles';
import { Button, buttonStyles } from '../../ui/Button';
import { Empty } from '../../ui/Empty';
import { Field } from '../../ui/Field';
import { Section } from '../../ui/Section';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createCalibration } from '../calibration';
import type { CalibrationLedger } from '../ledger-types';
import { type CardLine, type ProposalCard, proposalCards } from '../proposals/card';
import { PROPOSAL_ACTIONS } from '../proposals/review';
import type { Pair } from '../range-day/start';

const LOOKS = { accepted: cardStyles.accepted, warning: recordStyles.warning, plain: textStyles.cardBody };

interface ProposalReviewProps {
  ledger: CalibrationLedger;
  pair: Pair;
}

/** Carries each proposal of the active pair to its decision. */
export const ProposalReview = memo(function ProposalReview({
  ledger,
  pair: { rifle, load },
}: ProposalReviewProps) {
  const [note, setNote] = useState('');
  const cards = proposalCards(ledger, rifle.id, load.id);
  return (
    <Section
      accent="blue"
      eyebrow="REVIEWED DOPE CALIBRATION"
      title="Propose → Review → Apply / Reject → Revert"
    >
      <Field
        label="Decision / audit note"
        multiline
        onChangeText={setNote}
        placeholder="Why this proposal is being applied, rejected or reverted"
        value={note}
      />
      {cards.length === 0 && (
        <Empty text="No calibration proposal exists. Start a Range Day, record a CALIBRATION FIT result, then choose PROPOSE + FREEZE CANDIDATE." />
      )}
      {cards.map((card) => (
        <Card card={card} key={card.proposal.id} note={note} />
      ))}
    </Section>
  );
});

function Card({ card: { proposal, lines, buttons }, note }: { card: ProposalCard; note: string }) {
  const { decide } = useSubject(createCalibration);
  const [status, ...facts] = lines;
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardTitle}>{status?.text}</Text>
      {facts.map((line) => (
        <Line key={line.text} {...line} />
      ))}
      {buttons.length > 0 && (
        <View style={buttonStyles.buttonRow}>
          {buttons.map(({ action, isEnabled }) => (
            <Button
              disabled={!isEnabled}
              key={action}
              label={PROPOSAL_ACTIONS[action].label}
              onPress={() => decide(action, proposal, note)}
              style={buttonStyles.buttonGrow}
              variant={PROPOSAL_ACTIONS[action].look}
            />
          ))}
        </View>
      )}
    </View>
  );
}

const Line = ({ text, look = 'plain' }: Omit<CardLine, 'look'> & { look?: keyof typeof LOOKS }) => (
  <Text style={LOOKS[look]}>{text}</Text>
);
