/*
 * Holds the Markdown pages in `docs` against the code. File names and the words of the code are
 * gathered once, on loading, from the root and the listed folders; the test then looks up what
 * each page names and lists, with its page, whatever isn't found.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { expect, test } from 'vitest';

const FOLDERS = ['src', 'scripts', 'bench', 'e2e', 'local-server', 'public'];
const files = [
  ...readdirSync('.'),
  ...FOLDERS.flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
  ),
];
const code = files.filter((file) => /\.(?:tsx?|m?js|json)$/.test(file));
const words = new Set(code.flatMap((file) => readFileSync(file, 'utf8').match(/\w+/g) ?? []));
const names = new Set(files.map((file) => basename(file)));

/** What a page names of the code: files, and whatever has a name there. Commands, patterns and examples say more than that. */
const namedIn = (page: string) =>
  [...page.replace(/^```tsx?$.*?^```$/gms, '').matchAll(/`([\w/.-]+)`|^([\w-]+\.ts) /gm)].map(
    (match) => match[1] ?? match[2] ?? '',
  );

/**
 * `document/parts.ts` needs a file whose path ends in just that, from a slash on; `store.open`
 * only needs both words somewhere in the code.
 */
const isThere = (name: string) =>
  /\.\w+$/.test(name) && names.has(basename(name))
    ? files.some((file) => `/${file}`.endsWith(`/${name}`))
    : name.endsWith('/')
      ? files.some((file) => `/${file}`.includes(`/${name}`))
      : name.split('.').every((word) => words.has(word));

test('the pages on how the app is built name only what is there', () => {
  const pages = readdirSync('docs').filter((name) => name.endsWith('.md'));
  const gone = pages.flatMap((page) =>
    namedIn(readFileSync(join('docs', page), 'utf8'))
      .filter((name) => !/^x\.|^test-results/.test(name) && !isThere(name))
      .map((name) => `${page}: ${name}`),
  );
  expect(gone).toEqual([]);
});
