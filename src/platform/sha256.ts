import { CryptoDigestAlgorithm, digest } from 'expo-crypto';

/** The digest of a long file, in hexadecimal digits, by the platform's own engine: the screen goes on answering. */
export type Sha256 = (bytes: Uint8Array) => Promise<string>;

export const sha256: Sha256 = async (bytes) => {
  const value = await digest(CryptoDigestAlgorithm.SHA256, bytes as Uint8Array<ArrayBuffer>);
  return Array.from(new Uint8Array(value), (byte) => byte.toString(16).padStart(2, '0')).join('');
};
