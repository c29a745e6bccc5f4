import { gzipSync } from 'node:zlib';
import type { Engine, Globals } from './engine';
import { SharedObject } from './expo-core';

/** Expo's `fetch`, over Node's. */
export function fetchModule({ bytes, error }: Engine) {
  class NativeResponse extends SharedObject {
    reply: Response | null = null;
    get _rawHeaders() {
      return [...(this.reply?.headers ?? [])];
    }
    get status() {
      return this.reply?.status ?? -1;
    }
    get statusText() {
      return '';
    }
    get url() {
      return this.reply?.url ?? '';
    }
    get redirected() {
      return false;
    }
    get bodyUsed() {
      return false;
    }
    startStreaming = async () => {
      void this.tellParts();
      return null;
    };
    private async tellParts() {
      try {
        for await (const part of this.reply!.body ?? []) this.emit('didReceiveResponseData', bytes(part));
        this.emit('didComplete');
      } catch (cause) {
        this.emit('didFailWithError', String(cause));
      }
    }
    arrayBuffer = async () => bytes(new Uint8Array(await this.reply!.arrayBuffer())).buffer;
    text = () => this.reply!.text();
  }
  class NativeRequest extends SharedObject {
    private readonly ended = new AbortController();
    constructor(private readonly response: NativeResponse) {
      super();
    }
    async start(
      address: string,
      { method, headers }: { method: string; headers: [string, string][] },
      body?: Uint8Array,
    ) {
      const content = body && Uint8Array.from(body);
      const { signal } = this.ended;
      this.response.reply = await fetch(address, { method, headers, body: content, signal }).catch(
        (cause) => {
          throw error('ERR_FETCH', String(cause));
        },
      );
    }
    cancel() {
      this.ended.abort();
    }
  }
  return { NativeRequest, NativeResponse };
}

/** React Native's own requests, which pack a text by themselves where its header says so. */
export function networking(tell: (event: string, data: unknown) => void) {
  const packed: [method: string, path: string][] = [];
  const underWay = new Map<number, AbortController>();
  const module: Globals = {
    addListener() {},
    removeListeners() {},
    async sendRequest(
      method: string,
      address: string,
      id: number,
      headers: [string, string][],
      { string: text = '' }: { string?: string },
    ) {
      const ended = new AbortController();
      underWay.set(id, ended);
      const isPacked = headers.some(([name, value]) => name === 'content-encoding' && value === 'gzip');
      const body = isPacked ? gzipSync(text) : text;
      if (isPacked) packed.push([method, new URL(address).pathname]);
      try {
        const reply = await fetch(address, { method, headers, body, signal: ended.signal });
        tell('didReceiveNetworkResponse', [id, reply.status, Object.fromEntries(reply.headers), address]);
        tell('didReceiveNetworkData', [id, await reply.text()]);
        tell('didCompleteNetworkResponse', [id, null, false]);
      } catch (cause) {
        tell('didCompleteNetworkResponse', [id, String(cause), false]);
      }
    },
    abortRequest: (id: number) => underWay.get(id)?.abort(),
  };
  return { packed, module };
}
