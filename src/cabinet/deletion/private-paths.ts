import { compareText } from '../../shared/text-order';

/** A folder that belongs to the app alone. */
export interface PrivateRoot {
  /** Ends in a slash. */
  path: string;
  uri: string;
}

/**
 * What the app keeps in its own folders and no record of the cabinet may take along: the database, and the files
 * of load development, whose records lie in the database and not in the document.
 */
const KEPT_NAMES =
  /^(?:sqlite|quenlark\.db.*|.*load-development.*|quenlark-connected-media|tallowvane-(?:load|offline-plan)-targets-.*)$/i;

/** The path that a "file://" address names; null for anything that might lead elsewhere than it seems. */
export function privatePath(address: string): string | null {
  const text = address.trim();
  if (!/^file:\/\/\//i.test(text) || /[?#]/.test(text)) return null;
  const path = decoded(text.slice('file://'.length))?.replaceAll('\\', '/');
  if (!path || path.includes('\0') || path.split('/').some((name) => name === '.' || name === '..'))
    return null;
  return path.replace(/\/{2,}/g, '/');
}

function decoded(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}

/**
 * The paths that a stored address may mean. Read as generously as `privatePath` is strict: a file in use must be
 * recognised however its address was written.
 */
export function pathsMeant(address: string): string[] {
  const path = address.trim().replace(/^file:(?:\/\/[^/\\]*)?/i, '');
  return [path, path.replace(/[?#].*$/s, '')].map((spelled) => {
    const names: string[] = [];
    for (const name of (decoded(spelled) ?? spelled).split(/[/\\]/)) {
      if (name === '..') names.pop();
      else if (name && name !== '.') names.push(name);
    }
    return `/${names.join('/')}`;
  });
}

export function normalizedPrivateRoots(uris: readonly string[]): PrivateRoot[] {
  const paths = uris.map((uri) => {
    const path = privatePath(uri);
    if (!path || path === '/') {
      throw new Error('An app-private cleanup root is invalid or dangerously broad.');
    }
    return path.endsWith('/') ? path : `${path}/`;
  });
  return [...new Set(paths)].sort(compareText).map((path) => ({ path, uri: `file://${path}` }));
}

/** The root that holds the file; none for a folder, and for what the app keeps there itself. */
export function rootOf(path: string, roots: readonly PrivateRoot[]): PrivateRoot | undefined {
  const root = roots.find((candidate) => path.startsWith(candidate.path));
  const names = path.slice(root?.path.length).split('/');
  return names.every((name) => name && !KEPT_NAMES.test(name)) ? root : undefined;
}
