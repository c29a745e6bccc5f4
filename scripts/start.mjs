// `npm start`: the app in a browser, served by the local server.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildPage, buildServer, installPackages, root } from './tools.mjs';

installPackages();
buildPage();

const server = spawn(process.execPath, [await buildServer()], {
  cwd: root,
  stdio: 'inherit',
  env: { TALLOWVANE_PAGE: join(root, 'dist'), ...process.env },
});
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => server.kill(signal));
server.on('exit', (code) => process.exit(code ?? 1));
