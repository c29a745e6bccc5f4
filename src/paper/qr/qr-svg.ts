import { DARK, SIZE } from './modules';
import { qrModules } from './symbol';

const QUIET = 4;
const SIDE = SIZE + 2 * QUIET;

/**
 * The code for a payload of at most 17 bytes, as a drawing without a size of its own: callers put position and size
 * into its opening tag, and may replace its label.
 */
export function compactTemplateQrSvg(payload: string): string {
  let squares = '';
  qrModules(payload).forEach((module, index) => {
    if (module !== DARK) return;
    const [column, row] = [index % SIZE, Math.floor(index / SIZE)];
    squares += `<path d="M${column + QUIET} ${row + QUIET}h1v1h-1z"/>`;
  });
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${SIDE} ${SIDE}" role="img" aria-label="Template QR code">` +
    `<rect width="${SIDE}" height="${SIDE}" fill="#fff"/><g fill="#10263e">${squares}</g></svg>`
  );
}
