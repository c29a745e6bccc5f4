import type { Http } from './http';

/** What is shorter is under way as quickly as it is. */
const SHORTEST_PACKED = 10_000;

/**
 * Sends long texts packed, to a tenth of their length, wherever a reply from the same address has said that they are
 * unpacked there. Every other server gets them as they are.
 */
export function packingLongTexts(send: Http, sendPacked: Http): Http {
  const unpacking = new Set<string>();
  return async (address, request) => {
    const isLong = typeof request?.body === 'string' && request.body.length >= SHORTEST_PACKED;
    const reply = await (isLong && unpacking.has(address) ? sendPacked : send)(address, request);
    if (reply.status === 415) unpacking.delete(address);
    else if (/\bgzip\b/i.test(reply.headers.get('Accept-Encoding') ?? '')) unpacking.add(address);
    return reply;
  };
}
