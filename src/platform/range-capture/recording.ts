/** Enough for speech, and small enough for a weak signal. */
const ENOUGH_HZ = 16_000;

/** What is heard between two presses, for the account that was signed in at the first. */
export function createRecording(accountScopeHash: string) {
  const parts: Int16Array[] = [];
  let length = 0;
  let sampleRate = ENOUGH_HZ;

  return {
    accountScopeHash,
    durationMs: () => Math.round((length / sampleRate) * 1000),

    add(samples: Int16Array, heardHz: number): void {
      const step = Math.max(1, Math.floor(heardHz / ENOUGH_HZ));
      const part = thinned(samples, step);
      parts.push(part);
      length += part.length;
      sampleRate = Math.round(heardHz / step);
    },

    whole() {
      const samples = new Int16Array(length);
      let at = 0;
      for (const part of parts) {
        samples.set(part, at);
        at += part.length;
      }
      return { samples, sampleRate };
    },
  };
}

export type Recording = ReturnType<typeof createRecording>;

/** Each few samples become their mean. */
function thinned(samples: Int16Array, step: number): Int16Array {
  if (step === 1) return samples;
  const fewer = new Int16Array(Math.floor(samples.length / step));
  for (let at = 0; at < fewer.length; at += 1) {
    let sum = 0;
    for (let i = 0; i < step; i += 1) sum += samples[at * step + i]!;
    fewer[at] = sum / step;
  }
  return fewer;
}
