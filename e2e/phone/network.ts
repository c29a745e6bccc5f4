import type { Engine } from './engine';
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
    startStreaming = async () => bytes(new Uint8Array(await this.reply!.arrayBuffer()));
    arrayBuffer = async () => (await this.startStreaming()).buffer;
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
