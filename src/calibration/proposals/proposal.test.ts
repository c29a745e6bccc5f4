/*
 * Lets a simulated shooter fire at 300 and 400 m and takes the resulting proposal as a valid
 * input, which the cases then spoil one aspect at a time. The first half calls
 * createCalibrationProposal directly and covers what the input alone can show. The second half
 * goes through proposeCalibration, which also compares the input with the ledger. All cases share
 * the one shooter, so the steps that set it up have to run in this order.
 */
import { describe, expect, test } from 'vitest';
import { createShooter } from '../testing/outing';
import { createCalibrationProposal, type ProposalInput } from './proposal';
import { proposeCalibration } from './propose';
import { calibrationAuditHistory } from './workflow';

const shooter = createShooter({ trueBcG7: 0.26 });
shooter.startDay();
for (const distanceM of [300, 400]) shooter.enterResult(shooter.fire(distanceM));
/** As it stood when the fit was done. */
const beforeProposal = shooter.ledger;
// The ledger has to be kept before this step: afterwards it holds the proposal, so the same ID
// would be refused as a duplicate and a new ID because the day's candidate is frozen.
shooter.propose();
/**
 * Without the two fields that createCalibrationProposal adds itself, the stored proposal is an
 * input again. The fingerprint is kept aside to compare with.
 */
const { schemaVersion: _, reviewFingerprint, ...input } = shooter.card().proposal;

const [change] = input.changes;
const [link, otherLink] = input.evidence;
const [residual] = input.residuals;
/**
 * No drag value, so one distance is enough for it alone, but not together with the G7.
 */
const velocity = { key: 'muzzle_velocity_fps', before: 2700, after: 2710, unit: 'fps' };
/**
 * All three fields say blind: a link that is included as a hold-out passes only with both roles
 * intact.
 */
const blindLink = {
  ...link!,
  observationId: 'blind',
  originalRole: 'blind_holdout',
  effectiveRole: 'blind_holdout',
  inclusion: 'holdout',
} as const;
/**
 * Names exactly the observation of blindLink and has both errors, so it is accepted together with
 * that link and refused without it.
 */
const passed = {
  ...input.holdoutReport,
  status: 'passed',
  observationIds: ['blind'],
  errorBeforeMoa: 0.5,
  errorAfterMoa: 0.1,
} as const;

test('the same content gives the same proposal', () => {
  // Nothing but the content may enter the fingerprint, or a proposal that is built again would
  // differ from the stored one.
  expect(createCalibrationProposal(input).reviewFingerprint).toBe(reviewFingerprint);
});

test('diagnostics keep their own figures and the warnings that say something', () => {
  // The blank warning and the unknown figure "other" have to disappear, while "information", an
  // optional figure, stays.
  const { fitterDiagnostics } = createCalibrationProposal({
    ...input,
    fitterDiagnostics: {
      ...{ identifiable: true, jacobianRank: 1, parameterCount: 1, conditionNumber: 1 },
      ...{ warnings: [' weak ', '  '], information: 4, other: 1 },
    },
  });
  expect(fitterDiagnostics).toEqual({
    ...{ identifiable: true, jacobianRank: 1, parameterCount: 1, conditionNumber: 1 },
    ...{ warnings: ['weak'], information: 4 },
  });
});

describe('what may be proposed', () => {
  // A null sentence means that the input must be accepted. These cases mark the edges of the
  // rules: an interval from 0.3 to 0.3 is not reversed, and two residuals of the same distance
  // still count as one distance.
  test.each<[sentence: string | null, changed: Partial<ProposalInput>]>([
    ['A calibration proposal must change at least one eligible private parameter.', { changes: [] }],
    ['A calibration proposal cannot change the same parameter twice.', { changes: [change!, change!] }],
    ['bc_g7 has no before/after change.', { changes: [{ ...change!, after: change!.before }] }],
    [
      'bc_g7 confidence interval is reversed.',
      { changes: [{ ...change!, confidenceInterval: { low: 0.3, high: 0.2, level: 0.95 } }] },
    ],
    [null, { changes: [{ ...change!, confidenceInterval: { low: 0.3, high: 0.3, level: 0.95 } }] }],
    [
      'One distance cannot support a defensible G7/drag calibration proposal.',
      { residuals: [residual!, residual!] },
    ],
    [
      'One distance may never identify muzzle velocity and drag/BC together.',
      { residuals: [residual!], changes: [change!, velocity] },
    ],
    [null, { residuals: [residual!], changes: [velocity] }],
    ['A calibration proposal needs eligible fitting evidence.', { evidence: [] }],
    [
      `Blind hold-out ${link!.observationId} can never enter fitting.`,
      { evidence: [{ ...link!, originalRole: 'blind_holdout' }] },
    ],
    [
      'Blind results must not be embedded in a proposal before candidate freeze; store the later evaluation as an audit event.',
      { evidence: [link!, blindLink] },
    ],
    [
      'Fitting and hold-out observation sets must be disjoint.',
      { evidence: [link!, { ...blindLink, observationId: link!.observationId }] },
    ],
    [null, { evidence: [link!, blindLink], holdoutReport: passed }],
    ['Hold-out report IDs must exactly match the intact hold-out evidence links.', { holdoutReport: passed }],
    [
      'A completed hold-out report needs before/after errors.',
      { evidence: [link!, blindLink], holdoutReport: { ...passed, errorAfterMoa: null } },
    ],
    [
      'Underdetermined or ill-conditioned evidence cannot create a calibration proposal.',
      { fitterDiagnostics: { ...input.fitterDiagnostics, jacobianRank: 0 } },
    ],
    [
      'Review needs residue per distance and the new trajectory beside the old profile.',
      { trajectoryComparison: [] },
    ],
  ])('%s', (sentence, changed) => {
    // The changed fields replace those of the input whole, so a case that needs one different
    // detail spreads the old value itself.
    const create = () => createCalibrationProposal({ ...input, ...changed });
    if (sentence) expect(create).toThrow(new Error(sentence));
    else expect(create).not.toThrow();
  });
});

describe('what the ledger must hold for it', () => {
  const id = link!.observationId;

  test('a proposal joins with its first event', () => {
    // The ledger passed in isn't changed; the new one is returned, which is why beforeProposal can
    // serve every case below.
    const ledger = proposeCalibration(beforeProposal, input);
    expect(calibrationAuditHistory(ledger, input.id)).toMatchObject([
      { type: 'proposed', at: input.createdAt, proposalFingerprint: reviewFingerprint },
    ]);
    expect(() => proposeCalibration(ledger, input)).toThrow(
      `Calibration proposal ${input.id} already exists.`,
    );
    expect(() => calibrationAuditHistory(ledger, 'other')).toThrow(
      'Calibration proposal other was not found.',
    );
  });

  // Each of these inputs is refused for what the ledger holds: its observations, shots, locked
  // rows or profile versions. Only the last case brings its own ledger, the one in which the
  // candidate is already frozen.
  test.each<[sentence: string, changed: Partial<ProposalInput>, ledger?: typeof beforeProposal]>([
    [
      'Calibration evidence observation lost was not found.',
      { evidence: [{ ...link!, observationId: 'lost' }] },
    ],
    [
      `Calibration evidence ${id} is linked to the wrong historical shot.`,
      { evidence: [{ ...link!, shotEventId: otherLink!.shotEventId }] },
    ],
    [
      `Calibration evidence ${id} does not preserve its original locked role.`,
      { evidence: [{ ...link!, originalRole: 'record_only' }] },
    ],
    [
      `Calibration evidence ${id} does not match its locked Range Day row.`,
      { evidence: [{ ...link!, rangeDayRowId: otherLink!.rangeDayRowId }] },
    ],
    [`Residual ${otherLink!.observationId} is not linked to fitting evidence.`, { evidence: [link!] }],
    [
      "The proposal baseline is not the Range Day's immutable locked profile.",
      { baseProfile: { ...input.baseProfile, id: 'other' } },
    ],
    [
      'Base profile version ID has conflicting immutable content.',
      { baseProfile: { ...input.baseProfile, reason: 'Other', fingerprint: 'other' } },
    ],
    [
      'The proposal must be created before its Range Day candidate is frozen.',
      { id: 'second' },
      shooter.ledger,
    ],
  ])('%s', (sentence, changed, ledger = beforeProposal) => {
    expect(() => proposeCalibration(ledger, { ...input, ...changed })).toThrow(new Error(sentence));
  });
});
