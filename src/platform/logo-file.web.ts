/*
 * Fetches the bundled logo and writes it into the cache folder, so that it has a file's address as
 * on the phone.
 */
import { Asset } from 'expo-asset';
import logo from '../../assets/tallowvane-logo.png';
import { files } from './files';
import type { LogoFile } from './logo-file';

export const logoFile: LogoFile = async () => {
  const reply = await fetch(Asset.fromModule(logo as number).uri);
  // Null stands for an error status only; a lost connection rejects.
  if (!reply.ok) return null;
  const address = `${files.cache}tallowvane-logo.png`;
  await files.writeBytes(address, new Uint8Array(await reply.arrayBuffer()));
  return address;
};
