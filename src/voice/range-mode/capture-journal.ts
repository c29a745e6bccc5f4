import { isRecord, listOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';

export interface Notes {
  read(key: string): string | null;
  write(key: string, text: string): void;
}

const KEY = 'quenlark.range-captures.jobs';

interface Entry {
  jobId: string;
  /** When the app first learned of the recording, which tells no time itself. */
  seenAt: string;
  /** Its values are in use: the module only has to be told. */
  isDone: boolean;
}

interface Journal {
  waiting: Entry[];
  /** The recording that the latest solution answered, and that solution's time. */
  answered?: { seenAt: string; calculatedAt: string };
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
    try {
      notes.write(KEY, JSON.stringify(held));
    } catch {
      // In memory it still holds until the app ends.
    }
  }

  const entryOf = (jobId: string): Entry =>
    journal().waiting.find((entry) => entry.jobId === jobId) ?? { jobId, seenAt: nowIso(), isDone: false };

  return {
    /** Takes up new recordings and forgets those that no longer wait. */
    follow(jobIds: string[]): void {
      const waiting = jobIds.map(entryOf);
      const isKnown =
        waiting.length === journal().waiting.length &&
        waiting.every((entry) => journal().waiting.includes(entry));
      if (!isKnown) keep({ waiting });
    },

    isDone: (jobId: string) => entryOf(jobId).isDone,

    done(jobId: string): void {
      const entry = entryOf(jobId);
      keep({
        waiting: journal().waiting.map((other) => (other === entry ? { ...entry, isDone: true } : other)),
      });
    },

    answered(jobId: string, calculatedAt: string): void {
      keep({ answered: { seenAt: entryOf(jobId).seenAt, calculatedAt } });
    },

    /** Whether a solution answers something newer than this recording: a later one, or the shooter's own entry. */
    isOutdated(jobId: string, solution: { calculatedAt: string } | null): boolean {
      if (!solution) return false;
      const { answered } = journal();
      const isOwn = answered?.calculatedAt === solution.calculatedAt;
      return entryOf(jobId).seenAt < (isOwn ? answered.seenAt : solution.calculatedAt);
    },
  };
}

function readJournal(notes: Notes): Journal {
  try {
    const stored: unknown = JSON.parse(notes.read(KEY) ?? '{}');
    const { waiting, answered } = isRecord(stored) ? stored : {};
    return {
      waiting: listOf(waiting).filter(
        (entry): entry is Entry => isRecord(entry) && typeof entry.seenAt === 'string',
      ),
      answered: isRecord(answered) ? (answered as unknown as Journal['answered']) : undefined,
    };
  } catch {
    return { waiting: [] };
  }
}
