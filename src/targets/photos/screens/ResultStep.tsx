import { type Ref, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useCore, useDocument } from '../../../core/core-context';
import { recordStyles } from '../../../records/screens/styles';
import { Button, buttonStyles } from '../../../ui/Button';
import { ChoiceGroup } from '../../../ui/form/ChoiceGroup';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { questionsBeforeSave } from '../before-save';
import type { SignDoubt } from '../corner-signs';
import type { EvidenceConfidence, EvidenceUse } from '../evidence/evidence';
import type { PhotoResults } from '../finish-review';
import { type OpenReview, reviewResult } from '../open-review';
import { eligibilityTexts, type Measured, measuredTexts, otherScaleText, roleNote } from '../review-texts';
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

const RECORD_ONLY_LEAVES = 'FINALIZE RECORD ONLY only keeps the photo: the shot still has no result then.';
const SAVES_RESULT = `FINALIZE CALIBRATION CANDIDATE saves this group as the result of the shot. ${RECORD_ONLY_LEAVES}`;
const NOT_YET_A_RESULT = `This group can’t be saved as the result of the shot yet. ${RECORD_ONLY_LEAVES}`;

/** `hasResult`: what the photo shows can't become the result of its shot any more. */
export function ResultStep({
  open,
  place,
  results,
  onFinished,
  hasResult,
  signs,
}: ResultStepProps & { hasResult: boolean; signs: SignDoubt | null }) {
  const core = useCore();
  const finalizeReview = useFinalize(results);
  const [confidence, setConfidence] = useState<string>('medium');
  const { draft, original, shot } = open;
  const result = useMemo(() => reviewResult({ draft, original, shot }), [draft, original, shot]);
  const { isEligible, text, remedy } = eligibilityTexts(result, signs);
  const note = roleNote(shot, original.target);
  const byHand = signs === 'beside' ? '' : otherScaleText(result, draft);
  // What the shot waits for stands first.
  const savesResult = isEligible && !hasResult;
  async function finalize(use: EvidenceUse) {
    const questions = questionsBeforeSave(core.documents.latest(), open, signs);
    const finish = { use, confidence: confidence as EvidenceConfidence, questions };
    if (await finalizeReview(open, finish)) onFinished();
  }
  const keepRecord = (
    <Button
      key="record"
      label="FINALIZE RECORD ONLY"
      onPress={() => void finalize('record_only')}
      style={buttonStyles.buttonGrow}
      variant="secondary"
    />
  );
  const saveResult = (
    <Button
      disabled={!isEligible}
      key="result"
      label="FINALIZE CALIBRATION CANDIDATE"
      onPress={() => void finalize('calibration_candidate')}
      style={buttonStyles.buttonGrow}
    />
  );
  return (
    <Step place={place} title="4 · REVIEW DETERMINISTIC RESULT">
      {'failure' in result ? (
        <Text style={recordStyles.warning}>{result.failure}</Text>
      ) : (
        signs !== 'beside' && (
          <Group
            measured={
              result.group && {
                target: original.target,
                marks: draft,
                group: result.group,
                shot,
                settled: results.settled?.(shot.id),
                atZero: results.atZero?.(shot.id),
                next: results.next?.(shot.id),
                isOutdated: results.isPutAway?.(shot.id),
              }
            }
          />
        )
      )}
      <Text aria-live="polite" style={isEligible ? cardStyles.accepted : recordStyles.warning}>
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
      {!hasResult && (
        <Text style={textStyles.cardBody}>{isEligible ? SAVES_RESULT : byHand || NOT_YET_A_RESULT}</Text>
      )}
      <View style={buttonStyles.buttonRow}>
        {savesResult ? [saveResult, keepRecord] : [keepRecord, saveResult]}
      </View>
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
