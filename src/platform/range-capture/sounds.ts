import { wavFile } from '../../shared/wav';

const SAMPLE_RATE = 8000;
const TONE_HZ = 880;
const LOUDNESS = 0x3000;

const silent = (seconds: number) => new Array<number>(Math.round(seconds * SAMPLE_RATE)).fill(0);
const tone = silent(0.15).map((_, at) => LOUDNESS * Math.sin((2 * Math.PI * TONE_HZ * at) / SAMPLE_RATE));

/** Range Mode's sounds as WAV files. */
export const SOUNDS = {
  /** Owns the media button while it plays. Browsers give that to sounds of more than five seconds. */
  silence: () => wavFile(Int16Array.from(silent(6)), SAMPLE_RATE),
  /** The microphone listens. */
  one: () => wavFile(Int16Array.from(tone), SAMPLE_RATE),
  /** What was said is on its way. */
  two: () => wavFile(Int16Array.from([...tone, ...silent(0.1), ...tone]), SAMPLE_RATE),
};
