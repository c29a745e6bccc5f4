const FNV_OFFSET_BASIS = 2_166_136_261;
const FNV_PRIME = 16_777_619;

/** Seven digits and capital letters that stand for a text: FNV-1a with 32 bits, over its UTF-16 code units. */
export function checksum(text: string): string {
  let hash = FNV_OFFSET_BASIS;
  for (let at = 0; at < text.length; at += 1) hash = Math.imul(hash ^ text.charCodeAt(at), FNV_PRIME);
  return (hash >>> 0).toString(36).toUpperCase().padStart(7, '0');
}
