import type { World } from '../../../account/record-sync/testing/world';

/**
 * The one clock that all code looks at. Only one phone's code runs at a time, so it shows that phone's time. Random numbers
 * come from the world, too, until everything gets its own back.
 */
export function takeOverClock(world: World) {
  const { Date: RealDate, performance } = globalThis;
  const { random } = Math;
  const { now } = performance;
  let errorMs = 0;
  /** Every look takes a while, so that long work is cut into slices here too. */
  let looks = 0;
  const nowMs = () => world.nowMs() + errorMs;

  class SimulatedDate extends RealDate {
    constructor(...given: []) {
      super(...(given.length > 0 ? given : ([nowMs()] as unknown as [])));
    }
    static override now = nowMs;
  }

  globalThis.Date = SimulatedDate as DateConstructor;
  Math.random = world.random;
  performance.now = () => world.nowMs() + ++looks;
  return {
    show(phone: { clockErrorMs: number }): void {
      errorMs = phone.clockErrorMs;
    },
    giveBack(): void {
      globalThis.Date = RealDate;
      Math.random = random;
      performance.now = now;
    },
  };
}

export type Clock = ReturnType<typeof takeOverClock>;
