/*
 * Lets the user judge the candidates of an analysis: one card for each, a shared note, and a
 * button to record that none was selected. Every button ends in onDecision with the candidate's id
 * or null, the choice and the note as it stands. The note is held by the caller and isn't cleared
 * here, so it goes along with each decision until it is edited. Warnings come last, without those
 * the caller has already shown, and texts pass through the chosen units before they are displayed.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { onTargetInChosenUnits, withChosenUnits } from '../../../shared/units-in-text';
import { inWords } from '../../../shared/words';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdInput } from '../../../ui/strong/LdInput';
import { LdCard, LdEmpty, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { candidateCharge, candidateStatus, restsOn } from '../../model/analysis/candidate-charge';
import { WARNINGS } from '../../model/analysis/texts';
import type { ToldPoint } from '../../model/analysis/told-velocities';
import { ownWords } from '../../model/plans/point-words';
import type { RoundCharge } from '../../model/plans/round-charge';
import type {
  DecisionChoice,
  DevelopmentAnalysis,
  DevelopmentCandidate,
} from '../../model/records/outcome-types';
import { CONFIRMING_KINDS, type DevelopmentStep } from '../../model/records/plan-types';
import { useChosenUnits } from '../chosen-units';
import type { ToldBeside } from '../written-words';

const NO_CANDIDATE = 'No candidate pattern was detected with the available evidence.';

/** After days on the range, "inconclusive" reads as if they had failed. */
const NOT_LOOKED_FOR = 'No rule looks for one in this step: you decide by what its shots show.';

/**
 * The component holds no state of its own: note and onNote must be wired to each other by the
 * caller, or typing has no effect.
 */
interface CandidateReviewProps {
  analysis: DevelopmentAnalysis;
  points: readonly ToldPoint[];
  step: DevelopmentStep;
  /** Of the step that was analysed. */
  charges: readonly RoundCharge[];
  disabled: boolean;
  notice: ReactNode;
  /** What of the warnings stands there already. */
  noticed?: readonly string[];
  /**
   * Called once for each candidate with the ids of the points it rests on, so that each card
   * carries only the remarks on its own points.
   */
  remarksOn?: (pointIds: readonly string[]) => ReactNode;
  /** Goes with the next decision. */
  note: string;
  /**
   * Spread into the input before its label, value and handler, so those three win if both name
   * them. Undefined spreads to nothing.
   */
  besideNote?: ReturnType<ToldBeside>;
  onNote: (note: string) => void;
  /**
   * The id is null when no candidate was selected, and the note is passed along even if it is
   * empty.
   */
  onDecision: (candidateId: string | null, decision: DecisionChoice, note: string) => void;
}

export function CandidateReview({
  analysis,
  points,
  step,
  charges,
  disabled,
  notice,
  noticed = [],
  remarksOn,
  note,
  besideNote,
  onNote,
  onDecision,
}: CandidateReviewProps) {
  const { status, candidates, warnings } = analysis;
  const units = useChosenUnits();
  // The points' own words go along into the conversion to the chosen units, both for the warnings
  // here and for the finding on each card.
  const names = ownWords(charges.map(({ point }) => point));
  // Both conditions must hold: an inconclusive result alone can also come from a rule that lacked
  // data. Only a step that no rule judges is marked as the user's own decision, and it gets the
  // longer text when there is no candidate.
  const isOwnDecision = status === 'inconclusive' && warnings.includes(WARNINGS.manualStep);
  return (
    <LdSection
      eyebrow={isOwnDecision ? `${inWords(status)} · YOUR DECISION` : inWords(status)}
      title="Candidate review"
    >
      {notice}
      <LdInput
        disabled={disabled}
        {...besideNote}
        label="Decision note (stored with the next decision)"
        onChangeText={onNote}
        value={note}
      />
      {candidates.map((candidate) => (
        <CandidateCard
          basis={restsOn(candidate, points)}
          candidate={candidate}
          charges={charges}
          disabled={disabled}
          key={candidate.id}
          remarks={remarksOn?.(candidate.testPointIds)}
          step={step}
          onDecide={(decision) => onDecision(candidate.id, decision, note)}
        />
      ))}
      {candidates.length === 0 && (
        <LdEmpty>{isOwnDecision ? `${NO_CANDIDATE} ${NOT_LOOKED_FOR}` : NO_CANDIDATE}</LdEmpty>
      )}
      <LdButton
        disabled={disabled}
        label="RECORD: NO CANDIDATE SELECTED"
        onPress={() => onDecision(null, 'no_candidate_selected', note)}
      />
      {warnings
        .filter((warning) => !noticed.includes(warning))
        .map((warning) => (
          <Text key={warning} style={common.warning}>
            • {onTargetInChosenUnits(warning, units, names)}
          </Text>
        ))}
    </LdSection>
  );
}

/**
 * A card knows neither the note nor the id that goes into the record. It reports just the choice,
 * and CandidateReview adds the other two.
 */
interface CandidateCardProps {
  step: DevelopmentStep;
  charges: readonly RoundCharge[];
  candidate: DevelopmentCandidate;
  /** The evidence behind it. */
  basis: string;
  /** What was written of these. */
  remarks: ReactNode;
  disabled: boolean;
  onDecide: (decision: DecisionChoice) => void;
}

/**
 * The first button records selected_for_confirmation in either case. Only its label depends on the
 * kind of step, since a candidate from a confirming step has no further confirmation to wait for.
 */
function CandidateCard({ step, charges, candidate, basis, remarks, disabled, onDecide }: CandidateCardProps) {
  // A candidate that is sensitive to exclusions has its status line in the warning style, so that
  // it isn't read as firmly as one that isn't.
  const { title, finding, exclusionSensitive } = candidate;
  const units = useChosenUnits();
  return (
    <LdCard>
      <Text style={common.subheading}>{title}</Text>
      <Text style={common.accent}>{candidateCharge(candidate, charges)}</Text>
      {remarks}
      <Text style={common.text}>
        {withChosenUnits(finding, units, ownWords(charges.map(({ point }) => point)))}
      </Text>
      {basis !== '' && <Text style={common.text}>{basis}</Text>}
      <Text style={exclusionSensitive ? common.warning : common.muted}>
        {candidateStatus(candidate, step)}
      </Text>
      <LdButton
        disabled={disabled}
        label={CONFIRMING_KINDS.includes(step.kind) ? 'SELECT' : 'SELECT FOR CONFIRMATION'}
        onPress={() => onDecide('selected_for_confirmation')}
        primary
      />
      <View style={common.row}>
        <LdButton disabled={disabled} label="DEFER" onPress={() => onDecide('deferred')} />
        <LdButton danger disabled={disabled} label="REJECT" onPress={() => onDecide('rejected')} />
      </View>
    </LdCard>
  );
}
