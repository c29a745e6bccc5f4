import { robustVelocityFilter } from '../../chronograph/velocity-filter';
import { toldVelocity } from '../../records/velocity/session-figures';
import type { ControlledIntake, IntakeRow } from '../model/records/intake-types';

/** What lies so far from the other rounds of a file that its owner has to look into it. Of a Garmin’s, the run tells. */
export function misreadIn(
  { source, parser }: Pick<ControlledIntake, 'source' | 'parser'>,
  { raw, proposed }: Pick<IntakeRow, 'raw' | 'proposed'>,
): number[] {
  const isJudged = source === 'chronograph_file' && parser.id !== 'garmin_csv' && raw.velocitiesFps !== null;
  return isJudged ? robustVelocityFilter(proposed.velocitiesFps).rejected : [];
}

export const misreadText = (misreadFps: readonly number[]): string =>
  `Misread? ${toldVelocity(misreadFps)} is far from the other rounds, and counts until you leave it out with SHOT DISPOSITIONS in the run. If nothing was misread, find out what that round held.`;
