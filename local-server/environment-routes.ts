/*
 * Answers a request for the weather at a position from a file on the server's disk. The position
 * is checked before the file is read, and it selects nothing: it only comes back in the reply's
 * source. A bad position gives 422, no file 503 and unusable content 502.
 */
import { readFile } from 'node:fs/promises';
import { Hono } from 'hono';
import { isRecord } from '../src/shared/stored-values';
import type { ApiEnv, ApiRoutes } from './api';
import { Refusal, readRecord } from './requests';

/**
 * The limit itself is allowed: a latitude of -90 passes, 91 doesn't, and a number sent as text is
 * refused.
 */
const isWithin = (value: unknown, limitDeg: number) =>
  typeof value === 'number' && Math.abs(value) <= limitDeg;

/** Read for every request: the file may be written while the server runs. */
async function readObservations(file: string | undefined): Promise<Record<string, unknown>> {
  // No path, an unreadable file and an empty one all end in the same 503.
  const text = file && (await readFile(file, 'utf8').catch(() => ''));
  if (!text) {
    throw new Refusal(503, 'This server has no weather source.', {
      code: 'environment_provider_unavailable',
    });
  }
  // Broken JSON and JSON that isn't a record both fall through to the refusal below.
  try {
    const observations: unknown = JSON.parse(text);
    if (isRecord(observations)) return observations;
  } catch {}
  throw new Refusal(502, 'The weather file does not hold a JSON object.', {
    code: 'environment_provider_response_invalid',
  });
}

/**
 * The file holds `temperatureC`, `relativeHumidityPercent`, `surfacePressureHpa`, `windSpeedKmh` and
 * `windDirectionDegreesFrom`, and may add `elevationM` and `observedAt`. The app checks the values.
 */
export const environmentRoutes: ApiRoutes = ({ now, weatherFile }) =>
  new Hono<ApiEnv>().post('/beta/environment/suggestion', async (context) => {
    const { latitude, longitude } = await readRecord(context);
    if (!isWithin(latitude, 90) || !isWithin(longitude, 180)) {
      throw new Refusal(422, 'Send the latitude and the longitude in degrees.', {
        code: 'environment_coordinates_invalid',
      });
    }
    const observations = await readObservations(weatherFile);
    const time = new Date(now()).toISOString();
    // The observations come last, so a member of the file replaces one of the same name above it.
    return context.json({
      schemaVersion: 1,
      suggestionOnly: true,
      generatedAt: time,
      fetchedAt: time,
      source: { provider: 'Weather file', requestedLatitude: latitude, requestedLongitude: longitude },
      ...observations,
    });
  });
