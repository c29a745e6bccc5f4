/** What was imported may have been given away again, and come back. */
export const withoutImportMark = (name: string): string => name.replace(/( \(imported( \d+)?\))+$/, '');

export const isImported = ({ name = '' }: { name?: string }): boolean => name !== withoutImportMark(name);
