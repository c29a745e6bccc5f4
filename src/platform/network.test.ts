import { expect, onTestFinished, test, vi } from 'vitest';

test('an app that was opened without a network hears of its return, and of no other change', async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  vi.stubGlobal('__DEV__', true);
  // Here Expo looks for a phone's own capabilities only within a page that a phone shows.
  vi.stubGlobal('ExpoDomWebView', {});
  let tell = (_: { isConnected: boolean }) => {};
  const addListener = (_: string, listener: typeof tell) => {
    tell = listener;
    return { remove() {} };
  };
  await import('expo-modules-core');
  Object.assign(Reflect.get(globalThis, 'expo').modules, { ExpoNetwork: { addListener } });
  // @ts-expect-error Without its ending, the browser's form would be taken.
  const { network } = await import('./network.ts');
  const heard = vi.fn();
  network.onReturn(heard);
  const timesHeard = [true, true, false, true].map((isConnected) => {
    tell({ isConnected });
    return heard.mock.calls.length;
  });
  expect(timesHeard).toEqual([1, 1, 1, 2]);
});
