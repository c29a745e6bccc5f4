// `npm run soak`: simulates phones and server with ever new seeds until it is stopped, and prints those that fail.
// `npm run soak -- load-development` does so with that subject's records instead of the cabinet's, `servers` with servers that
// come and go; `forms` plays a person at the screens, who fills in the forms of rifles, loads, batches and tools.
// `range` plays a shooter whose rifles follow physics, and who dials what the app offers and enters what is true.
// `npm run soak -- --cores 2` leaves the other cores alone; `npm run soak -- SEED` tells what happens in one run.
import { fork } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { parseArgs } from 'node:util';
import { installPackages, root } from './tools.mjs';

const REPORT_EVERY_MS = 60_000;
/** A process cleans up when it ends, so each runs a limited number of seeds; screens leave the most behind. */
const batchOf = (subject) => (subject === 'forms' ? 20 : 200);

const SIMULATIONS = {
  cabinet: 'src/account/record-sync/testing/simulation.ts',
  'load-development': 'src/load-development/sync/testing/simulation.ts',
  servers: 'src/account/testing/servers.ts',
  forms: 'src/app/testing/forms-game.ts',
  range: 'src/app/testing/range-game.ts',
};

/** Screens are played in their browser form, all of it in one file: only so does everyone use the same React. */
const SCREENS = {
  packages: 'bundle',
  external: ['node-sqlite3-wasm', 'jsdom', 'playwright-core'],
  alias: {
    'react-native-safe-area-context': join(root, 'src/ui/testing/safe-area.ts'),
    'react-native': 'react-native-web',
  },
  resolveExtensions: ['.web.tsx', '.web.ts', '.tsx', '.ts', '.mjs', '.js', '.json'],
  define: { __DEV__: 'true' },
  loader: { '.js': 'jsx', '.png': 'dataurl', '.ttf': 'empty' },
  jsx: 'automatic',
  banner: {
    js: 'import nodeModule from "node:module"; const require = nodeModule.createRequire(import.meta.url);',
  },
};

const { values, positionals } = parseArgs({
  options: { cores: { type: 'string' }, batch: { type: 'boolean' } },
  allowPositionals: true,
});
const subject = positionals.find((word) => word in SIMULATIONS) ?? 'cabinet';
const seed = positionals.find((word) => word !== subject);

const program = fileURLToPath(import.meta.url);
const bundle = join(root, `build/soak-${subject}.mjs`);

async function build() {
  installPackages();
  const { buildSync } = await import('esbuild');
  buildSync({
    entryPoints: [join(root, SIMULATIONS[subject])],
    outfile: bundle,
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
    logLevel: 'error',
    ...(subject === 'forms' && SCREENS),
  });
}

async function load() {
  if (subject === 'forms') {
    const { builtinEnvironments } = await import('vitest/runtime');
    await builtinEnvironments.jsdom.setup(globalThis, {});
    globalThis.IS_REACT_ACT_ENVIRONMENT = true;
  }
  return import(pathToFileURL(bundle).href);
}

/** The app's trace, which goes there, would drown what the phones do. */
console.warn = () => {};
/** By these, React would note how long each part of a screen takes, which takes long itself. */
console.timeStamp = undefined;
console.createTask = undefined;

async function runBatch(first) {
  for (const signal of ['SIGINT', 'SIGTERM', 'disconnect']) process.on(signal, () => process.exit());
  const { simulate } = await load();
  for (let next = first; next < first + batchOf(subject); next += 1) {
    const failure = await simulate(next).then(
      () => null,
      (error) => error.message,
    );
    process.send(failure);
  }
  process.exit();
}

function soak(cores) {
  let nextSeed = Date.now() % 1_000_000_000;
  let runs = 0;
  let failures = 0;
  function startBatch() {
    const batch = fork(program, ['--batch', subject, nextSeed]);
    nextSeed += batchOf(subject);
    batch.on('exit', startBatch);
    batch.on('message', (failure) => {
      runs += 1;
      if (!failure) return;
      failures += 1;
      console.log(failure.split('\n', 1)[0]);
    });
  }
  console.log(`Simulating on ${cores} cores. Stop with Ctrl+C.`);
  for (let i = 0; i < cores; i += 1) startBatch();
  setInterval(() => console.log(`${runs} runs, ${failures} failed`), REPORT_EVERY_MS);
}

if (values.batch) {
  await runBatch(Number(seed));
} else {
  await build();
  if (seed) {
    const { simulate } = await load();
    const { story } = await simulate(Number(seed));
    console.log(story.join('\n'));
    process.exit();
  }
  soak(Number(values.cores) || availableParallelism());
}
