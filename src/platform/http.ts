import { namingLostConnection } from './lost-connection';

/** One request over the network, as the standard `fetch` makes it. */
export type Http = (address: string, request?: RequestInit) => Promise<Response>;

export const http: Http = (address, request) =>
  namingLostConnection(fetch(address, request), request?.signal);
