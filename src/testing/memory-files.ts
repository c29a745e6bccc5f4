/*
 * Keeps files as bytes in a map that the caller can pass in and inspect, converting text and
 * Base64 on the way in and out; folders exist only as the beginnings of addresses.
 */
import type { Files } from '../platform/files';

const encode = (text: string) => new TextEncoder().encode(text);

/** The app's files as a map from address to content. */
export function memoryFiles(contents = new Map<string, Uint8Array>()): Files & { contents: typeof contents } {
  // A missing file is an error, while an empty one is found, since an empty array is truthy.
  function read(uri: string): Uint8Array {
    const bytes = contents.get(uri);
    if (!bytes) throw new Error(`There is no file ${uri}.`);
    return bytes;
  }
  return {
    contents,
    documents: 'file:///documents/',
    cache: 'file:///cache/',
    info: async (uri) => ({ exists: contents.has(uri), size: contents.get(uri)?.length ?? 0 }),
    makeFolder: async () => {},
    list: async (uri) =>
      [...contents.keys()].filter((name) => name.startsWith(uri)).map((name) => name.slice(uri.length)),
    readText: async (uri) => new TextDecoder().decode(read(uri)),
    writeText: async (uri, text) => void contents.set(uri, encode(text)),
    readBytes: async (uri) => read(uri),
    writeBytes: async (uri, bytes) => void contents.set(uri, bytes),
    readBase64: async (uri) => btoa(String.fromCharCode(...read(uri))),
    writeBase64: async (uri, base64) =>
      void contents.set(
        uri,
        Uint8Array.from(atob(base64), (character) => character.charCodeAt(0)),
      ),
    async create(uri) {
      // Unlike the writing methods, which replace what is there, this refuses an address that is
      // taken.
      if (contents.has(uri)) throw new Error(`There is a file ${uri} already.`);
      contents.set(uri, new Uint8Array());
    },
    copy: async (from, to) => void contents.set(to, read(from)),
    async move(from, to) {
      contents.set(to, read(from));
      contents.delete(from);
    },
    delete: async (uri) => void contents.delete(uri),
    saveToPickedFolder: async () => null,
  };
}
