/** An app on the phone opens by itself. */
export const opensOffline = true;
