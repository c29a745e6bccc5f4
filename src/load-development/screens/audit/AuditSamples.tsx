/*
 * Shows the audit view in a handful of named situations, with one chip for each to switch between
 * them. The analysis comes from the same fixtures that the tests use, and the report is written
 * out by hand to match it. The chosen name picks a set of props that is laid over the common ones.
 * The callbacks end in a toast, so a press on any button of the view changes nothing outside it.
 */
import { type ComponentProps, useState } from 'react';
import { View } from 'react-native';
import { toast } from '../../../platform/toast';
import { FormPage } from '../../../ui/form/FormPage';
import { LdChip } from '../../../ui/strong/LdChip';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentAiAudit } from '../../model/records/outcome-types';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { createReadyPlan } from '../../model/testing/plan-fixture';
import { LoadDevelopmentAiAuditView } from './LoadDevelopmentAiAuditView';

const { revision } = createReadyPlan();
/**
 * Built once for the module, because the report below copies its ids and fingerprints from it.
 */
const analysis = analysisWithCandidate(revision, 'point-2');

/**
 * `analysisRunId` must equal the id of the analysis, or the view leaves the report out and says
 * that none was retained. The equal `analysisFingerprint` keeps it from showing as stale:
 * "Evidence changed" alters that one member and nothing else.
 */
const report: DevelopmentAiAudit = {
  schemaVersion: 1,
  id: 'audit-1',
  accountId: analysis.accountId,
  rifleProjectileProfileId: analysis.rifleProjectileProfileId,
  planId: analysis.planId,
  revisionId: analysis.revisionId,
  analysisRunId: analysis.id,
  analysisFingerprint: analysis.analysisFingerprint,
  inputManifestFingerprint: analysis.inputFingerprint,
  status: 'complete',
  title: 'AI data audit · needs repeat',
  summary: 'The smallest group rests on two runs. The other points were shot once.',
  claims: [
    {
      id: 'claim-1',
      text: 'The smallest group rests on two runs.',
      evidenceRefs: ['candidate-1'],
      severity: 'information',
    },
    {
      id: 'claim-2',
      text: 'No pressure was measured at any point.',
      evidenceRefs: ['analysis-1'],
      severity: 'important',
    },
  ],
  suggestions: [
    {
      id: 'suggestion-1',
      title: 'repeat unchanged',
      rationale: 'The other points were shot once.',
      action: 'repeat_run',
      sourceTestPointIds: ['point-1'],
    },
  ],
  limitations: ['Outcome: needs_repeat.', 'Freshness: current.'],
  modelLabel: 'club / sample',
  createdAt: '2026-08-20T12:05:00.000Z',
  completedAt: '2026-08-20T12:05:20.000Z',
  error: null,
};

/**
 * These props are spread last, so `available: false` and `online: false` beat the defaults set in
 * the JSX. `audits` is required here since no default is given for it there.
 */
const SITUATIONS: Record<
  string,
  { audits: DevelopmentAiAudit[] } & Partial<ComponentProps<typeof LoadDevelopmentAiAuditView>>
> = {
  'Never asked': { audits: [] },
  'A report': { audits: [report] },
  'Evidence changed': { audits: [{ ...report, analysisFingerprint: 'older' }] },
  'Under way': { audits: [], doing: 'Waiting for the server’s report' },
  Failed: { audits: [], failure: 'No report was kept. The server is being repaired.' },
  'No reception': { audits: [report], online: false },
  'No service': { audits: [], available: false },
};

/** The audit view over a made-up report. Nothing is asked of any server. */
export function AuditSamples() {
  // Has to be a key of `SITUATIONS`, as the lookup below is asserted to succeed. It also serves as
  // the view's key, so a change of situation mounts the view anew and drops a consent given in the
  // one before.
  const [name, setName] = useState('A report');
  const elsewhere = () => toast.show('That is not part of this page.');
  return (
    <FormPage>
      <View style={common.row}>
        {Object.keys(SITUATIONS).map((each) => (
          <LdChip key={each} label={each} onPress={() => setName(each)} selected={each === name} />
        ))}
      </View>
      <LoadDevelopmentAiAuditView
        analysis={analysis}
        available
        key={name}
        onBack={elsewhere}
        onGenerate={elsewhere}
        onUseSuggestion={elsewhere}
        online
        {...SITUATIONS[name]!}
      />
    </FormPage>
  );
}
