// `npm start`: the app in a browser, served by the local server.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildPage, installPackages, root } from './tools.mjs';

installPackages();
buildPage();

const { buildSync } = await import('esbuild');
buildSync({
  entryPoints: [join(root, 'local-server/main.ts')],
  outfile: join(root, 'build/local-server.mjs'),
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'warning',
});

const server = spawn(process.execPath, [join(root, 'build/local-server.mjs')], {
  cwd: root,
  stdio: 'inherit',
  env: { TALLOWVANE_PAGE: join(root, 'dist'), ...process.env },
});
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.kill(signal));
server.on('exit', (code) => process.exit(code ?? 0));
