/** A part of a file name that every system takes. */
export const fileNamePart = (text: string, longest: number): string =>
  text
    .replace(/[^A-Za-z0-9_-]/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, longest);
