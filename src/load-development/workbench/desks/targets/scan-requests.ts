/** The menu can ask for a scan before the workbench is open. Each wish has its number, and is met once. */
export const nextLinkedTargetQrScanRequest = (previous: number): number =>
  Math.max(0, Math.trunc(previous)) + 1;

export const shouldConsumeLinkedTargetQrScanRequest = (
  request: number,
  lastConsumed: number,
  ready: boolean,
): boolean => ready && request > 0 && request !== lastConsumed;
