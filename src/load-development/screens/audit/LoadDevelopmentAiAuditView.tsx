/*
 * Draws the request for an AI audit and, below it, the newest report on the analysis in hand. The
 * two halves are independent: an obstacle to asking blocks only the request button, so a report
 * already kept stays readable offline. A request needs consent, no obstacle, no lock and nothing
 * under way. Staleness, whether told by the caller or found by comparison, leaves the report in
 * view but marks it and turns off its draft buttons. The view keeps nothing but the consent; all
 * else comes in as props and goes out through callbacks.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { localTimeText, nowIso } from '../../../shared/times';
import { withChosenUnits } from '../../../shared/units-in-text';
import { inWords, spaced } from '../../../shared/words';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { LdCard, LdEmpty, LdNotice, LdSection } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { developmentAiAuditIsStale } from '../../audit/evidence-check';
import { ownWords } from '../../model/plans/point-words';
import type {
  DevelopmentAiAudit,
  DevelopmentAiAuditSuggestion,
  DevelopmentAnalysis,
} from '../../model/records/outcome-types';
import { newest } from '../../model/values/newest';
import { useChosenUnits } from '../chosen-units';

const WHAT_IT_IS =
  'The AI receives a frozen, hashed copy of the selected deterministic analysis. It cannot determine pressure or safety, edit evidence, discard shots, select a final load, or write to this workspace.';
/**
 * The owner consents on the strength of this text, so a change in what the request carries needs a
 * change here too. A caller can replace it through `privacySummary`.
 */
const WHAT_IS_SHARED =
  'The request includes the selected rifle/projectile labels, frozen recipe and test structure, selected run evidence, exclusions, deterministic point summaries and candidate findings. Account credentials and unrelated rifles are not included.';
/**
 * Stands in when the caller gives no reason of its own.
 */
const NOT_CONFIGURED =
  'AI audit service is not configured for this build. Existing retained reports remain available offline.';
/**
 * Said only when an audit would otherwise be available; any other reason goes first.
 */
const OFFLINE =
  'Connect to the internet to request a new audit. Existing retained reports remain available offline.';
/**
 * Speaks of a report that was overtaken. It does not block a new request: that takes `available`
 * or one of the other conditions on the button.
 */
const STALE =
  'The evidence or deterministic analysis changed after this report. Retain it for history, but generate a new audit before relying on its interpretation.';
/**
 * Also shown when `audits` holds reports, but none of this analysis.
 */
const NONE = 'No AI audit has been retained for this frozen analysis.';
const NO_SUGGESTION = 'The audit made no suggested follow-up.';
const ONLY_DRAFTS =
  'Accepting a suggestion never changes the frozen analysis. It opens the ordinary plan/repeat workflow with unresolved values for the user to review.';

interface LoadDevelopmentAiAuditViewProps {
  analysis: DevelopmentAnalysis;
  /** What was measured has changed since. */
  analysisStale?: boolean;
  /**
   * May hold audits of other analyses as well; the view sorts out its own.
   */
  audits: readonly DevelopmentAiAudit[];
  online: boolean;
  /** Whether another one can be asked for now. */
  available: boolean;
  /**
   * Must not be empty while `available` is false, because an empty obstacle counts as none and
   * would leave the button open. Passing `undefined` gives the default text.
   */
  unavailableReason?: string;
  privacySummary?: string;
  disabled?: boolean;
  /** What is being done for an audit that was asked for. */
  doing?: string | null;
  /** Why nothing came of the last one. */
  failure?: string;
  onBack: () => void;
  onGenerate: (consentConfirmedAt: string) => void;
  /**
   * Without it the suggestions are still listed, but none has a button.
   */
  onUseSuggestion?: (suggestion: DevelopmentAiAuditSuggestion) => void;
}

/** What the server's AI makes of an analysis, for an owner who asked for it. */
export function LoadDevelopmentAiAuditView({
  analysis,
  analysisStale = false,
  audits,
  online,
  available,
  unavailableReason = NOT_CONFIGURED,
  privacySummary = WHAT_IS_SHARED,
  disabled = false,
  doing = null,
  failure = '',
  onBack,
  onGenerate,
  onUseSuggestion,
}: LoadDevelopmentAiAuditViewProps) {
  // Lives as long as the mounted view. It starts as false, and a second press on the chip takes it
  // back.
  const [isConsented, setIsConsented] = useState(false);
  // The filter has to come before `newest`: a later audit of another analysis would otherwise push
  // out the one that belongs here. With no match there is no report, and both the button's label
  // and the empty text follow from that.
  const latest = newest(audits.filter(({ analysisRunId }) => analysisRunId === analysis.id));
  const newOne = latest ? 'GENERATE A NEW AUDIT OF THIS ANALYSIS' : 'GENERATE OPTIONAL AI AUDIT';
  // Empty means that nothing stands in the way. If the service is unavailable and the device is
  // offline too, `unavailableReason` is shown and `OFFLINE` is not, since going online would not
  // be enough.
  const obstacle = available ? (online ? '' : OFFLINE) : unavailableReason;
  return (
    <>
      <LdButton compact label="← ANALYSIS" onPress={onBack} />
      <LdSection eyebrow="OPTIONAL · USER REQUESTED" title="AI audit and suggestion report">
        <LdNotice>{WHAT_IT_IS}</LdNotice>
        <Text style={common.text}>{privacySummary}</Text>
        <LdChip
          disabled={disabled}
          label={isConsented ? 'I CONSENT TO THIS ONE AUDIT REQUEST' : 'REVIEW AND CONFIRM DATA SHARING'}
          onPress={() => setIsConsented(!isConsented)}
          selected={isConsented}
        />
        {obstacle !== '' && <Text style={common.warning}>{obstacle}</Text>}
        <LdOutcome doing={doing} hasFailed text={failure} />
        <LdButton
          disabled={disabled || doing !== null || obstacle !== '' || !isConsented}
          label={failure ? 'RETRY' : newOne}
          onPress={() => onGenerate(nowIso())}
          primary
        />
      </LdSection>
      {latest ? (
        <Report
          analysis={analysis}
          audit={latest}
          disabled={disabled}
          isStale={analysisStale || developmentAiAuditIsStale(latest, analysis)}
          onUseSuggestion={onUseSuggestion}
        />
      ) : (
        <LdEmpty>{NONE}</LdEmpty>
      )}
    </>
  );
}

/**
 * Takes its shared members from the view's own props, so that their types cannot drift apart.
 */
interface ReportProps
  extends Pick<LoadDevelopmentAiAuditViewProps, 'analysis' | 'disabled' | 'onUseSuggestion'> {
  audit: DevelopmentAiAudit;
  /**
   * True if either the caller says so or the report no longer matches the analysis.
   */
  isStale: boolean;
}

/**
 * Lays out one audit: outcome, claims with their evidence, suggestions, limitations. A suggestion
 * gets a button only if there is a handler for it and its action is not `no_action`. That button
 * is off while the report is stale, so an overtaken report can be read but not acted on from here.
 */
function Report({ analysis, audit, isStale, disabled = false, onUseSuggestion }: ReportProps) {
  const { status, title, summary, modelLabel, completedAt, claims, suggestions, limitations } = audit;
  const units = useChosenUnits();
  // For the running prose only: summary, claims and rationales. Titles and evidence references are
  // shown as they came, and limitations merely pass through `spaced`.
  const told = (text: string) => withChosenUnits(text, units, ownWords(analysis.pointAnalyses));
  return (
    <>
      <LdSection eyebrow={`${status.toUpperCase()}${isStale ? ' · STALE' : ''}`} title={title}>
        {isStale && <LdNotice warning>{STALE}</LdNotice>}
        <Text style={common.text}>{told(summary)}</Text>
        <Text
          style={common.muted}
        >{`Model label: ${modelLabel} · completed ${completedAt ? localTimeText(completedAt) : '-'}`}</Text>
      </LdSection>
      <LdSection eyebrow="EVERY CLAIM REQUIRES IN-SCOPE EVIDENCE" title="Grounded observations">
        {claims.map(({ id, text, severity, evidenceRefs }) => (
          <LdCard key={id}>
            <Text style={severity === 'important' ? common.warning : common.text}>{told(text)}</Text>
            <QuietLine onStrong texts={[`Evidence: ${evidenceRefs.join(', ')}`]} />
          </LdCard>
        ))}
      </LdSection>
      <LdSection eyebrow="DRAFTS ONLY" title="Suggestions">
        {suggestions.map((suggestion) => (
          <LdCard key={suggestion.id}>
            <Text style={common.subheading}>{suggestion.title}</Text>
            <Text style={common.text}>{told(suggestion.rationale)}</Text>
            <Text style={common.muted}>{inWords(suggestion.action)}</Text>
            {onUseSuggestion && suggestion.action !== 'no_action' && (
              <LdButton
                disabled={disabled || isStale}
                label="USE AS A USER-REVIEWED DRAFT"
                onPress={() => onUseSuggestion(suggestion)}
              />
            )}
          </LdCard>
        ))}
        {suggestions.length === 0 && <LdEmpty>{NO_SUGGESTION}</LdEmpty>}
        <Text style={common.muted}>{ONLY_DRAFTS}</Text>
      </LdSection>
      <LdSection title="Limitations">
        <View style={{ gap: 4 }}>
          {limitations.map((limitation) => (
            <Text key={limitation} style={common.warning}>{`• ${spaced(limitation)}`}</Text>
          ))}
        </View>
      </LdSection>
    </>
  );
}
