// What the project's commands share. Only Node's own modules: this runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
const windows = process.platform === 'win32';

/** Runs a command with its output shown; ends this process with a sentence when it fails. */
export function run(command, args, { env, or } = {}) {
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: windows,
    env: { ...process.env, ...env },
  });
  if (status === 0) return true;
  if (or === 'go on') return false;
  fail(`${or ?? `"${command} ${args.join(' ')}" failed`}${error ? `: ${error.message}` : '.'}`);
}

export function fail(sentence) {
  console.error(`\n${sentence}`);
  process.exit(1);
}

/** The digest of every file under the given paths: it changes when any of them does. */
function sourcesDigest(paths) {
  const digest = createHash('sha256');
  const add = (path) => {
    const full = join(root, path);
    if (!existsSync(full)) return;
    if (statSync(full).isDirectory()) {
      for (const name of readdirSync(full).sort()) add(join(path, name));
    } else if (!/\.test\.tsx?$/.test(path)) {
      digest.update(path).update('\0').update(readFileSync(full)).update('\0');
    }
  };
  paths.forEach(add);
  return digest.digest('hex');
}

/** Does the work unless the stamp says that it was done for these very sources and settings. */
function unlessDone(stamp, sources, work, settings = '') {
  const file = join(root, stamp);
  const done = sourcesDigest(sources) + settings;
  if (existsSync(file) && readFileSync(file, 'utf8') === done) return;
  work();
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, done);
}

export function installPackages() {
  unlessDone('node_modules/.installed', ['package-lock.json'], () => {
    console.log('Installing packages…');
    run('npm', ['install', '--no-audit', '--no-fund'], {
      or: 'The packages could not be installed. Check the network and run the command again',
    });
  });
}

const { EXPO_PUBLIC_API_URL: serverAddress } = process.env;
if (serverAddress && !/^https?:\/\/[^/]/.test(serverAddress)) {
  fail(
    `EXPO_PUBLIC_API_URL must be a whole address, such as https://range.example.com, not "${serverAddress}".`,
  );
}

/** Only settings that begin like this one reach the app. */
export const buildSettings = {
  EXPO_PUBLIC_TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED: process.env.TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED,
};
const expoEnvironment = { CI: '1', EXPO_NO_TELEMETRY: '1', EXPO_OFFLINE: '1', ...buildSettings };
const appSources = [
  'src',
  'assets',
  'public',
  'index.ts',
  'app.json',
  'metro.config.js',
  'package-lock.json',
];

/** Tells the part of the page that keeps it for later what there is to keep. */
function nameFilesOfPage() {
  const page = join(root, 'dist');
  const files = readdirSync(page, { recursive: true, withFileTypes: true })
    .filter(
      (entry) => entry.isFile() && !/^(?:index\.html|metadata\.json|offline\.js|\..*)$/.test(entry.name),
    )
    .map((entry) => `/${relative(page, join(entry.parentPath, entry.name)).replaceAll('\\', '/')}`);
  const keeper = join(page, 'offline.js');
  writeFileSync(keeper, `const FILES = ${JSON.stringify(files.sort())};\n${readFileSync(keeper, 'utf8')}`);
}

/** The browser form, in `dist/`. */
export function buildPage() {
  const build = () => {
    console.log('Building the browser form…');
    run('npx', ['expo', 'export', '--platform', 'web'], { env: expoEnvironment });
    nameFilesOfPage();
  };
  unlessDone('dist/.sources', appSources, build, JSON.stringify(buildSettings));
}

/** The local server, or what else its folder starts, as one program; gives its file. */
export async function buildServer(entry = 'main') {
  const program = join(root, entry === 'main' ? 'build/local-server.mjs' : `build/${entry}.mjs`);
  const { buildSync } = await import('esbuild');
  buildSync({
    entryPoints: [join(root, `local-server/${entry}.ts`)],
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    logLevel: 'warning',
  });
  return program;
}

/** The phone's bytecode bundle, in `build/android/`. */
export function buildAndroidBundle() {
  run('npx', ['expo', 'export', '--platform', 'android', '--output-dir', 'build/android'], {
    env: expoEnvironment,
  });
}

/** The phone's bundle as the text that Node can run, in `build/phone/`. */
export function buildPhoneForm() {
  const build = () => {
    console.log('Building the phone’s form…');
    const asText = ['--no-bytecode', '--no-minify'];
    run('npx', ['expo', 'export', '--platform', 'android', ...asText, '--output-dir', 'build/phone'], {
      env: expoEnvironment,
    });
  };
  unlessDone('build/phone/.sources', appSources, build, JSON.stringify(buildSettings));
}

export function phoneBundle() {
  const folder = join(root, 'build/phone/_expo/static/js/android');
  return join(folder, readdirSync(folder)[0]);
}

const BROWSER_NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

function onPath(name) {
  const names = windows ? [`${name}.exe`] : [name];
  return (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((file) => join(folder, file)))
    .find((file) => existsSync(file));
}

/** The browser that tests and the PDF rendering drive: the setting, the system's, or the tool's own. */
export async function findChromium() {
  const set = process.env.TALLOWVANE_CHROMIUM;
  if (set) return existsSync(set) ? set : undefined;
  const found = BROWSER_NAMES.map(onPath).find(Boolean);
  if (found) return found;
  const { chromium } = await import('playwright-core');
  return existsSync(chromium.executablePath()) ? chromium.executablePath() : undefined;
}

export async function installChromium() {
  if (await findChromium()) return;
  console.log('Installing Chromium…');
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    run('apt-get', ['update'], { or: 'go on' });
    run('apt-get', ['install', '-y', '--no-install-recommends', 'chromium', 'fonts-liberation'], {
      or: 'go on',
    });
  }
  if (!(await findChromium())) run('npx', ['playwright-core', 'install', 'chromium'], { or: 'go on' });
  if (!(await findChromium())) {
    fail(
      'The browser tests need Chromium. Install your system\'s "chromium" package, or set TALLOWVANE_CHROMIUM to a Chromium or Chrome program.',
    );
  }
}
