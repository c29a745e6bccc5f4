// `npm test`: types, style, rules, screens, then the journeys in a real browser and on the phone's form.
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { buildPage, buildPhoneForm, fail, installChromium, installPackages, root, run } from './tools.mjs';

installPackages();
await installChromium();
run('npx', ['tsc', '--noEmit'], { or: 'The types have errors' });
run('npx', ['biome', 'check', '.'], { or: 'The style check found faults' });

const results = mkdtempSync(join(tmpdir(), 'tallowvane-tests-'));
const count = { passed: 0, failed: 0 };
/** Told last: what is printed on the way is long, and its beginning may be lost. */
const failures = [];

const tellFailure = (path, test, message) =>
  failures.push(`${relative(root, path)}: ${test}\n${message.split('\n').slice(0, 12).join('\n')}`);

function runTests(name, args) {
  const file = join(results, `${name}.json`);
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`];
  const { status } = spawnSync('npx', ['vitest', 'run', ...args, ...reporters], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  const { numPassedTests, numFailedTests, numTotalTests, testResults } = JSON.parse(
    readFileSync(file, 'utf8'),
  );
  count.passed += numPassedTests;
  count.failed += numFailedTests;
  for (const { name: path, assertionResults, message } of testResults) {
    const failed = assertionResults.filter((test) => test.status === 'failed');
    for (const { fullName, failureMessages } of failed)
      tellFailure(path, fullName, failureMessages.join('\n'));
    if (failed.length === 0 && message) tellFailure(path, 'the file itself', message);
  }
  if (status !== 0 && numFailedTests === 0) {
    count.failed += 1;
    failures.push(`"${name}" ended with an error outside its tests.`);
  }
  if (numTotalTests === 0) fail(`No test ran in "${name}".`);
}

try {
  runTests('rules-and-screens', []);
  buildPage();
  buildPhoneForm();
  runTests('journeys', ['--config', 'e2e/vitest.config.mts']);
} finally {
  rmSync(results, { recursive: true, force: true });
}

for (const failure of failures) console.log(`\n${failure}`);
console.log(`\n${count.passed} passed, ${count.failed} failed`);
process.exit(count.failed === 0 ? 0 : 1);
