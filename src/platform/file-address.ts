function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

const isPlainName = (name: string) => name !== '.' && name !== '..' && !/[/\\]/.test(name);

/** The folders and the name behind a "file://" address; fails for one outside the app's two folders. */
export function filePath(address: string): string[] {
  const [, path = ''] = /^file:\/\/\/((?:documents|cache)(?:\/.*)?)$/s.exec(address) ?? [];
  const names = path.split('/').filter(Boolean).map(decoded);
  if (names.length === 0 || !names.every(isPlainName))
    throw new Error(`"${address}" is not one of the app's files.`);
  return names;
}
