import { membersOf, numberOr } from './stored-values';

const MINUTE_MS = 60_000;
/** Nobody is without reception for so long. */
const MONTH_MS = 30 * 24 * 60 * MINUTE_MS;

export interface RightTimePorts {
  /** The phone's own clock, which anybody may set. */
  clockMs(): number;
  /** Never jumps, but may rest while the phone sleeps. */
  monotonicMs(): number;
}

/** What outlives the app's end. */
interface Known {
  /** How far the clock was behind the server's. */
  behindMs: number;
  /** The latest time that the server has told. */
  heardMs: number;
  /** How far the time here was ahead when it was last put right: what was written by then says so much too late a time. */
  aheadMs: number;
  /** The last time that was told so. */
  aheadUntilMs: number;
}

/**
 * The time by which a household's phones can tell whose change was the later one: the server's, also where there is no
 * reception, for as long as nobody sets the clock.
 */
export function createRightTime({ clockMs, monotonicMs }: RightTimePorts) {
  let known: Known = { behindMs: 0, heardMs: 0, aheadMs: 0, aheadUntilMs: 0 };
  let heardAtMs = monotonicMs();
  let last = { clock: clockMs(), monotonic: monotonicMs() };
  const watching = new Set<() => void>();

  /** What the server has told, and the time that this phone has certainly seen pass since. */
  const leastMs = (monotonic: number): number => Math.floor(known.heardMs + monotonic - heardAtMs);

  /** What this phone took the time for until now. */
  const takenForMs = (monotonic: number): number =>
    Math.max(last.clock + monotonic - last.monotonic + known.behindMs, leastMs(monotonic));

  function putRight(takenFor: number, right: number): void {
    if (takenFor - right > MINUTE_MS) known = { ...known, aheadMs: takenFor - right, aheadUntilMs: takenFor };
  }

  function now(): number {
    const [clock, monotonic] = [clockMs(), monotonicMs()];
    const takenFor = takenForMs(monotonic);
    const least = leastMs(monotonic);
    // A phone that has slept seems to have been set ahead.
    const setAheadMs = clock - last.clock - (monotonic - last.monotonic);
    last = { clock, monotonic };
    const { behindMs } = known;
    const isSetAhead = Math.abs(behindMs) > MINUTE_MS && Math.abs(setAheadMs - behindMs) < MINUTE_MS;
    // While the app is closed, nobody sees by how much: a clock that was a year behind tells a time that is possible again.
    const isPutRight = isSetAhead || (behindMs > MONTH_MS && clock > least - MINUTE_MS);
    const isSetBack = setAheadMs < -MINUTE_MS || clock + behindMs < least - MINUTE_MS;
    // Whoever sets a clock mostly sets it right.
    if (isPutRight || isSetBack) known = { ...known, behindMs: 0 };
    const right = Math.max(clock + known.behindMs, least);
    putRight(takenFor, right);
    return right;
  }

  return {
    now,

    /** Called as a server is asked anything; what it gives takes over the `Date` of the reply. */
    ask() {
      const askedAtMs = monotonicMs();
      return (told: string | null | undefined): void => {
        const toldMs = Date.parse(told ?? '');
        if (!(toldMs > 0)) return;
        const [clock, monotonic] = [clockMs(), monotonicMs()];
        // A server that has lost the time, as after a power cut, is behind what it said itself.
        const isLost = toldMs < leastMs(monotonic) - MINUTE_MS;
        if (isLost && clock > leastMs(monotonic) - MINUTE_MS) return;
        // It tells whole seconds, and did so at some moment on the way. What fits that stays: most clocks are right.
        const [least, most] = [toldMs - clock, toldMs + 1000 - clock + monotonic - askedAtMs];
        const behindMs = Math.floor(Math.min(Math.max(known.behindMs, least), most));
        const takenFor = Math.max(clock + known.behindMs, leastMs(monotonic));
        known = { ...known, behindMs, heardMs: clock + behindMs };
        putRight(takenFor, known.heardMs);
        heardAtMs = monotonic;
        last = { clock, monotonic };
        if (Math.abs(takenFor - known.heardMs) > MINUTE_MS) for (const tell of watching) tell();
      };
    },

    /** Tells when a server has put the time right: every age that stands somewhere is another one. Gives its own end. */
    watch(tell: () => void): () => void {
      watching.add(tell);
      return () => void watching.delete(tell);
    },

    known: () => known,

    /** How far the time here was ahead when it was told to be this; 0 where nobody has seen that put right. */
    aheadAt: (toldMs: number): number => (toldMs <= known.aheadUntilMs ? known.aheadMs : 0),

    /** Goes on with what was known when the app last ran, unless a server has been heard since. */
    recall(stored: unknown): void {
      const { behindMs, heardMs, aheadMs, aheadUntilMs } = membersOf(stored);
      if (known.heardMs > 0 || !Number.isFinite(behindMs) || !Number.isFinite(heardMs)) return;
      const ahead = { aheadMs: numberOr(aheadMs, 0), aheadUntilMs: numberOr(aheadUntilMs, 0) };
      known = { behindMs, heardMs, ...ahead } as Known;
      heardAtMs = monotonicMs();
    },
  };
}

export type RightTime = ReturnType<typeof createRightTime>;

/** This phone's. */
export const rightTime = createRightTime({
  clockMs: () => Date.now(),
  monotonicMs: () => performance.now(),
});
