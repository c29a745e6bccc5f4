/** One request over the network, as the standard `fetch` makes it. */
export type Http = (address: string, request?: RequestInit) => Promise<Response>;

export const http: Http = (address, request) => fetch(address, request);
