/*
 * Checks that the control answers when its module is missing, throws or gives odd values. The
 * first test lets the search for the module fail; the second uses a module with a few methods,
 * some of which throw.
 */
import { expect, test, vi } from 'vitest';
import { createRangeMediaControl, type RangeMediaModule, SAFE_STATE } from './range-media-control';

test('without its module Range Mode is off, and says why', () => {
  const control = createRangeMediaControl(() => {
    throw new Error('Cannot find native module.');
  });
  expect(control.isAvailable()).toBe(false);
  expect(control.getDiagnostic()).toMatchObject({
    available: false,
    loadError: 'Cannot find native module.',
  });
  expect(control.arm()).toEqual({ ...SAFE_STATE, lastError: 'Cannot find native module.' });
  expect(control.listPendingCaptureJobs()).toEqual([]);
  expect(control.acknowledgeCaptureJob('job')).toBe(false);
  // Listening without a module still gives a function to stop with, and calling it does no harm.
  control.addStateListener(() => {})();
});

test('a failing call gives safe answers, and the next good one clears the failure', () => {
  const module = {
    getState: () => ({ ...SAFE_STATE, supported: true }),
    arm: () => {
      throw new Error('The service was refused.');
    },
    listPendingCaptureJobs: vi.fn(),
    reportCaptureJobFailure: () => {
      throw new Error();
    },
  };
  const control = createRangeMediaControl(() => module as unknown as RangeMediaModule);
  // Nothing of the module's own state is mixed in: `supported` is false here although `getState`
  // would say true.
  expect(control.arm()).toMatchObject({
    supported: false,
    diagnosticReason: 'native_call_failed',
    lastError: 'The service was refused.',
  });
  expect(control.reportCaptureJobFailure('job', '')).toBe(false);
  // The diagnostic asks for the state itself. That call succeeds, so the failure just before it is
  // cleared.
  expect(control.getDiagnostic()).toMatchObject({ available: true, callError: null });

  const pending = { jobId: 'a', status: 'PENDING_JS_UPLOAD' };
  // One job waits, one has another status and one is no job; the first alone may come through.
  module.listPendingCaptureJobs.mockReturnValueOnce([pending, { jobId: 'b', status: 'SENT' }, null]);
  expect(control.listPendingCaptureJobs()).toEqual([pending]);
  module.listPendingCaptureJobs.mockReturnValueOnce('nothing');
  expect(control.listPendingCaptureJobs()).toEqual([]);
});
