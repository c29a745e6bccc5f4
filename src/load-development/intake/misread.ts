import { robustVelocityFilter } from '../../chronograph/velocity-filter';
import { toldVelocity } from '../../records/velocity/session-figures';
import { createDevelopmentDisposition } from '../model/evidence/dispositions';
import type { DevelopmentDisposition } from '../model/records/evidence-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { addedShots } from '../run-editor/said-of-shots';
import type { ControlledIntake, IntakeRow } from './controlled-intake';
import { isAccepted } from './review';

/** What the IMPORT page would leave out of the same file: two means of one series would make both doubtful. It takes a Garmin’s whole. */
export function misreadIn(
  { source, parser }: Pick<ControlledIntake, 'source' | 'parser'>,
  { raw, proposed }: Pick<IntakeRow, 'raw' | 'proposed'>,
): number[] {
  const isJudged = source === 'chronograph_file' && parser.id !== 'garmin_csv' && raw.velocitiesFps !== null;
  return isJudged ? robustVelocityFilter(proposed.velocitiesFps).rejected : [];
}

export const misreadText = (misreadFps: readonly number[]): string =>
  `Left out as probably misread: ${toldVelocity(misreadFps)}, far from the other rounds. The run keeps it, and SHOT DISPOSITIONS there bring it back.`;

/** What says so once they are shots of the run, unless the owner has said something of them before. */
export function misreadShots(
  run: DevelopmentRun,
  applied: DevelopmentRun,
  intake: ControlledIntake,
  { said, now }: { said: readonly DevelopmentDisposition[]; now: string },
): DevelopmentDisposition[] {
  const judged = new Set(said.map(({ targetId }) => targetId));
  const misread = intake.rows
    .filter(isAccepted)
    .flatMap((row) => misreadIn(intake, row).map((fps) => `${row.id} ${fps}`));
  return addedShots(run, applied)
    .filter(({ id, velocityFps, velocitySourceObservationId }) => {
      const rowId = velocitySourceObservationId?.replace(/:\d+$/, '');
      return !judged.has(id) && misread.includes(`${rowId} ${velocityFps}`);
    })
    .map(({ id: targetId }) =>
      createDevelopmentDisposition({
        run,
        targetType: 'shot_velocity',
        targetId,
        decision: 'exclude',
        reason: 'chronograph_error',
        timing: 'after_review',
        now,
      }),
    );
}
