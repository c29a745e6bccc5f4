import { deleteItemAsync, getItemAsync, setItemAsync } from 'expo-secure-store';

/** Short secrets, encrypted with a key that never leaves the device. */
export interface SecureStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
}

/** The phone's store refuses other characters, but account ids inside keys may hold them. */
const allowedKey = (key: string) =>
  key.replace(/[^\w.-]/g, (character) => `_${character.charCodeAt(0).toString(16).padStart(4, '0')}`);

export const secureStore: SecureStore = {
  get: (key) => getItemAsync(allowedKey(key)),
  set: (key, value) => setItemAsync(allowedKey(key), value),
  delete: (key) => deleteItemAsync(allowedKey(key)),
};
