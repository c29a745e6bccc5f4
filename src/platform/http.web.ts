/*
 * Offers `packingLongTexts` two ways to send through `fetch`: plain, where only a long text gets
 * its body prepared first, and packed with gzip.
 */
import type { Http } from './http';
import { packingLongTexts } from './packed-requests';
import { LONGEST_COPY, wholeTextBody } from './text-body.web';

async function sendPlain(address: string, request?: RequestInit): Promise<Response> {
  const body = request?.body;
  const isLong = typeof body === 'string' && body.length > LONGEST_COPY;
  return fetch(address, isLong ? { ...request, body: await wholeTextBody(body) } : request);
}

async function sendPacked(address: string, request?: RequestInit): Promise<Response> {
  const given = request?.body;
  const text = given instanceof Blob ? given : await wholeTextBody(String(given));
  // Collected into a blob before sending, since not every browser accepts a stream as a request's
  // body.
  const body = await new Response(text.stream().pipeThrough(new CompressionStream('gzip'))).blob();
  const headers = new Headers(request?.headers);
  // Set on a copy, so the caller's own headers stay as they were.
  headers.set('Content-Encoding', 'gzip');
  return fetch(address, { ...request, headers, body });
}

export const http: Http = packingLongTexts(sendPlain, sendPacked);
