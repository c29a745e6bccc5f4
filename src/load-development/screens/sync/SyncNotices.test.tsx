import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { createLoadDevelopment } from '../../load-development';
import { createDevelopmentId } from '../../model/values/ids';
import { isLoadDevelopmentSyncConflictError } from '../../store/sync/conflict-error';
import { openedPlan } from '../testing/opened-plan';

// The replaced visualViewport is global and would otherwise reach the next test.
afterEach(() => void vi.unstubAllGlobals());

const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })));
/**
 * Matches the beginning only, because the number of fields follows it.
 */
const question = () => screen.queryByRole('button', { name: /^REVIEW DIFFERENCES/ });

/** A phone's screen, of which the keyboard takes the lower half. */
function screenWithKeyboard() {
  const viewport = Object.assign(new EventTarget(), { width: 412, height: 915 });
  vi.stubGlobal('visualViewport', viewport);
  return (isUp: boolean) =>
    act(async () => {
      // The height has to change before the event goes out, so that whoever listens reads the new
      // one.
      viewport.height = isUp ? 450 : 915;
      viewport.dispatchEvent(new Event('resize'));
    });
}

/** The plan was paused here and completed on another phone, and a pass has just ended at that. */
async function askAboutPlan({ core, workbench }: Awaited<ReturnType<typeof openedPlan>>) {
  const plan = workbench.place().plan!;
  const repository = workbench.repository();
  // The local change must be saved first: the other phone's version then meets a plan that differs
  // from it, and applying it ends in a conflict.
  await repository.savePlan({ ...plan, status: 'paused', updatedAt: '2030-01-01T00:00:00.000Z' });
  const theirs = { ...plan, status: 'complete', updatedAt: '2030-01-02T00:00:00.000Z' };
  const canonicalCommandId = createDevelopmentId('outbox');
  const end: unknown = await repository
    .applyRemoteProjection('development_plan', theirs, { canonicalCommandId })
    .catch((error) => error);
  // Anything but a conflict, a success included, means the situation was not set up, and ends the
  // test here.
  if (!isLoadDevelopmentSyncConflictError(end)) throw end;
  const { sync } = core.subject(createLoadDevelopment).getState()!;
  // Puts the question where a sync pass would leave it, without needing a connection.
  await act(async () => sync.setState({ conflict: end.conflict }));
}

test('while a plan holds unsaved changes, a question waits for no more than the keyboard, and goes once it is answered', async () => {
  const showKeyboard = screenWithKeyboard();
  const opened = await openedPlan({ isOffline: true });
  await press('Show FIXED RECIPE FOR THIS REVISION');
  const field = screen.getByLabelText<HTMLInputElement>('COAL (mm)');
  act(() => field.focus());
  await showKeyboard(true);
  await act(async () => void fireEvent.change(field, { target: { value: '71' } }));
  await askAboutPlan(opened);
  // The conflict is already in the store here; the keyboard alone holds the question back, as the
  // unsaved 71 is still there when it appears.
  expect(question()).toBeNull();
  await showKeyboard(false);
  expect(question()).toBeTruthy();

  // Whoever goes on typing keeps what stands above the field.
  await showKeyboard(true);
  // The keyboard is up again, yet the question can still be opened: having been shown once, it
  // doesn't hide for typing.
  await press(/^REVIEW DIFFERENCES/);
  await press('KEEP PHONE COPY');
  await act(() => vi.waitUntil(() => !question()));
  expect(screen.queryByRole('button', { name: 'USE SERVER COPY' })).toBeNull();
  await showKeyboard(false);
  // The keyboard going down is what let the question in before, so this shows that an answered one
  // doesn't come back.
  expect(question()).toBeNull();
  expect(field.value).toBe('71');
});

test('beside unsaved changes, the line about the server stays in its place and says what is true by now', async () => {
  const { core, connection } = await openedPlan({ isOffline: true });
  screen.getByText(/LOCAL WORKBENCH ACTIVE/);
  await press('Show FIXED RECIPE FOR THIS REVISION');
  fireEvent.change(screen.getByLabelText('COAL (mm)'), { target: { value: '71' } });
  // The connection is restored before the session hears of it, so that requests made in response
  // can succeed.
  connection.isLost = false;
  core.session.happened({ type: 'serverHeard' });
  // The unsaved 71 keeps the line from disappearing, so its text changes instead.
  await act(() => vi.waitUntil(() => screen.queryByText('CONNECTED AGAIN'), { timeout: 5000 }));
  expect(screen.queryByText(/LOCAL WORKBENCH ACTIVE/)).toBeNull();
});
