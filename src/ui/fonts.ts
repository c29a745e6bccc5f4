/** Android's generic faces: every phone has them, nothing is shipped or loaded. */
export const fonts = { serif: 'serif', condensed: 'sans-serif-condensed', monospace: 'monospace' };
