import type { Files } from '../platform/files';
import type { LogoFile } from '../platform/logo-file';
import { holdsContent, isLocalFile } from './readable-file';

interface LogoPorts {
  files: Files;
  logoFile: LogoFile;
}

/** The app's logo as a text that stands inside a printed document. */
export async function materializeApprovedPrintLogoDataUri({ files, logoFile }: LogoPorts): Promise<string> {
  const uri = await logoFile();
  if (!isLocalFile(uri)) {
    throw new Error(
      'TallowVane could not prepare its approved print logo on this device. Retry the output action.',
    );
  }
  if (!(await holdsContent(files, uri))) {
    throw new Error(
      'TallowVane could not read its approved print logo on this device. Retry the output action.',
    );
  }
  const base64 = await files.readBase64(uri);
  if (!base64) throw new Error('The approved TallowVane print logo was empty.');
  return `data:image/png;base64,${base64}`;
}

/** Loads the logo once for everybody; after a failure the next caller tries again. */
export function createPrintLogo(ports: LogoPorts): () => Promise<string> {
  let held: Promise<string> | null = null;
  return () => {
    held ??= materializeApprovedPrintLogoDataUri(ports).catch((error) => {
      held = null;
      throw error;
    });
    return held;
  };
}
