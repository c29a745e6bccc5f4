/*
 * Finds the chronograph sessions whose shots still count in a run although no active record holds
 * their rounds. The shots left after taken-back ones are removed name their sources, and these are
 * counted for each session in the run's evidence. The records are then searched for the same
 * rounds, and the outcome becomes one sentence for each session.
 */
import { placesAmong } from '../../chronograph/same-rounds';
import { lifecycleOf } from '../../document/items/lifecycle';
import { sessionTime } from '../../records/names/session-words';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { counted } from '../../shared/words';
import { runWithout, sourceOf, takenBackShots } from '../model/evidence/taken-back';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { type DevelopmentChronographImport, sessionIn } from './chronograph-import';
import { measuredSession } from './measured-sessions';

/** Velocities that count in a run, though their session was put away. */
export interface OutlivedSession {
  importId: string;
  rounds: number;
  told: string;
}

/**
 * The empty text for `active` only completes the lookup: a session with an active record is
 * dropped before its state is read here.
 */
const NOW = { active: '', archived: 'is archived', trashed: 'is in Trash' } as const;
const GONE = 'isn’t among your chronograph sessions';

const nameOf = ({ completeImport: { fileName }, source }: DevelopmentChronographImport): string =>
  fileName ? `“${fileName}”` : `A ${source === 'garmin' ? 'Garmin' : 'LabRadar'} session`;

/** The sessions that have shots in the run and are in no list of sessions any more: nobody would find where these come from. */
export function outlivedSessions(
  run: DevelopmentRun,
  { evidence, dispositions }: Pick<LoadDevelopmentSnapshot, 'evidence' | 'dispositions'>,
  records: readonly ChronographSession[],
): OutlivedSession[] {
  const sources = runWithout(run, takenBackShots(dispositions)).results.flatMap(({ shots }) =>
    shots.map(({ velocitySourceReference }) => sourceOf(velocitySourceReference)),
  );
  const added = evidence.flatMap((each) => (each.runId === run.id && sessionIn(each)) || []);
  // Evidence may hold one session several times under the same id. The map keeps the last of them,
  // so its shots are told once.
  return [...new Map(added.map((session) => [session.id, session])).values()].flatMap((session) => {
    const { id: importId, completeImport, importedAt } = session;
    const rounds = sources.filter((source) => source === importId).length;
    if (rounds === 0) return [];
    // A record is recognised by its rounds, not by an id, and a single shared round is enough. A
    // record without a measured session matches nothing.
    const isOfRounds = (record: ChronographSession) =>
      placesAmong(completeImport.shots, measuredSession(record)?.shots ?? []).some((at) => at !== null);
    const found = records.filter(isOfRounds);
    const states = found.map((record) => lifecycleOf(record).state);
    // One active record is enough to find the velocities again, even if another with the same
    // rounds is archived or in Trash.
    if (states.includes('active')) return [];
    const [record] = found;
    const day = completeImport.firedOn || completeImport.shots[0]?.date;
    // Without any record, the time comes from the import itself: its day, or that of its first
    // shot.
    const time = sessionTime(record ?? { facts: { firedOn: day }, createdAt: importedAt });
    const state = record ? NOW[lifecycleOf(record).state] : GONE;
    const told = `${nameOf(session)} (${time}) ${state}, and this run still counts ${counted(rounds, 'shot')} of it.`;
    return { importId, rounds, told };
  });
}
