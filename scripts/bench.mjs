// `npm run bench [-- TEXT]`: times the cases whose name holds TEXT, on Node and on the phone's engine. The last one is
// the whole app in Chromium, slowed down to a cheap phone: `npm run bench -- touches`.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildPage, installPackages, root, run } from './tools.mjs';

installPackages();
const { buildSync } = await import('esbuild');
const { transformSync } = await import('@babel/core');

const only = process.argv.slice(2).join(' ');
const phoneEngine = join(
  root,
  'node_modules/hermes-engine-cli',
  { linux: 'linux64-bin', darwin: 'osx-bin', win32: 'win64-bin' }[process.platform] ?? 'linux64-bin',
  process.platform === 'win32' ? 'hermes.exe' : 'hermes',
);

/** One program a file of cases, with everything it needs inside. */
function bundle(file) {
  const { outputFiles } = buildSync({
    stdin: {
      contents: `import { timeCases } from './bench/harness';
        import { cases } from './bench/cases/${file}';
        timeCases(cases, ${JSON.stringify(only)}, typeof print === 'function' ? print : console.log);`,
      resolveDir: root,
    },
    bundle: true,
    write: false,
    format: 'iife',
    target: 'es2020',
    define: { 'process.env': '{}' },
    logLevel: 'error',
  });
  return outputFiles[0].text;
}

/** The phone's engine has no database here, so such cases run on Node alone, with its packages in reach. */
function onNodeAlone(file) {
  const program = join(root, 'build/bench.mjs');
  buildSync({
    stdin: {
      contents: `import { timeNodeCases } from './bench/harness';
        import { cases } from './bench/cases/${file}';
        await timeNodeCases(cases, ${JSON.stringify(only)});`,
      resolveDir: root,
    },
    bundle: true,
    outfile: program,
    format: 'esm',
    platform: 'node',
    packages: 'external',
    logLevel: 'error',
  });
  return timings(process.execPath, [program]);
}

/** The phone's engine here is an old build: it wants old syntax. */
function lowered(code) {
  return transformSync(code, {
    presets: [['@babel/preset-env', { targets: { ie: '11' }, modules: false }]],
    configFile: false,
    babelrc: false,
    compact: true,
  }).code;
}

function timings(command, args) {
  const { stdout, stderr, status } = spawnSync(command, args, { encoding: 'utf8', maxBuffer: 1 << 26 });
  if (status !== 0) console.error((stderr || stdout).slice(0, 2000));
  return new Map(
    stdout
      .split('\n')
      .filter((line) => line.includes('\t'))
      .map((line) => line.split('\t'))
      .map(([ms, name]) => [name, Number(ms)]),
  );
}

const shown = (ms) =>
  (ms === undefined ? 'failed' : `${ms < 10 ? ms.toFixed(2) : ms.toFixed(0)} ms`).padStart(10);

const folder = mkdtempSync(join(tmpdir(), 'tallowvane-bench-'));
let failed = false;
try {
  console.log(`${'Node'.padStart(10)} ${'phone'.padStart(10)}  case`);
  for (const file of readdirSync(join(root, 'bench/cases')).sort()) {
    if (!file.endsWith('.ts') || file.endsWith('.test.ts')) continue;
    if (file.endsWith('.node.ts')) {
      for (const [name, ms] of onNodeAlone(file)) console.log(`${shown(ms)} ${'–'.padStart(10)}  ${name}`);
      continue;
    }
    const code = bundle(file);
    const node = join(folder, `${file}.node.js`);
    const phone = join(folder, `${file}.phone.js`);
    writeFileSync(node, code);
    const onNode = timings(process.execPath, [node]);
    if (onNode.size === 0) continue;
    writeFileSync(phone, lowered(code));
    const onPhone = timings(phoneEngine, ['-O', phone]);
    for (const [name, ms] of onNode) {
      failed ||= !onPhone.has(name);
      console.log(`${shown(ms)} ${shown(onPhone.get(name))}  ${name}`);
    }
  }
} finally {
  rmSync(folder, { recursive: true, force: true });
}
if ('touches of the whole app'.includes(only)) {
  if (!process.env.TALLOWVANE_PAGE) buildPage();
  run('npx', ['vitest', 'run', '--config', 'bench/touches/vitest.config.mts'], { or: 'The touches failed' });
}
process.exit(failed ? 1 : 0);
