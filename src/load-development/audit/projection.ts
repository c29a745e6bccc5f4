/*
 * Turns the audit service's reply into the immutable record that the phone keeps. Control runs one
 * way: the shape of the reply is checked, then the scope rules compare it with what was asked, and
 * only then is text written. Claims are built before suggestions, because a suggestion takes its
 * rationale from the finished claims. A failure at any step throws, so there is no partly accepted
 * audit.
 */
import { isoTimeOrNull } from '../../shared/record-integrity';
import { type Rules, requireRules } from '../../shared/rules';
import { type Stored, textOf } from '../../shared/stored-values';
import { isServerUuid } from '../../shared/uuid';
import { spaced } from '../../shared/words';
import type {
  DevelopmentAiAudit,
  DevelopmentAiAuditClaim,
  DevelopmentAiAuditSuggestion,
  DevelopmentAnalysis,
} from '../model/records/outcome-types';
import type { DevelopmentRevision, RifleProjectileProfile } from '../model/records/plan-types';
import { immutableDevelopmentSnapshot } from '../model/values/fingerprint';
import { createClaimWriter } from './claims';
import { auditDetail, bareHash, exactly, listOrFail, objectOf } from './reply';

/** The audit that was asked for, and of what. */
export interface AuditExpected {
  accountId: string;
  profile: RifleProjectileProfile;
  revision: DevelopmentRevision;
  analysis: DevelopmentAnalysis;
  /** The workspace as the server names it. */
  canonicalProfileId: string;
  /**
   * The run that the request was answered with. The reply must carry this same id, so another
   * run's audit of the same analysis is refused too.
   */
  expectedAuditId: string;
  /** By default the analysis's own. */
  expectedInputHash?: string;
}

/**
 * Only 'current' becomes the status 'complete' in the kept record; the other three become 'stale'.
 * A value outside this list refuses the audit, so a freshness that the server adds must be added
 * here first.
 */
const FRESHNESS: readonly unknown[] = ['current', 'evidence_stale', 'workflow_outdated', 'policy_outdated'];

/**
 * The parts of one reply beside the expectation, so that a single rule can compare across them,
 * such as the manifest's id with the one that the run and the output name.
 */
interface Answer {
  run: Stored;
  manifest: Stored;
  manifestAnalysis: Stored;
  output: Stored;
  expected: AuditExpected;
}

/**
 * Shared by the scope rules below, so the message alone doesn't tell which comparison failed.
 */
const OUTSIDE = 'Canonical AI audit changed or crossed its pinned manifest scope.';

/** The answer belongs to the question: to this account, workspace, revision and analysis, and to no older state of it. */
const SCOPE: Rules<Answer> = [
  [
    'Canonical AI audit request time is not a valid ISO 8601 date/time.',
    ({ run }) => isoTimeOrNull(run.requestedAt) !== null,
  ],
  [
    'Canonical AI audit completion time is not a valid ISO 8601 date/time.',
    ({ run }) => isoTimeOrNull(run.completedAt) !== null,
  ],
  [OUTSIDE, ({ run, expected }) => isServerUuid(run.id) && run.id === expected.expectedAuditId],
  [OUTSIDE, ({ run }) => run.state === 'complete' && FRESHNESS.includes(run.freshness)],
  [OUTSIDE, ({ manifest, expected }) => manifest.ownerUserId === expected.accountId],
  [OUTSIDE, ({ manifest, expected }) => manifest.rifleProjectileProfileId === expected.canonicalProfileId],
  [
    OUTSIDE,
    ({ manifest, expected: { revision } }) =>
      manifest.planId === revision.planId && manifest.revisionId === revision.id,
  ],
  [
    OUTSIDE,
    ({ manifestAnalysis, expected: { analysis } }) =>
      manifestAnalysis.id === analysis.id &&
      bareHash(manifestAnalysis.inputHash) === bareHash(analysis.inputFingerprint),
  ],
  [
    OUTSIDE,
    ({ run, manifest, output }) =>
      isServerUuid(manifest.id) && output.manifestId === manifest.id && run.manifestId === manifest.id,
  ],
  [
    OUTSIDE,
    ({ manifest, output, expected: { analysis, expectedInputHash = analysis.inputFingerprint } }) =>
      [output.inputHash, expectedInputHash].every((hash) => bareHash(hash) === bareHash(manifest.inputHash)),
  ],
];

/**
 * Claim types without an entry here fall back to 'information' in claimOf, so an unfamiliar type
 * is shown with the mildest severity and not refused.
 */
const SEVERITY: Readonly<Record<string, DevelopmentAiAuditClaim['severity']>> = {
  safety_reminder: 'important',
  integrity_issue: 'important',
  data_limitation: 'caution',
  exclusion_sensitive_finding: 'caution',
};

/**
 * Checks the claim's shape, has its text written by the shared writer, and collects the ids of the
 * evidence that it links to. Throws when any of these fails, which ends the whole projection.
 */
function claimOf(given: unknown, write: (claim: Stored) => string): DevelopmentAiAuditClaim {
  const claim = objectOf(given, 'AI audit claim');
  const { id, type, evidenceLinks } = claim;
  // The segments are only checked to be a list here; the writer gets the whole claim and deals
  // with what is in them.
  if (!isServerUuid(id) || !Array.isArray(claim.segments) || !Array.isArray(evidenceLinks)) {
    throw new Error('Canonical AI audit claim is malformed.');
  }
  const text = write(claim);
  // A link wraps its evidence, and only the id inside is kept. A link or evidence that isn't an
  // object throws at once.
  const evidenceRefs = evidenceLinks.map((link) => {
    const { evidence } = objectOf(link, 'AI claim evidence link');
    return textOf(objectOf(evidence, 'AI claim evidence reference').id);
  });
  // The length is tested separately because every() is true for an empty list, which would let a
  // claim without evidence through.
  if (!text || evidenceRefs.length === 0 || !evidenceRefs.every(isServerUuid)) {
    throw new Error('Canonical AI audit claim lacks grounded evidence.');
  }
  return { id, text, evidenceRefs, severity: SEVERITY[textOf(type)] ?? 'information' };
}

/**
 * Several intents share one action: both add_observation_run and confirm_existing_tested_point
 * become 'add_confirmation'. An intent without an entry becomes 'no_action', so its suggestion is
 * still kept.
 */
const ACTIONS: Readonly<Record<string, DevelopmentAiAuditSuggestion['action']>> = {
  repeat_unchanged: 'repeat_run',
  add_observation_run: 'add_confirmation',
  confirm_existing_tested_point: 'add_confirmation',
  create_structural_confirmation_draft: 'add_confirmation',
  refine_user_selected_region: 'refine_points',
  create_structural_branch_draft: 'refine_points',
  review_exclusion_sensitivity: 'review_exclusions',
};

/**
 * Needs the claims already projected, since the rationale is put together from their written text
 * and not from anything that the suggestion says itself.
 */
function suggestionOf(
  given: unknown,
  claims: readonly DevelopmentAiAuditClaim[],
  testPointIds: ReadonlySet<string>,
): DevelopmentAiAuditSuggestion {
  const { id, intent, references, rationaleClaimIds } = objectOf(given, 'AI audit suggestion');
  if (!isServerUuid(id) || !Array.isArray(references) || !Array.isArray(rationaleClaimIds)) {
    throw new Error('Canonical AI audit suggestion is malformed.');
  }
  // Ids that name no claim of this audit drop out, because flatMap flattens the empty list away.
  // With claims a and b, the ids [b, x, a] give the texts of b and a, in that order.
  const rationale = rationaleClaimIds.flatMap(
    (claimId) => claims.find((claim) => claim.id === claimId) ?? [],
  );
  // Each reference has to be an object, even one that is no test point and is filtered out of
  // sourceTestPointIds below.
  const referenced = references.map((reference) => textOf(objectOf(reference, 'AI suggestion reference').id));
  // Unknown claim ids are tolerated only as long as at least one known claim is left to carry the
  // suggestion.
  if (rationale.length === 0) {
    throw new Error('Canonical AI audit suggestion has no grounded rationale claim.');
  }
  return {
    id,
    title: spaced(textOf(intent)) || 'Suggested next action',
    rationale: rationale.map(({ text }) => text).join(' '),
    action: ACTIONS[textOf(intent)] ?? 'no_action',
    sourceTestPointIds: referenced.filter((pointId) => testPointIds.has(pointId)),
  };
}

/**
 * The server's audit as the phone keeps it. Every claim is written here, from values that are proven to be those that
 * the model was shown; one that can't be refuses the whole audit.
 */
export function projectCanonicalDevelopmentAiAuditResponse({
  response,
  ...expected
}: AuditExpected & { response: unknown }): DevelopmentAiAudit {
  const detail = auditDetail(response);
  const run = objectOf(detail.auditRun, 'AI audit run');
  const manifest = objectOf(detail.manifest, 'AI audit manifest');
  // Neither a missing nor an additional member is accepted, so a field that the server adds to its
  // output has to be listed here before any audit gets through again.
  const output = exactly(
    ['manifestId', 'inputHash', 'outcome', 'sections', 'claims', 'valueReferences', 'suggestions'],
    objectOf(detail.output, 'AI audit output'),
    'AI audit structured output',
  );
  const manifestAnalysis = objectOf(manifest.analysis, 'AI audit manifest analysis');
  // Has to come before the claims are written, so that no text is made from a manifest of another
  // account, workspace, revision or analysis.
  requireRules(SCOPE, { run, manifest, manifestAnalysis, output, expected });

  // The names in the list set the order of the three results, so the destructuring on the left
  // must be kept in step with it. The non-null assertions below rest on there being three names.
  const [givenClaims, givenSuggestions, references] = ['claims', 'suggestions', 'valueReferences'].map(
    (member) => listOrFail(output[member], 'Canonical AI audit output omitted structured arrays.'),
  );
  const referenceIds = references!.map((reference) =>
    textOf(objectOf(reference, 'AI audit value reference').id),
  );
  // A repeated id makes the set smaller than the list: [a, b, a] gives 2 against 3. Ids must be
  // unique for a reference to mean one value.
  if (new Set(referenceIds).size < referenceIds.length) {
    throw new Error('Canonical AI audit contains duplicate value-reference IDs.');
  }
  const write = createClaimWriter(manifest, references);
  const claims = givenClaims!.map((claim) => claimOf(claim, write));
  const { accountId, profile, revision, analysis } = expected;
  // Taken from the phone's own analysis and not from the reply, so a suggestion can't bring in a
  // test point that wasn't analysed.
  const testPointIds = new Set(analysis.pointAnalyses.map(({ testPointId }) => testPointId));
  const suggestions = givenSuggestions!.map((each) => suggestionOf(each, claims, testPointIds));
  // An empty part is left out along with its separator: without a provider the label is just the
  // model's name.
  const model = [run.provider, run.model].map(textOf).filter(Boolean).join(' / ');
  const outcome = textOf(output.outcome);
  // The ids of account, profile, plan, revision and analysis come from what the phone asked for.
  // The profile's is the phone's own id, while the scope rules compared the manifest with
  // canonicalProfileId.
  return immutableDevelopmentSnapshot({
    schemaVersion: 1,
    id: textOf(run.id),
    accountId,
    rifleProjectileProfileId: profile.id,
    planId: revision.planId,
    revisionId: revision.id,
    analysisRunId: analysis.id,
    analysisFingerprint: analysis.analysisFingerprint,
    inputManifestFingerprint: textOf(manifest.inputHash),
    status: run.freshness === 'current' ? 'complete' : 'stale',
    title: `AI data audit · ${spaced(outcome) || 'findings'}`,
    summary:
      claims
        .slice(0, 3)
        .map(({ text }) => text)
        .join(' ') || 'The canonical audit returned no grounded narrative claims.',
    claims,
    suggestions,
    limitations: [
      `Outcome: ${outcome || 'unknown'}.`,
      `Freshness: ${textOf(run.freshness)}.`,
      'Suggestions are navigation-only drafts and never change load-development records.',
    ],
    modelLabel: model || 'canonical server audit',
    createdAt: textOf(run.requestedAt),
    completedAt: textOf(run.completedAt),
    error: null,
  });
}
