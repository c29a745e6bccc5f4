import type { DocumentChange } from '../../../document/document-store';
import type { LocalData } from '../../../document/local-data';
import type { RifleProfile } from '../../../records/record-types';
import { lastChanges, type MountedChange, withMountedSince } from '../../../records/rifle/mounted-since';
import { isFiredSince } from '../../../records/rifle/mounted-then';
import { withSaidSince } from '../../../records/rifle/said-since';
import { isSameClick } from '../../../records/rifle/sight';
import type { ChronographSession } from '../../../records/velocity/chronograph-session';
import { rememberedBeside } from '../../../shared/remembered';
import { dayText, localDateOnly } from '../../../shared/times';
import { counted, listed } from '../../../shared/words';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { isMistake } from '../../ledger/standing-shots';
import { firedToHit, OF_SHOTS, type Shots } from '../flight-ledger';
import { roundsFired } from '../rounds-fired';
import { onSince, shotAround } from './first-shot';
import { shotsOfOpenScope } from './open-scope';
import { shotsByRifle, withShownScope } from './shown-scope';

/** What only the owner knows of a new scope or mount, whoever entered it, and wherever. */
export interface ScopeQuestion {
  /** With its former scope, which only its shots may know. */
  rifle: RifleProfile;
  change: MountedChange;
  /** How many shots of the former one may be its own. */
  count: number;
  /** They went where its clicks would have them, and so nothing is learned from them. */
  isLikely?: boolean;
  /** They were fired after the change, and recorded by a phone that hadn’t heard of it. */
  isUnheard?: boolean;
}

const shotsOf = ({ calibration }: Pick<Shots, 'calibration'>, { id }: RifleProfile) =>
  shotsByRifle(calibration.shotEvents).get(id) ?? [];

/** Null where nothing speaks for shots of the new one that count for the former one. */
export const scopeQuestion = rememberedBeside(
  OF_SHOTS,
  (document: Shots, kept: RifleProfile): ScopeQuestion | null => {
    const ofRifle = shotsOf(document, kept);
    const rifle = withShownScope(kept, ofRifle);
    const shots = ofRifle.filter(({ id }) => !isMistake(document.calibration, id));
    const changes = lastChanges(rifle);
    const unheard = changes.flatMap((change) => {
      const { since, next } = change;
      const later = shots.filter(
        (shot) => shot.usedAt >= since && (!next || shot.usedAt < next) && !isFiredSince(shot, change, rifle),
      );
      return later.length > 0
        ? { rifle, change, count: roundsFired(document.calibration, later), isUnheard: true }
        : [];
    });
    return unheard[0] ?? earlierQuestion(document, rifle, shots, changes);
  },
);

/** Whoever enters a new scope or mount late has shot with it before. */
function earlierQuestion(
  document: Shots,
  rifle: RifleProfile,
  shots: readonly UsedSolutionShotEvent[],
  changes: readonly MountedChange[],
): ScopeQuestion | null {
  const change = changes.find(({ parts }) => parts.some((part) => part !== 'barrel'));
  if (!change || change.isSaid) return null;
  const { before, since } = change;
  const open = shotsOfOpenScope(document.rifles)(firedToHit(document));
  const likely = shots.filter((shot) => shot.usedAt > before && open.has(shot));
  if (likely.length > 0)
    return { rifle, change, count: roundsFired(document.calibration, likely), isLikely: true };
  const day = localDateOnly(new Date(since));
  const ofThatDay = shots.filter(
    ({ usedAt, actualInitialDial }) =>
      usedAt > before &&
      usedAt < since &&
      // Other clicks would show.
      isSameClick(actualInitialDial, rifle) &&
      localDateOnly(new Date(usedAt)) === day,
  );
  return ofThatDay.length > 0 ? { rifle, change, count: roundsFired(document.calibration, ofThatDay) } : null;
}

export const scopeQuestionText = ({
  change: { parts, since },
  count,
  isLikely,
  isUnheard,
}: ScopeQuestion): string =>
  [
    whatFirst(parts),
    isUnheard
      ? `A phone that hadn’t heard of it has recorded ${counted(count, 'later shot')}. Until you say so, that counts for the former one.`
      : isLikely
        ? `${counted(count, 'earlier shot')} may be its own. Until you say so, no clicks are learned from them.`
        : `${counted(count, 'shot')} of ${dayText(since)} may be its own.`,
  ].join(' ');

export const whatFirst = (parts: readonly string[]): string =>
  `What did you shoot first with the new ${listed(parts)}?`;

/** With its owner's word on since when that is on. */
export const withFirstShot =
  (rifleId: string, change: MountedChange, since: string): DocumentChange =>
  (document) =>
    withSaidSince(rifleId, (rifle) =>
      withMountedSince(withShownScope(rifle, shotsOf(document, rifle)), change, since),
    )(document);

/** A session that was called the first with a barrel or scope still is, once its owner knows its day: that came on earlier then. */
export function withFirstSessionFollowed(document: LocalData, before: ChronographSession): LocalData {
  const { id, loadId } = before;
  const then = {
    ...document,
    chronographSessions: document.chronographSessions.map((each) => (each.id === id ? before : each)),
  };
  const load = document.loads.find((each) => each.id === loadId);
  const rifle = document.rifles.find((each) => each.id === load?.rifleId);
  const changes = rifle ? lastChanges(rifle).filter(({ isSaid }) => isSaid) : [];
  return changes.reduce((now, change) => {
    const first = shotAround(rifle!, change, then).find(({ isWithNew }) => isWithNew);
    const shot = shotAround(rifle!, change, document);
    const moved = shot.find(({ session }) => session?.id === id);
    // What was shot meanwhile had the former one, by its owner's word: a slip in one date mustn't change that.
    const isAlone = shot.findLast(({ isWithNew }) => !isWithNew) === moved;
    return first?.session?.id === id && moved && isAlone
      ? withFirstShot(rifle!.id, change, onSince(moved, shot, change))(now)
      : now;
  }, document);
}
