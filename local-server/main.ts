/*
 * Starts the server from environment variables and keeps it up until a signal ends it. The port is
 * checked first, then the data folder is taken, and after that the server is made and listens. A
 * failure on the way is printed and ends the process with code 1.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { errorText } from '../src/shared/error-text';
import { DATA_FOLDER, fullDisk, takeDataFolder } from './data-folder';
import { isForOthers } from './own-pages';
import { createLocalServer } from './server';

const {
  PORT = '8080',
  HOST,
  TALLOWVANE_PAGE: pageFolder,
  TALLOWVANE_WEATHER: weatherFile,
  TALLOWVANE_NOTICE: noticeFile,
  TALLOWVANE_RELEASES: releaseFolder = join(DATA_FOLDER, 'releases'),
  TALLOWVANE_ALLOW_ORIGIN: allowedOrigins = '',
  TALLOWVANE_PROXY: proxies = '',
} = process.env;

function stop(sentence: string): never {
  console.error(sentence);
  process.exit(1);
}

/**
 * Takes commas, blanks or both: "a, b" gives two entries, and an empty text gives none.
 */
const listed = (text: string) => text.split(/[\s,]+/).filter(Boolean);

/**
 * Number alone would take "" for 0 and "1e3" for 1000. Whatever isn't all digits becomes -1 and is
 * refused below.
 */
const port = /^\d+$/.test(PORT) ? Number(PORT) : -1;
if (port < 0 || port > 65_535) stop(`PORT must be a number from 0 to 65535, not "${PORT}".`);

if (listed(allowedOrigins).some(isForOthers) && listed(proxies).length === 0) {
  console.log(
    'TALLOWVANE_PROXY is missing: all who come through your proxy count as one visitor, so a stranger’s wrong passwords keep you waiting, too. Name the address that the proxy calls from, such as 127.0.0.1.',
  );
}

try {
  // With :memory: there is no folder to take or to make.
  if (DATA_FOLDER !== ':memory:') {
    await takeDataFolder(DATA_FOLDER);
    // Who copies the first app there would else make a file of this name.
    mkdirSync(releaseFolder, { recursive: true });
  }
  const server = createLocalServer({
    dataFolder: DATA_FOLDER,
    pageFolder,
    weatherFile,
    noticeFile,
    releaseFolder,
    allowedOrigins: listed(allowedOrigins),
    proxies: listed(proxies),
  });
  const address = await server.listen(port, HOST);
  console.log(`TallowVane is ready: ${address}\nIts data is in ${DATA_FOLDER}.`);
  const ownerCode = server.ownerCode();
  if (ownerCode) {
    console.log(
      `The first account owns this server. From another device or behind a proxy it takes the invitation code ${ownerCode}.`,
    );
  }
  for (const signal of ['SIGINT', 'SIGTERM']) {
    // The process ends even when closing fails.
    process.on(signal, () => server.close().finally(() => process.exit(0)));
  }
} catch (error) {
  stop(fullDisk(error, DATA_FOLDER) ?? errorText(error, 'The server could not start.'));
}
