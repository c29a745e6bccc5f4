/** Whose records the tests keep. */
export const ACCOUNT = 'account-1';
