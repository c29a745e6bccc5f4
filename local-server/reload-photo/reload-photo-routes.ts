import { createHash } from 'node:crypto';
import { Hono } from 'hono';
import type { ApiEnv, ApiRoutes } from '../api';
import { findMembers, plainValue } from '../json-members';
import { givenText, MEGABYTE, Refusal, readMembers } from '../requests';
import { PREPARED_READINGS } from './prepared-readings';

/** A phone's photo in full quality, which the app sends as Base64. */
const LONGEST_PHOTO_BYTES = 30 * MEGABYTE;

/** Nothing here recognises handwriting: a photo that is known has its reading prepared, so the rest can be tried. */
export const reloadPhotoRoutes: ApiRoutes = () =>
  new Hono<ApiEnv>().post('/beta/reload-photo/extract', async (context) => {
    const { image } = await readMembers(
      context,
      ['image'],
      LONGEST_PHOTO_BYTES,
      'This photo is too large for the server.',
    );
    const members = image && (await findMembers(image, ['base64']));
    const photo = Buffer.from(givenText(plainValue(members?.base64)), 'base64');
    const reading = PREPARED_READINGS[createHash('sha256').update(photo).digest('hex')];
    if (reading) return context.json(reading);
    throw new Refusal(
      422,
      'This server has no image recognition, and no reading prepared for this photo. Type the values with ENTER IN APP, or try the photo "reloading-form.jpg" from the samples.',
      { code: 'image_recognition_unavailable' },
    );
  });
