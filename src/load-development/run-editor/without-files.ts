import { orderedDevelopmentCaptures } from '../model/analysis/captures';
import { NONE_TAKEN_BACK, resultWithout, sourceOf, type TakenBack } from '../model/evidence/taken-back';
import type { DevelopmentPointResult, DevelopmentShot, SummaryCapture } from '../model/records/run-types';
import { NOTHING_MEASURED } from '../model/runs/runs';
import { countedAnew, type ShotCount, shotsAmong } from '../model/runs/shots-among';

// What a file tells of a test point stands there only as long as its shots do: whoever takes them back finds what was there before.

export const isOfFile = ({ velocitySourceReference }: DevelopmentShot): boolean =>
  Boolean(velocitySourceReference);

/** The result with shots that nobody typed there. What was counted before the first of them stays known. */
export function withRounds(
  result: DevelopmentPointResult,
  shots: readonly DevelopmentShot[],
  takenBack: TakenBack = NONE_TAKEN_BACK,
  /** Fired as well, and not measured. */
  missed = 0,
): Pick<DevelopmentPointResult, 'shots'> & ShotCount {
  const { shots: fired } = resultWithout({ ...result, shots }, takenBack);
  const measured = fired.filter(({ velocityFps }) => velocityFps !== null).length;
  return { shots, ...countedAnew(result, Math.max(shotsAmong(fired), measured + missed)) };
}

/** How many shots there were without these. A count goes along with shots that were typed, and with no file. */
export function countWithout(
  { actualShotsFired, countedShots }: DevelopmentPointResult,
  leaving: readonly DevelopmentShot[],
  staying: readonly DevelopmentShot[],
): ShotCount {
  const typed = leaving.filter((shot) => !isOfFile(shot)).length;
  const counted = Math.max(0, Math.min(countedShots ?? 0, actualShotsFired) - typed);
  // With its last round, a file takes along those that it has missed.
  const isCounted = countedShots !== undefined && staying.length === 0;
  const others = isCounted ? 0 : actualShotsFired - leaving.length;
  return { actualShotsFired: Math.max(counted, others), countedShots: counted };
}

/** Notes of a file stand beneath those that the shooter wrote. */
export const withNotes = (notes: string, more: string): string =>
  notes.includes(more) ? notes : [notes, more].filter(Boolean).join('\n');

const NOTHING = { ...NOTHING_MEASURED, notes: '' };

type Measured = typeof NOTHING;

const MEMBERS = Object.keys(NOTHING) as (keyof Measured)[];

const isTyped = ({ source }: SummaryCapture): boolean => source === 'manual';

/** What the capture says over what was shown before. Whoever types sees all values, and keeps those that stay as they are. */
function saidBy(capture: SummaryCapture, shown: Measured): Partial<Measured> {
  const said = MEMBERS.filter((member) =>
    isTyped(capture) ? capture[member] !== shown[member] : capture[member] !== null,
  );
  const values = Object.fromEntries(said.map((member) => [member, capture[member]]));
  return isTyped(capture) ? values : { ...values, notes: withNotes(shown.notes, capture.notes) };
}

export const fileOf = ({ sourceReference }: SummaryCapture): string => sourceReference?.split(':')[0] ?? '';

/** Whether what a row of a file said counts: whoever takes it back leaves a later capture of it that restores what stood there before. */
export function isRowStanding(captures: readonly SummaryCapture[], reference: string): boolean {
  const last = orderedDevelopmentCaptures(captures).findLast((each) => each.sourceReference === reference);
  return last !== undefined && !last.isRestored;
}

/**
 * What stands at the point instead once files whose last shot has left it say nothing there any more, nor the one that is named. Every
 * change is kept as a capture, so these tell who said what, in whichever order files come and go.
 */
export function measuredWithoutFiles(
  result: DevelopmentPointResult,
  staying: readonly DevelopmentShot[],
  leavingFile?: string,
): Partial<Measured> {
  const filesOf = (shots: readonly DevelopmentShot[]) =>
    new Set(shots.filter(isOfFile).map((shot) => sourceOf(shot.velocitySourceReference)));
  const [all, kept] = [filesOf(result.shots), filesOf(staying)];
  const isGone = (capture: SummaryCapture) => {
    const { sourceReference } = capture;
    if (!sourceReference) return false;
    const file = fileOf(capture);
    return (
      file === leavingFile ||
      (all.has(file) && !kept.has(file)) ||
      !isRowStanding(result.captures, sourceReference)
    );
  };
  let shown = NOTHING;
  let left = NOTHING;
  for (const capture of orderedDevelopmentCaptures(result.captures)) {
    const said = saidBy(capture, shown);
    if (!capture.isRestored && !isGone(capture)) {
      left = { ...left, ...said, ...(isTyped(capture) ? {} : saidBy(capture, left)) };
    }
    shown = { ...shown, ...said };
  }
  // Earlier releases have changed values without a capture: nobody knows what stood before those.
  const changed = MEMBERS.filter(
    (member) => result[member] === shown[member] && shown[member] !== left[member],
  );
  return Object.fromEntries(changed.map((member) => [member, left[member]]));
}
