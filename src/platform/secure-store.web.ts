import type { SecureStore } from './secure-store';

interface SealedText {
  nonce: Uint8Array<ArrayBuffer>;
  sealed: ArrayBuffer;
}

function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open('secure-store', 1);
    request.onupgradeneeded = () => {
      request.result.createObjectStore('keys');
      request.result.createObjectStore('texts');
    };
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

async function request<Value>(
  storeName: 'keys' | 'texts',
  mode: IDBTransactionMode,
  make: (store: IDBObjectStore) => IDBRequest<Value>,
): Promise<Value> {
  const database = await openDatabase();
  try {
    const transaction = database.transaction(storeName, mode);
    const made = make(transaction.objectStore(storeName));
    await new Promise((resolve, reject) => {
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
    return made.result;
  } finally {
    database.close();
  }
}

const storedKey = () => request<CryptoKey | undefined>('keys', 'readonly', (keys) => keys.get('key'));

let keyAskedFor: Promise<CryptoKey> | null = null;

/** The browser lets scripts use this key, but never read it. Who asks at the same time as others shares their answer. */
function encryptionKey(): Promise<CryptoKey> {
  keyAskedFor ??= findKey().finally(() => {
    keyAskedFor = null;
  });
  return keyAskedFor;
}

async function findKey(): Promise<CryptoKey> {
  const stored = await storedKey();
  if (stored) return stored;
  const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  try {
    await request('keys', 'readwrite', (keys) => keys.add(fresh, 'key'));
    return fresh;
  } catch (error) {
    // Another call may have stored one meanwhile, and that one counts.
    const earlier = await storedKey();
    if (!earlier) throw error;
    return earlier;
  }
}

/** A text can't be moved to another name: it only opens under its own. */
const cipher = (name: string, nonce: Uint8Array<ArrayBuffer>) => ({
  name: 'AES-GCM',
  iv: nonce,
  additionalData: new TextEncoder().encode(name),
});

export const secureStore: SecureStore = {
  async get(name) {
    const stored = await request<SealedText | undefined>('texts', 'readonly', (texts) => texts.get(name));
    if (!stored) return null;
    const bytes = await crypto.subtle.decrypt(
      cipher(name, stored.nonce),
      await encryptionKey(),
      stored.sealed,
    );
    return new TextDecoder().decode(bytes);
  },
  async set(name, text) {
    const nonce = crypto.getRandomValues(new Uint8Array(12));
    const bytes = new TextEncoder().encode(text);
    const sealed = await crypto.subtle.encrypt(cipher(name, nonce), await encryptionKey(), bytes);
    await request('texts', 'readwrite', (texts) => texts.put({ nonce, sealed } satisfies SealedText, name));
  },
  async delete(name) {
    await request('texts', 'readwrite', (texts) => texts.delete(name));
  },
};
