/*
 * Times the parsing of a spoken shooting command, once as a single sentence and once as a long
 * run-on text.
 */
import { parseLocalVoiceIntent } from '../../src/voice/intent/parse-intent';
import type { BenchCase } from '../harness';

const COMMAND =
  "Shoot at six hundred and fifty metres, wind twelve kilometres per hour from nine o'clock, temperature minus 5 c. ";
/**
 * The sentence has 113 characters, so 50 copies give 5,650 and the cut to 5,000 ends inside the
 * 45th.
 */
const ramble = COMMAND.repeat(50).slice(0, 5000);

export const cases: BenchCase[] = [
  { name: 'voice command, one sentence', run: () => parseLocalVoiceIntent(COMMAND) },
  { name: 'voice command, 5,000 characters', run: () => parseLocalVoiceIntent(ramble) },
];
