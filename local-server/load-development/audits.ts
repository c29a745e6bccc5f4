import type { SyncCommand } from '../../src/load-development/commands/envelope';
import { developmentFingerprint } from '../../src/load-development/model/values/fingerprint';
import { stableDevelopmentUuid } from '../../src/load-development/model/values/ids';
import type { Store } from '../store';
import { type AuditManifest, manifestOf } from './audit-manifest';
import { reportOf } from './audit-report';
import { openCommandLogs } from './command-log';
import { given } from './given';

const TABLE = `CREATE TABLE IF NOT EXISTS development_audits (
  account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
  id TEXT NOT NULL,
  profile_id TEXT NOT NULL,
  reference TEXT NOT NULL,
  detail TEXT NOT NULL,
  PRIMARY KEY (account_id, id)
)`;

/** An audit with all that it rests on, and how the owner's workspace lists it. */
function auditOf(id: string, manifest: AuditManifest, time: string) {
  const output = reportOf(manifest);
  const outputHash = developmentFingerprint(output);
  const run = { id, manifestId: manifest.id, state: 'complete', freshness: 'current', completedAt: time };
  const auditRun = {
    ...run,
    requestedAt: time,
    provider: 'local server',
    model: 'no AI',
    outputFingerprint: outputHash,
  };
  const reference = {
    ...run,
    planId: manifest.planId,
    revisionId: manifest.revisionId,
    analysisRunId: manifest.analysis.id,
    inputHash: manifest.inputHash,
    outputHash,
    createdAt: time,
    updatedAt: time,
  };
  return {
    reference,
    detail: { auditRun, manifest, output, reviewHistory: [], freshnessEvents: [], artifacts: [] },
  };
}

export type AuditReference = ReturnType<typeof auditOf>['reference'];

/** The audits of an account's analyses. Each stays as it was made, whatever is measured later. */
export function openAudits(store: Store) {
  const { database, now } = store;
  database.exec(TABLE);
  const logOf = openCommandLogs(store);
  const OF_PROFILE = 'FROM development_audits WHERE account_id = ? AND profile_id = ?';

  return (accountId: string) => {
    const find = (profileId: string, id: string) =>
      database.first(`SELECT reference, detail ${OF_PROFILE} AND id = ?`, [accountId, profileId, id]);

    return {
      /**
       * Looks at an analysis as a phone sent it. Asked again under the same key, it is the same audit. `admit` refuses by
       * throwing: gathering what it rests on may take long.
       */
      async make(
        key: string,
        analysis: SyncCommand,
        admit: () => void,
      ): Promise<{ reference: AuditReference; isNew: boolean }> {
        const profileId = analysis.scope.rifleProjectileProfileId;
        const id = stableDevelopmentUuid(`audit|${accountId}|${profileId}|${key}`);
        const manifestId = stableDevelopmentUuid(`audit manifest|${id}`);
        const manifest = find(profileId, id)
          ? null
          : await manifestOf(manifestId, analysis, logOf(accountId));
        admit();
        const known = find(profileId, id);
        if (known || !manifest) return { reference: JSON.parse(String(known?.reference)), isNew: false };
        // Another app may have written the analysis in a way that no report can be made of.
        const { reference, detail } = given(() => auditOf(id, manifest, new Date(now()).toISOString()));
        database.run(
          `INSERT INTO development_audits (account_id, id, profile_id, reference, detail) VALUES (?, ?, ?, ?, ?)`,
          [accountId, id, profileId, JSON.stringify(reference), JSON.stringify(detail)],
        );
        return { reference, isNew: true };
      },

      /** The JSON of an audit. */
      detailOf(profileId: string, id: string): string | null {
        const row = find(profileId, id);
        return row && String(row.detail);
      },

      referencesIn: (profileId: string): AuditReference[] =>
        database
          .all(`SELECT reference ${OF_PROFILE} ORDER BY rowid`, [accountId, profileId])
          .map(({ reference }) => JSON.parse(String(reference))),
    };
  };
}
