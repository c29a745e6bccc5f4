import { packingLongTexts } from './packed-requests';

/** One request over the network, as the standard `fetch` makes it. */
export type Http = (address: string, request?: RequestInit) => Promise<Response>;

/**
 * React Native packs what it is told to, and the screen moves on meanwhile; `fetch` can't. But it tells a reply only once
 * all of it has arrived.
 */
const sendPacked: Http = (address, { method = 'GET', headers, body, signal } = {}) =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(method, address);
    new Headers(headers).forEach((value, name) => {
      request.setRequestHeader(name, value);
    });
    request.setRequestHeader('Content-Encoding', 'gzip');
    request.onload = () => {
      const lines = request.getAllResponseHeaders().matchAll(/^(.+?): *(.*?)\r?$/gm);
      const replyHeaders = Array.from(lines, ([, name = '', value = '']): [string, string] => [name, value]);
      resolve(new Response(request.responseText, { status: request.status, headers: replyHeaders }));
    };
    request.onerror = () => reject(new TypeError('The connection was lost.'));
    const abort = () => {
      request.abort();
      reject(signal?.reason);
    };
    if (signal?.aborted) return abort();
    signal?.addEventListener('abort', abort);
    request.send(body as string);
  });

export const http: Http = packingLongTexts((address, request) => fetch(address, request), sendPacked);
