import { packOfRun } from '../../documents/targets/pack-manifest';
import { applyReviewedDevelopmentIntake } from '../../intake/apply';
import { isAccepted } from '../../intake/review';
import { settledOfIntake } from '../../intake/rounds-in-runs';
import { createDevelopmentEvidenceEnvelope } from '../../model/evidence/envelope';
import { takenBackShots } from '../../model/evidence/taken-back';
import type { EvidenceEnvelope } from '../../model/records/evidence-types';
import type { ControlledIntake, IntakeRow } from '../../model/records/intake-types';
import { isOfRun } from '../../model/records/run-scope';
import { updateDevelopmentPointResult } from '../../model/runs/runs';
import { timeAfter } from '../../model/values/newest';
import { saidBefore, withAllCounted } from '../../run-editor/said-of-shots';
import { withNotes } from '../../run-editor/without-files';
import { askedOfNote } from '../../workflow/run-words';
import { at, kept } from '../operation';

const inRun = at('run');

export const EVIDENCE_OPERATIONS = {
  /** The run and what it was told by are saved together. Whatever the run holds already is left alone. */
  applyIntake: inRun('Save controlled intake', ({ run, snapshot }, intake: ControlledIntake) => {
    const targetPacks = snapshot.artifacts.flatMap((artifact) => packOfRun(artifact, run) ?? []);
    const applied = applyReviewedDevelopmentIntake(run, intake, {
      targetPacks,
      takenBack: takenBackShots(snapshot.dispositions),
      settled: settledOfIntake(intake, snapshot),
    });
    if (applied === run) return {};
    const evidence = createDevelopmentEvidenceEnvelope({
      run,
      kind: 'controlled_form',
      payload: { ...intake },
      sourceFingerprint: intake.sourceSha256,
      reviewStatus: intake.rows.every(isAccepted) ? 'confirmed' : 'partially_reviewed',
      // Whoever picks the file again finds its last review.
      createdAt: timeAfter(snapshot.evidence.filter(({ runId }) => runId === run.id)),
    });
    const said = saidBefore(snapshot.dispositions, run, applied);
    return {
      keep: [
        ...kept('runs', withAllCounted(applied, snapshot.dispositions, said)),
        ...kept('evidence', evidence),
        ...kept('dispositions', ...said),
      ],
    };
  }),
  /** Shots that don't count change nothing in their box: what the file says of its powder stays with the rounds, and is asked about. */
  keepPowderOfRow: inRun('Reject row', (place, { testPointId, proposed }: IntakeRow) => {
    const { run, step } = place;
    const point = run.results.find((result) => result.testPointId === testPointId);
    const isAsked = step && askedOfNote({ ...place, step }, proposed.notes, testPointId) !== undefined;
    if (!point || !isAsked) return {};
    const notes = withNotes(point.notes, proposed.notes);
    return { keep: kept('runs', updateDevelopmentPointResult(run, testPointId, { notes })) };
  }),
  /** For the record only: the run itself stays as it is. */
  recordEvidence: inRun('Save Results record or attachment', ({ run }, evidence: EvidenceEnvelope) => {
    if (!isOfRun(run, evidence)) throw new Error('These results belong to another run.');
    return { keep: kept('evidence', evidence) };
  }),
};
