/** As many characters as one call takes as its arguments. */
const PIECE_BYTES = 0x8000;

export function toBase64(bytes: Uint8Array): string {
  let characters = '';
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
    characters += String.fromCharCode(...bytes.subarray(at, at + PIECE_BYTES));
  }
  return btoa(characters);
}
