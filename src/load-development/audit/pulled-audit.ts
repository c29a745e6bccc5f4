/*
 * Checks an audit that came by sync against the records on this phone, and throws if it doesn't
 * fit them. An audit already held with its report returns early, before anything else is looked
 * up.
 */
import type { Stored } from '../../shared/stored-values';
import type { Find } from '../kinds/kind';
import { hasReport } from '../kinds/outcome-kinds';
import type { DevelopmentAiAudit } from '../model/records/outcome-types';
import { validateCanonicalDevelopmentAiAuditProjection } from './evidence-check';

/** Fails unless an audit that another phone had made speaks only of what this phone holds, too. */
export function assertPulledAudit(pulled: Stored, accountId: string, find: Find): void {
  const audit = pulled as unknown as DevelopmentAiAudit;
  const held = find('audits', audit.id);
  if (held && hasReport(held)) return;
  const profile = find('profiles', audit.rifleProjectileProfileId);
  const revision = find('revisions', audit.revisionId);
  const analysis = find('analyses', audit.analysisRunId);
  if (
    !profile ||
    !revision ||
    !analysis ||
    !Array.isArray(audit.claims) ||
    !Array.isArray(audit.suggestions)
  ) {
    throw new Error('An AI audit of the server speaks of an analysis that isn’t on this phone.');
  }
  // Selected runs that aren't found are left out. Their shots and results are then unknown to the
  // evidence check, so a claim that cites them fails there.
  const runs = analysis.selectedRunIds.flatMap((id) => find('runs', id) ?? []);
  validateCanonicalDevelopmentAiAuditProjection(audit, { accountId, profile, revision, analysis, runs });
}
