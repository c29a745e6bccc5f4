import { homedir } from 'node:os';
import { join } from 'node:path';
import { errorText } from '../src/shared/error-text';
import { fullDisk, takeDataFolder } from './data-folder';
import { createLocalServer } from './server';

const {
  PORT = '8080',
  HOST,
  TALLOWVANE_DATA: dataFolder = join(homedir(), '.tallowvane'),
  TALLOWVANE_PAGE: pageFolder,
  TALLOWVANE_WEATHER: weatherFile,
  TALLOWVANE_NOTICE: noticeFile,
  TALLOWVANE_RELEASES: releaseFolder = join(dataFolder, 'releases'),
  TALLOWVANE_ALLOW_ORIGIN: allowedOrigins = '',
  TALLOWVANE_PROXY: proxies = '',
} = process.env;

function stop(sentence: string): never {
  console.error(sentence);
  process.exit(1);
}

const listed = (text: string) => text.split(/[\s,]+/).filter(Boolean);

const port = /^\d+$/.test(PORT) ? Number(PORT) : -1;
if (port < 0 || port > 65_535) stop(`PORT must be a number from 0 to 65535, not "${PORT}".`);

try {
  if (dataFolder !== ':memory:') await takeDataFolder(dataFolder);
  const server = createLocalServer({
    dataFolder,
    pageFolder,
    weatherFile,
    noticeFile,
    releaseFolder,
    allowedOrigins: listed(allowedOrigins),
    proxies: listed(proxies),
  });
  const address = await server.listen(port, HOST);
  console.log(`TallowVane is ready: ${address}\nIts data is in ${dataFolder}.`);
  const ownerCode = server.ownerCode();
  if (ownerCode) {
    console.log(
      `The first account owns this server. From another device or behind a proxy it takes the invitation code ${ownerCode}.`,
    );
  }
  for (const signal of ['SIGINT', 'SIGTERM']) {
    process.on(signal, () => server.close().finally(() => process.exit(0)));
  }
} catch (error) {
  stop(fullDisk(error, dataFolder) ?? errorText(error, 'The server could not start.'));
}
