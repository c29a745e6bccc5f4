import { nowMs } from '../shared/times';
import type { Position, PositionFix } from './position';

const FAILURES: Record<number, string> = {
  1: 'The browser was not allowed to give the position.',
  2: 'The position could not be found.',
  3: 'Finding the position took too long.',
};

/** The fix that came with the answer to the browser's question is still good for the first use. */
const FRESH_MS = 10_000;

function fix(): Promise<PositionFix> {
  return new Promise((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, altitude, accuracy, altitudeAccuracy }, timestamp }) =>
        resolve({
          latitude,
          longitude,
          altitude,
          accuracy,
          altitudeAccuracy,
          // It goes by the clock of the device.
          timestampMs: timestamp + nowMs() - Date.now(),
          mocked: false,
        }),
      ({ code }) => reject(new Error(FAILURES[code])),
      { enableHighAccuracy: true, maximumAge: FRESH_MS },
    ),
  );
}

async function permission() {
  const { state } = await navigator.permissions.query({ name: 'geolocation' });
  return { granted: state === 'granted', canAskAgain: state !== 'denied' };
}

export const position: Position = {
  servicesEnabled: async () => 'geolocation' in navigator,
  permission,
  async requestPermission() {
    // Browsers ask when a position is wanted, and only then.
    const granted = await fix().then(
      () => true,
      () => false,
    );
    return granted ? { granted, canAskAgain: true } : permission();
  },
  fix,
};
