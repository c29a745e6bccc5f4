import { createHash } from 'node:crypto';
import { Hono } from 'hono';
import { isRecord, textOf } from '../../src/shared/stored-values';
import type { ApiEnv, ApiRoutes } from '../api';
import { MEGABYTE, Refusal, readRecord } from '../requests';
import { PREPARED_READINGS } from './prepared-readings';

/** A phone's photo in full quality, which the app sends as Base64. */
const LONGEST_PHOTO_BYTES = 30 * MEGABYTE;

/** Nothing here recognises handwriting: a photo that is known has its reading prepared, so the rest can be tried. */
export const reloadPhotoRoutes: ApiRoutes = () =>
  new Hono<ApiEnv>().post('/beta/reload-photo/extract', async (context) => {
    const { image } = await readRecord(
      context.req.raw,
      LONGEST_PHOTO_BYTES,
      'This photo is too large for the server.',
    );
    const photo = Buffer.from(textOf(isRecord(image) ? image.base64 : ''), 'base64');
    const reading = PREPARED_READINGS[createHash('sha256').update(photo).digest('hex')];
    if (reading) return context.json(reading);
    throw new Refusal(
      422,
      'This server has no image recognition, and no reading prepared for this photo. Type the values with ENTER IN APP, or try the photo "reloading-form.jpg" from the samples.',
      { code: 'image_recognition_unavailable' },
    );
  });
