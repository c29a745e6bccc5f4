/*
 * Measures the reading of a chronograph file as CSV, once with 30 good lines and once with half a
 * million lines whose velocity is no number. Both texts are built when the module loads, so a case
 * runs the intake alone.
 */
import { csvIntake } from '../../src/load-development/intake/chronograph-file';
import { createReadyPlan, createRun, ladder } from '../../src/load-development/model/testing/plan-fixture';
import type { BenchCase } from '../harness';

const run = createRun(createReadyPlan([ladder(['41', '41.5', '42'])]));
const source = { uri: '', fileName: '', mimeType: null, byteLength: 0, sha256: '', bytes: new Uint8Array() };
const read = (text: string) => csvIntake({ run, source }, { fileName: 'session.csv', text });

const session = `Charge,Velocity (fps)\n${'41,2700\n41.5,2710\n42,2720\n'.repeat(10)}`;
const badLines = `Charge,Velocity,Time,Note\n${'41,none,12:00:00,what else the line says......\n'.repeat(500_000)}`;

export const cases: BenchCase[] = [
  { name: 'intake of a file with 30 shots', run: () => read(session) },
  { name: 'intake of 25 MB with 500,000 bad lines', run: () => read(badLines) },
];
