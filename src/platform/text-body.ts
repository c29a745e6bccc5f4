/** What `http` sends for a long text, of which the parts are given. */
export type TextBody = (parts: readonly string[]) => Promise<string | Blob>;

/** React Native packs a body only where it is a single text. */
export const textBody: TextBody = async (parts) => parts.join('');
