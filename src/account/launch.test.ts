/*
 * Runs the launch sequence with a stored session and a network that fails, and records the order
 * in which the server is asked and the document is read.
 */
import { expect, test } from 'vitest';
import { createCore } from '../core/core';
import { scratchDatabases } from '../testing/scratch-databases';
import { memorySecureStore, testPlatform } from '../testing/test-platform';
import { createCredentials } from './credentials';
import { launchSequence } from './launch';

test('the server is asked before the phone reads years of records, and may take as long as that', async () => {
  const serverAddress = 'https://range.example/api/v1';
  const steps: string[] = [];
  const http = async () => {
    steps.push('asked');
    throw new TypeError('Network request failed');
  };
  const { session, documents } = createCore(testPlatform({ databases: scratchDatabases(), http }).platform);
  const credentials = createCredentials(memorySecureStore());
  await credentials.storeServerAddress(serverAddress);
  // Token and account id together make the account known, which lets the document open before any
  // answer.
  await credentials.storeSession({
    token: 't',
    accountId: 'a',
    accountEmail: 'a@example.org',
    serverAddress,
  });
  await launchSequence({
    session,
    credentials,
    storageReady: async () => {},
    fetcher: http,
    document: {
      storedServerAddress: () => '',
      openNone: () => documents.changeSettings({ serverAddress }),
      open: async () => void steps.push('read'),
    },
    admit: null,
  });
  // The server is asked just once: the failure leads to the offline sign-in, which returns before
  // the entry question would be sent.
  expect(steps).toEqual(['asked', 'read']);
  expect(session.getState().authPhase).toBe('signedIn');
});
