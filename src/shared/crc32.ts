const TABLE = Int32Array.from({ length: 256 }, (_, byte) => {
  let remainder = byte;
  for (let bit = 0; bit < 8; bit += 1) {
    remainder = remainder & 1 ? (remainder >>> 1) ^ 0xedb88320 : remainder >>> 1;
  }
  return remainder;
});

/** The checksum that archives keep of their files; that of all `before` goes on with these bytes. */
export function crc32(bytes: Uint8Array, before = 0): number {
  let checksum = ~before;
  for (let i = 0; i < bytes.length; i += 1) {
    checksum = TABLE[(checksum ^ bytes[i]!) & 0xff]! ^ (checksum >>> 8);
  }
  return ~checksum >>> 0;
}
