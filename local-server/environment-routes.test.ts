/*
 * Asks a running server for the weather once per row and compares the body only, which may hold
 * more than the row names.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startServerWithOwner } from './testing';

const HERE = { latitude: -25.7, longitude: 28.2 };

// In the third row the file is a valid empty object, so that the position alone can cause the
// refusal.
test.each([
  ['no file', null, HERE, { code: 'environment_provider_unavailable' }],
  ['a broken file', '{', HERE, { code: 'environment_provider_response_invalid' }],
  [
    'a position that is none',
    '{}',
    { latitude: 91, longitude: 0 },
    { code: 'environment_coordinates_invalid' },
  ],
  ['observations', '{"temperatureC": 21.5}', HERE, { suggestionOnly: true, temperatureC: 21.5 }],
])('suggests the weather with %s', async (_, weather, position, reply) => {
  const folder = mkdtempSync(join(tmpdir(), 'weather-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const weatherFile = join(folder, 'weather.json');
  // For null the server still gets a path, but no file lies there.
  if (weather !== null) writeFileSync(weatherFile, weather);

  const { ask, owner } = await startServerWithOwner({ weatherFile });
  expect((await ask('POST /beta/environment/suggestion', position, owner)).body).toMatchObject(reply);
});
