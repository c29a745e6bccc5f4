import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

/** Nobody here calls these, but others may. */
const KEPT = [
  'DEVELOPMENT_RESULTS_XLSX_MIME',
  'appendChronographEvidenceProjection',
  'appendTargetPhotoEvidenceProjection',
  'applyDevelopmentTargetPhotoEvidence',
  'archivePersonalItem',
  'assertShotMatchesRangeDay',
  'clearLoadDevelopmentRouteState',
  'contrastRatio',
  'createDevelopmentPortableArchive',
  'createJsonArchiveFiles',
  'createLabradarReportXlsxBase64',
  'createReloadBatchXlsxBase64',
  'createReloadPhotoXlsxBase64',
  'effectiveRangeRowRole',
  'escapePrintableTargetText',
  'fetchCanonicalAndroidSnapshot',
  'legacyEvidenceFitEligible',
  'linkDevelopmentBatchToFinalLoad',
  'openLoadDevelopmentRepository',
  'outdoorTypography',
  'printableTargetQrPayload',
  'printableTargetQrPayloadForVersion',
  'printableTargetTemplateChecksum',
  'projectDevelopmentEvidenceShots',
  'rangeDayRequiresNewHoldoutSet',
  'reloadRecordBatchToLegacy',
  'removeBlindStatusForFit',
  'renderCanonicalAiAuditClaim',
  'restoreCanonicalAndroidSnapshot',
  'restoreCanonicalOwnerWorkspace',
  'restorePersonalItem',
  'sameHash',
  'synchronizeCanonicalNormalizedDevelopmentSnapshot',
  'synchronizeLoadDevelopmentWorkspace',
  'trashPersonalItem',
  'validateDevelopmentResultsXlsx',
];

const codeOf = (folder: string): string =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$|\btesting\b/.test(file))
    .map((file) => readFileSync(join(folder, file), 'utf8'))
    .join('\n');

test('what nobody calls any more is gone, and what others call is kept', () => {
  const app = codeOf(__dirname);
  const mentions = new Map<string, number>();
  const callers = [app, ...['local-server', 'bench'].map((folder) => codeOf(join(__dirname, '..', folder)))];
  for (const [word] of callers.join('\n').matchAll(/\w+/g)) mentions.set(word, (mentions.get(word) ?? 0) + 1);
  const exported = [...app.matchAll(/^export (?:async )?(?:const|function\*?|class) (\w+)/gm)];
  const uncalled = exported.map(([, name = '']) => name).filter((name) => mentions.get(name) === 1);
  expect(uncalled.sort()).toEqual(KEPT);
});
