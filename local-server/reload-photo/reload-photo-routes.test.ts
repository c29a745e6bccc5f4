import { readFileSync } from 'node:fs';
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import type { ApiEnv, ServerParts } from '../api';
import { failureBody, type Refusal } from '../requests';
import { reloadPhotoRoutes } from './reload-photo-routes';

async function read(photo: Buffer) {
  const app = new Hono<ApiEnv>();
  app.route('/', reloadPhotoRoutes({} as ServerParts));
  app.onError((error, context) => {
    const { message, members, status } = error as Refusal;
    return context.json(failureBody(message, members), status);
  });
  const body = JSON.stringify({ image: { base64: photo.toString('base64') } });
  return (await app.request('/beta/reload-photo/extract', { method: 'POST', body })).json();
}

test('reads the sample photo, and says that it can read no other', async () => {
  const sample = readFileSync(new URL('../../samples/reloading-form.jpg', import.meta.url));
  expect(await read(sample)).toMatchObject({
    observedTemplateHash: 'QNR1|0TJKS4J|1',
    rows: { length: 5, 3: { roundNumber: '4', cells: { 2: { columnId: 'case_weight', rawText: null } } } },
  });
  expect(await read(Buffer.from('another'))).toMatchObject({
    detail: expect.stringContaining('no image recognition'),
  });
});
