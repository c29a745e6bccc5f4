/** A part of a file name that every system takes. */
export const fileNamePart = (text: string, longest: number): string =>
  text
    .replace(/[^A-Za-z0-9_-]/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, longest);

/** A name from outside as that of one file, in whatever folder it is put; `otherwise` when nothing of it is left. */
export function safeFileName(name: string, longest = 120, otherwise = 'file'): string {
  const safe = name
    .replace(/[^A-Za-z0-9_.-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, longest);
  return /^\.*$/.test(safe) ? otherwise : safe;
}

const LONGEST_ENDING = 8;

/** What a file's name or address says of its kind, such as "pdf"; `otherwise` when it says nothing. */
export function fileEnding(name: string, otherwise: string): string {
  const [address = ''] = name.split(/[?#]/);
  const ending = (address.split('.').at(-1) ?? '').toLowerCase().replace(/[^a-z0-9]/g, '');
  if (ending === 'jpeg') return 'jpg';
  return ending && ending.length <= LONGEST_ENDING ? ending : otherwise;
}
