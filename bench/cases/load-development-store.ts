/*
 * Measures the work on snapshots and versions that needs no database. One run with 67 shots is
 * turned into texts, and these are copied into the rows of 300 runs, which the read function makes
 * into a snapshot. The snapshot held from a first reading is then the start for reading one
 * changed row.
 */
import { createReadyPlan, createRun } from '../../src/load-development/model/testing/plan-fixture';
import { canonicalDevelopmentJson } from '../../src/load-development/model/values/fingerprint';
import { rawObservations } from '../../src/load-development/store/saves/save-run';
import { completeVersion, saySame } from '../../src/load-development/store/sync/server-versions';
import {
  NOTHING_HELD,
  newsSince,
  readRows,
  withNews,
} from '../../src/load-development/store/tables/snapshots';
import { withShots } from '../../src/load-development/store/testing/full-account';
import type { BenchCase } from '../harness';

const run = withShots(createRun(createReadyPlan()), 67);
/**
 * These texts are made once and copied for all 300 runs. Each copy gets the number of its run in
 * front of the first id in the text, so 0 to 299 keep the records apart.
 */
const evidence = rawObservations(run).map(canonicalDevelopmentJson);

/** The rows of 300 runs and their 20,100 shots, as the database hands them over. */
const rows = Array.from({ length: 300 }, (_, i) =>
  [['runs', canonicalDevelopmentJson(run)], ...evidence.map((text) => ['evidence', text])].map(
    ([name = '', text = ''], place) => ({
      name,
      place: i * 100 + place,
      time: `2026-05-01T10:00:00.${i + 100}Z`,
      payload_json: text.replace('"id":"', `"id":"${i}-`),
    }),
  ),
).flat();

/**
 * Collects the rows in the news that was begun from the known snapshot, then joins both. readRows
 * fills the news it is given, so it has to run before withNews. Without arguments it reads all
 * rows from nothing.
 */
function read(known = NOTHING_HELD, newRows = rows) {
  const news = newsSince(known);
  readRows(news, newRows);
  return withNews(known, news);
}

const held = read();
/**
 * Its place is above that of all other rows, the last of which is 299 * 100 + 67 = 29,967.
 */
const changedRun = [{ ...rows[0]!, place: 100_000 }];

/** The run as another phone has it, with a shot more. */
const other = withShots(run, 68);

export const cases: BenchCase[] = [
  { name: '300 runs and 20,100 shots made of their rows', run: () => read() },
  { name: 'the same after one run has changed', run: () => read(held, changedRun) },
  {
    name: 'texts and fingerprints of a run with 67 new shots',
    run: () => [canonicalDevelopmentJson(run), ...rawObservations(run).map(canonicalDevelopmentJson)],
  },
  {
    name: 'two versions of a run with 67 shots met',
    // The two versions change places between the calls, so each is completed from the other before
    // they are compared.
    run: () => saySame('runs', completeVersion('runs', run, other), completeVersion('runs', other, run)),
  },
];
