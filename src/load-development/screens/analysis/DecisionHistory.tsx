/*
 * Lists the recorded decisions of a step, the latest on top, each with its candidate, charge,
 * local time and note. A decision holds only the id of its candidate, so the details are looked up
 * in the analyses that are passed in. Nothing can be changed from here.
 */
import { Text } from 'react-native';
import { compareText } from '../../../shared/text-order';
import { localTimeText } from '../../../shared/times';
import { inWords } from '../../../shared/words';
import { LdCard, LdEmpty, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { candidateCharge } from '../../model/analysis/candidate-charge';
import type { RoundCharge } from '../../model/plans/round-charge';
import type { DevelopmentAnalysis, DevelopmentDecision } from '../../model/records/outcome-types';

const NO_DECISION = "No candidate decision recorded. Analysis never chooses on the user's behalf.";

interface DecisionHistoryProps {
  /** Of one step. */
  analyses: readonly DevelopmentAnalysis[];
  charges: readonly RoundCharge[];
  decisions: readonly DevelopmentDecision[];
}

export function DecisionHistory({ analyses, charges, decisions }: DecisionHistoryProps) {
  // Candidates of all the analyses are pooled, because an older decision may refer to one that the
  // current analysis no longer contains.
  const candidates = analyses.flatMap((analysis) => analysis.candidates);
  // The list is copied first, since sort works in place and would reorder the caller's array. The
  // arguments are swapped to put the latest first: a stamp of 2026-08-21 comes before one of
  // 2026-08-20.
  const newestFirst = [...decisions].sort((a, b) => compareText(b.createdAt, a.createdAt));
  return (
    <LdSection eyebrow="APPEND-ONLY USER JUDGMENT" title="Decision history">
      {newestFirst.map(({ id, decision, candidateId, createdAt, note }) => {
        // Three cases follow. A candidate that is found shows its title and charge, an id that
        // isn't found is shown as it stands, and a null id reads as no candidate selected.
        const candidate = candidates.find((each) => each.id === candidateId);
        return (
          <LdCard key={id}>
            <Text style={common.accent}>{inWords(decision)}</Text>
            <Text style={common.text}>{candidate?.title ?? candidateId ?? 'No candidate selected'}</Text>
            {candidate && <Text style={common.text}>{candidateCharge(candidate, charges)}</Text>}
            <Text style={common.muted}>{[localTimeText(createdAt), note].filter(Boolean).join(' · ')}</Text>
          </LdCard>
        );
      })}
      {decisions.length === 0 && <LdEmpty>{NO_DECISION}</LdEmpty>}
    </LdSection>
  );
}
