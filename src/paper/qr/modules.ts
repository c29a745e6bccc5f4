/** The dark (1) and light (0) squares of a symbol, row by row from the top left. */
export type Modules = Uint8Array;

export const SIZE = 21;
export const LIGHT = 0;
export const DARK = 1;

export const at = (row: number, column: number) => row * SIZE + column;
