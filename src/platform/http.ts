/** One request over the network, as the standard `fetch` makes it. */
export type Http = (address: string, request?: RequestInit) => Promise<Response>;

/** A lost connection is a `TypeError` with these words, whatever the phone or the browser calls it. */
const CONNECTION_LOST = 'Network request failed';

export const http: Http = async (address, request) => {
  try {
    return await fetch(address, request);
  } catch (error) {
    if (request?.signal?.aborted) throw error;
    throw new TypeError(CONNECTION_LOST, { cause: error });
  }
};
