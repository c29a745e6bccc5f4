import type { LocalData } from '../../document/local-data';
import { isRecord, listOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';

export interface Notes {
  read(key: string): string | null;
  /** Never fails: what can't be kept is known until the app ends. */
  write(key: string, text: string): void;
}

/** The rifle and load that were in use. */
export type PairInUse = Pick<LocalData, 'activeRifleId' | 'activeLoadId'>;

const KEY = 'quenlark.range-captures.jobs';
/** More than the phone fails to delete before its next start, which tries again. */
const MOST_FINISHED = 100;

interface Entry {
  jobId: string;
  /** When the app first learned of the recording, which tells no time itself. */
  seenAt: string;
  /** Its place among all recordings: several may be seen at the same time. */
  order: number;
  /** Its values are in use: the module only has to be told. */
  isDone: boolean;
  /** What was shot when it was spoken: it may be sent much later. Older releases didn't keep it. */
  pair?: PairInUse;
}

interface Journal {
  /** Those that wait, and before them those that the app has finished. */
  waiting: Entry[];
  /** The recording that the latest solution answered, and that solution's time. */
  answered?: { order: number; calculatedAt: string };
}

/** What the app knows of the recordings that wait, also after a restart: none is carried out twice, or too late. */
export function createCaptureJournal(notes: Notes) {
  let held: Journal | undefined;

  /** Read at its first use: the storage opens later than the app makes its subjects. */
  function journal(): Journal {
    held ??= readJournal(notes);
    return held;
  }

  function keep(change: Partial<Journal>): void {
    held = { ...journal(), ...change };
    notes.write(KEY, JSON.stringify(held));
  }

  const entryOf = (jobId: string) => journal().waiting.find((entry) => entry.jobId === jobId);

  return {
    /** Takes up new recordings. A finished one may come back: the phone ended the app, or couldn't delete its file. */
    follow(jobIds: string[], { activeRifleId, activeLoadId }: PairInUse): void {
      // None at all may also mean that the module didn't answer.
      if (jobIds.length === 0) return;
      const { waiting, answered } = journal();
      const newest = Math.max(answered?.order ?? 0, ...waiting.map(({ order }) => order));
      const seenAt = nowIso();
      const pair = { activeRifleId, activeLoadId };
      const finished = waiting.filter(({ jobId, isDone }) => isDone && !jobIds.includes(jobId));
      const listed = jobIds.map(
        (jobId, index) => entryOf(jobId) ?? { jobId, seenAt, order: newest + 1 + index, isDone: false, pair },
      );
      const next = [...finished.slice(-MOST_FINISHED), ...listed];
      const isKnown = next.length === waiting.length && next.every((entry) => waiting.includes(entry));
      if (!isKnown) keep({ waiting: next });
    },

    pairOf: (jobId: string): PairInUse | undefined => entryOf(jobId)?.pair,

    isDone: (jobId: string) => entryOf(jobId)?.isDone ?? false,

    done(jobId: string): void {
      keep({
        waiting: journal().waiting.map((entry) =>
          entry.jobId === jobId ? { ...entry, isDone: true } : entry,
        ),
      });
    },

    answered(jobId: string, calculatedAt: string): void {
      const entry = entryOf(jobId);
      if (entry) keep({ answered: { order: entry.order, calculatedAt } });
    },

    /** Whether a solution answers something newer than this recording: a later one, or the shooter's own entry. */
    isOutdated(jobId: string, solution: { calculatedAt: string } | null): boolean {
      const entry = entryOf(jobId);
      if (!solution || !entry) return false;
      const { answered } = journal();
      if (answered?.calculatedAt === solution.calculatedAt) return entry.order < answered.order;
      // One that lies ahead was calculated before the clock was set right, and the recording seen after that.
      const now = nowIso();
      const isFromAhead = entry.seenAt <= now && solution.calculatedAt > now;
      return !isFromAhead && entry.seenAt < solution.calculatedAt;
    },
  };
}

function readJournal(notes: Notes): Journal {
  try {
    const stored: unknown = JSON.parse(notes.read(KEY) ?? '{}');
    const { waiting, answered } = isRecord(stored) ? stored : {};
    return {
      waiting: listOf(waiting).filter(
        (entry): entry is Entry =>
          isRecord(entry) && typeof entry.seenAt === 'string' && typeof entry.order === 'number',
      ),
      answered: isRecord(answered) ? (answered as unknown as Journal['answered']) : undefined,
    };
  } catch {
    return { waiting: [] };
  }
}
