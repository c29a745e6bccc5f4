import { Asset } from 'expo-asset';
import logo from '../../assets/tallowvane-logo.png';

/** Puts the app's logo where it can be read as a file; gives its address. */
export type LogoFile = () => Promise<string | null>;

export const logoFile: LogoFile = async () => {
  // The registered description counts as loaded although it points into the app's package, where no file can be read.
  const { name, type, hash, uri, width, height } = Asset.fromModule(logo as number);
  const { localUri } = await new Asset({ name, type, hash, uri, width, height }).downloadAsync();
  return localUri;
};
