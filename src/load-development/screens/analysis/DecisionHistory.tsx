import { Text } from 'react-native';
import { compareText } from '../../../shared/text-order';
import { localTimeText } from '../../../shared/times';
import { inWords } from '../../../shared/words';
import { LdCard, LdEmpty, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentAnalysis, DevelopmentDecision } from '../../model/records/outcome-types';

const NO_DECISION = "No candidate decision recorded. Analysis never chooses on the user's behalf.";

interface DecisionHistoryProps {
  analysis: DevelopmentAnalysis;
  decisions: readonly DevelopmentDecision[];
}

export function DecisionHistory({ analysis, decisions }: DecisionHistoryProps) {
  const newestFirst = [...decisions].sort((a, b) => compareText(b.createdAt, a.createdAt));
  return (
    <LdSection eyebrow="APPEND-ONLY USER JUDGMENT" title="Decision history">
      {newestFirst.map(({ id, decision, candidateId, createdAt, note }) => (
        <LdCard key={id}>
          <Text style={common.accent}>{inWords(decision)}</Text>
          <Text style={common.text}>
            {candidateId ? titleOf(candidateId, analysis) : 'No candidate selected'}
          </Text>
          <Text style={common.muted}>{[localTimeText(createdAt), note].filter(Boolean).join(' · ')}</Text>
        </LdCard>
      ))}
      {decisions.length === 0 && <LdEmpty>{NO_DECISION}</LdEmpty>}
    </LdSection>
  );
}

const titleOf = (candidateId: string, { candidates }: DevelopmentAnalysis): string =>
  candidates.find(({ id }) => id === candidateId)?.title ?? candidateId;
