/**
 * Two ink colours as hex strings, a dark and a paler.
 */
export const INK = '#10263e';
export const MUTED = '#587288';
