/** A stream of numbers in [0, 1) that is always the same for one seed: whatever is worked out by chance comes out alike on every phone. */
export function mulberry32(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 1831565813) | 0;
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61);
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}
