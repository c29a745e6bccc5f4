/** A line of a card, in the look that its meaning has. */
export interface StatusLine {
  tone: 'success' | 'warning' | 'error' | 'body' | 'muted' | 'quiet';
  text: string;
}

const inTone =
  (tone: StatusLine['tone']) =>
  (text: string): StatusLine => ({ tone, text });

export const success = inTone('success');
export const warning = inTone('warning');
export const failure = inTone('error');
export const body = inTone('body');
export const muted = inTone('muted');
/** Fingerprints, which are rarely read. */
export const quiet = inTone('quiet');
