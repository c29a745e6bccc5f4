import { type Ref, useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useCore, useDocument } from '../../../core/core-context';
import { recordStyles } from '../../../records/screens/styles';
import { Button } from '../../../ui/Button';
import { ChoiceGroup } from '../../../ui/form/ChoiceGroup';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { questionsBeforeSave } from '../before-save';
import { areMarksWrong, type SignDoubt } from '../corner-signs';
import type { EvidenceConfidence, EvidenceUse } from '../evidence/evidence';
import type { PhotoResults } from '../finish-review';
import { UNCONFIRMED_GROUP } from '../group-entries';
import { type OpenReview, reviewResult } from '../open-review';
import { byHandText, eligibilityTexts, type Measured, measuredTexts, roleNote } from '../review-texts';
import { Step } from './Step';
import { useFinalize } from './use-finalize';

const CONFIDENCES = [
  { value: 'low', label: 'LOW' },
  { value: 'medium', label: 'MEDIUM' },
  { value: 'high', label: 'HIGH' },
];

export interface ResultStepProps {
  open: OpenReview;
  place: Ref<View>;
  results: PhotoResults;
  onFinished: () => void;
}

const SAVES_RESULT = 'Saves this group as the result of the shot.';
const KEEPS_PHOTO = 'Keeps the photo only: the shot still has no result then.';
const NOT_YET_A_RESULT = 'This group can’t be saved as the result of the shot yet.';

interface FinishedReviewProps extends ResultStepProps {
  /** What the photo shows can't become the result of its shot any more. */
  hasResult: boolean;
  /** A group that was measured on the paper is typed, and doesn't count yet. */
  hasUnconfirmed: boolean;
  signs: SignDoubt | null;
}

export function ResultStep({
  open,
  place,
  results,
  onFinished,
  hasResult,
  hasUnconfirmed,
  signs,
}: FinishedReviewProps) {
  const core = useCore();
  const finalizeReview = useFinalize(results);
  const [confidence, setConfidence] = useState<string>('medium');
  const { draft, original, shot } = open;
  const result = useMemo(() => reviewResult({ draft, original, shot }), [draft, original, shot]);
  const { isEligible, isSound, text, remedy } = eligibilityTexts(result, signs, open);
  const otherRounds = results.otherRounds?.(shot.id);
  const note = roleNote(shot, original.target, otherRounds);
  const byHand = areMarksWrong(signs) ? '' : byHandText(result, draft);
  // What the shot waits for stands first.
  const savesResult = isEligible && !hasResult;
  async function finalize(use: EvidenceUse) {
    const questions = [
      ...(hasUnconfirmed ? [UNCONFIRMED_GROUP] : []),
      ...questionsBeforeSave(core.documents.latest(), open, signs),
    ];
    const finish = { use, confidence: confidence as EvidenceConfidence, questions };
    if (await finalizeReview(open, finish)) onFinished();
  }
  // Their names alone don't say which one keeps the result of a shot that was fired as RECORD ONLY.
  const keepRecord = (
    <View key="record" style={styles.way}>
      <Button
        label="FINALIZE RECORD ONLY"
        onPress={() => void finalize('record_only')}
        variant={savesResult ? 'ghost' : 'secondary'}
      />
      {!hasResult && <Text style={textStyles.cardBody}>{KEEPS_PHOTO}</Text>}
    </View>
  );
  const saveResult = (
    <View key="result" style={styles.way}>
      <Button
        disabled={!isEligible}
        label="FINALIZE CALIBRATION CANDIDATE"
        onPress={() => void finalize('calibration_candidate')}
      />
      {savesResult && <Text style={textStyles.cardBody}>{SAVES_RESULT}</Text>}
    </View>
  );
  return (
    <Step place={place} title="4 · REVIEW DETERMINISTIC RESULT">
      {'failure' in result ? (
        <Text style={recordStyles.warning}>{result.failure}</Text>
      ) : (
        !areMarksWrong(signs) && (
          <Group
            measured={
              result.group && {
                target: original.target,
                marks: draft,
                group: result.group,
                shot,
                otherRounds,
                settled: results.settled?.(shot.id),
                atZero: results.atZero?.(shot.id),
                next: results.next?.(shot.id),
                // Whoever dials by a doubtful group may do so before answering for it.
                isOutdated: signs === 'aim' || results.isPutAway?.(shot.id),
              }
            }
          />
        )
      )}
      <Text aria-live="polite" style={isSound ? cardStyles.accepted : recordStyles.warning}>
        {text}
      </Text>
      {remedy && <Text style={textStyles.cardBody}>{remedy}</Text>}
      {isEligible && note && <Text style={textStyles.cardBody}>{note}</Text>}
      <ChoiceGroup
        label="Confirmed photo confidence"
        onChange={setConfidence}
        options={CONFIDENCES}
        value={confidence}
      />
      {!hasResult && !isEligible && <Text style={textStyles.cardBody}>{byHand || NOT_YET_A_RESULT}</Text>}
      {savesResult ? [saveResult, keepRecord] : [keepRecord, saveResult]}
    </Step>
  );
}

function Group({ measured }: { measured: Measured | null }) {
  const settings = useDocument((document) => document.settings);
  if (!measured) return <Text style={recordStyles.warning}>No confirmed group result yet.</Text>;
  const { title, lines, warning } = measuredTexts(measured, settings);
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardTitle}>{title}</Text>
      {lines.map((line) => (
        <Text key={line} style={textStyles.cardBody}>
          {line}
        </Text>
      ))}
      {warning && <Text style={recordStyles.warning}>{warning}</Text>}
    </View>
  );
}

const styles = StyleSheet.create({ way: { gap: 6 } });
