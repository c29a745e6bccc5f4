import { nextTurn, systemTimers } from '../shared/timers';
import type { Http } from './http';
import { packingLongTexts } from './packed-requests';

/** The browser copies a text at once, and a record of 10 MB would hold up the screen for a tenth of a second. */
const PART_LENGTH = 200_000;

/** The text as UTF-8, made a part at a time. */
export async function textBlob(text: string): Promise<Blob> {
  const parts: Blob[] = [];
  for (let start = 0; start < text.length; ) {
    let end = Math.min(start + PART_LENGTH, text.length);
    const last = text.charCodeAt(end - 1);
    // Both halves of a character that takes two code units belong to one part.
    if (end < text.length && last >= 0xd800 && last < 0xdc00) end -= 1;
    parts.push(new Blob([text.slice(start, end)]));
    start = end;
    await nextTurn(systemTimers);
  }
  return new Blob(parts);
}

async function sendPlain(address: string, request?: RequestInit): Promise<Response> {
  const body = request?.body;
  const isLong = typeof body === 'string' && body.length > PART_LENGTH;
  return fetch(address, isLong ? { ...request, body: await textBlob(body) } : request);
}

async function sendPacked(address: string, request?: RequestInit): Promise<Response> {
  const text = await textBlob(String(request?.body));
  const body = await new Response(text.stream().pipeThrough(new CompressionStream('gzip'))).blob();
  const headers = new Headers(request?.headers);
  headers.set('Content-Encoding', 'gzip');
  return fetch(address, { ...request, headers, body });
}

export const http: Http = packingLongTexts(sendPlain, sendPacked);
