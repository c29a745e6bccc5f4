import { bodyLength } from '../shared/request-timeout';
import type { Http } from './http';

/** What is shorter is under way as quickly as it is. */
const SHORTEST_PACKED = 10_000;

/**
 * Sends long texts packed, to a tenth of their length, where a reply from the same address has said that they are unpacked.
 * All others get them as they are, and so does whoever refuses a packed one.
 */
export function packingLongTexts(send: Http, sendPacked: Http): Http {
  const unpacking = new Set<string>();
  return async (address, request) => {
    if (bodyLength(request) >= SHORTEST_PACKED && unpacking.has(address)) {
      const reply = await sendPacked(address, request);
      if (reply.status !== 415) return reply;
    }
    const reply = await send(address, request);
    if (/\bgzip\b/i.test(reply.headers.get('Accept-Encoding') ?? '')) unpacking.add(address);
    return reply;
  };
}
