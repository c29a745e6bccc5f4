/*
 * Turns a finished analysis into the command that sends it, and on replay adds the payload to the
 * cabinet's analyses. The analysis brings the findings, the basis the records they rest on. Point
 * ids are resolved against the analysed revision before metrics and candidates are built from
 * them.
 */
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import type { ServerCommand } from '../server-command';
import { firstTime } from '../times';
import type { AnalysisBasis } from './analysis-basis';
import { candidateOf, metricsOf } from './analysis-metrics';

export interface GroundedAnalysis {
  analysis: DevelopmentAnalysis;
  basis: AnalysisBasis;
}

/**
 * A sensitive candidate outweighs the rest. With none, a single disposition is enough for
 * 'unchanged', and 'not_applicable' means that nothing was left out.
 */
function exclusionSensitivityOf({ candidates, dispositionIds }: DevelopmentAnalysis): string {
  if (candidates.some(({ exclusionSensitive }) => exclusionSensitive)) return 'candidate_shifted';
  return dispositionIds.length > 0 ? 'unchanged' : 'not_applicable';
}

export const createAnalysisRun: ServerCommand<GroundedAnalysis> = {
  type: 'create_analysis_run',
  key: ({ analysis }) => analysis.id,
  occurredAt: ({ analysis }) => analysis.createdAt,
  payload({ analysis, basis }, { receipt, identities }) {
    // These two are taken out so that the spread below doesn't send them whole: runs go as ids,
    // provenance inside the metrics.
    const { runs, provenance, ...references } = basis;
    const pointId = (id: string) => identities.resolve('point', analysis.revisionId, id);
    const context = {
      pointId,
      runCount: runs.length,
      provenanceOf: (id: string) => (provenance.get(id) ?? []).map(({ interpretation }) => interpretation),
    };
    const candidates = analysis.candidates.map((candidate) => candidateOf(candidate, pointId));
    // Sent twice, in the curated view and at the top level.
    const metrics = metricsOf('curated', analysis.pointAnalyses, context);
    return {
      ...receipt.scope,
      id: analysis.id,
      planId: analysis.planId,
      revisionId: analysis.revisionId,
      runIds: runs.map(({ id }) => id),
      ...references,
      rawView: { metrics: metricsOf('raw', analysis.pointAnalyses, context), candidates },
      curatedView: { metrics, candidates },
      exclusionSensitivity: exclusionSensitivityOf(analysis),
      metrics,
      candidates,
      algorithmVersions: { android: 'deterministic-v1' },
      inputHash: analysis.inputFingerprint,
      createdAt: firstTime(analysis.createdAt),
    };
  },
  // What was measured or left out since then changes what the analysis would say of it now.
  mayDiffer: 'all',
  replay(payload, { server }) {
    server.analyses.push(payload);
  },
};
