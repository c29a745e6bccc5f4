/*
 * Drives the device scanning and connecting code against a simulated phone, with a radio whose
 * events the tests trigger by hand. Scans, connections, values and losses happen when a test calls
 * the matching function on `radio`, and twelve-second waits pass on a simulated clock. Assertions
 * read the state store, the dialogs shown, the requests sent and the captures kept in the
 * document.
 */
import { expect, test } from 'vitest';
import { createCore } from '../../core/core';
import type { Bluetooth, BluetoothDevice } from '../../platform/bluetooth';
import type { Databases } from '../../platform/database';
import type { Http } from '../../platform/http';
import { testPlatform } from '../../testing/test-platform';
import { scannedBleDevice } from './ble-device';
import { createDevices } from './devices';

/**
 * Waits one turn of the real event loop, so that promise callbacks already queued have run. It
 * does not move the simulated clock; `time.pass` does that.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const meter: BluetoothDevice = { id: 'meter-1', name: 'KESTREL 5700', rssi: -61 };

/** A phone with a wind meter near by, which has six services and tells its wind by itself. */
function atTheRange() {
  const sent: { deviceId: string }[] = [];
  // Records the parsed body and answers with status 500, so the tests judge what was sent and not
  // what came back.
  const http: Http = async (_address, { body } = {}) => {
    sent.push(JSON.parse(String(body)));
    return new Response('', { status: 500 });
  };
  const phone = testPlatform({ databases: {} as Databases, http });
  // The functions here do nothing until a scan or a connection puts its own callbacks in their
  // place; calling `tell` before a device is followed, for instance, reaches nobody.
  const radio = {
    isAllowed: true,
    isOpen: false,
    found: (_: BluetoothDevice) => {},
    breakOff: (_: Error) => {},
    lose: () => {},
    tell: (_valueBase64: string) => {},
    connect: async () => {},
  };
  phone.platform.bluetooth = {
    requestBlePermissions: async () => radio.isAllowed,
    async scan(found) {
      radio.found = found;
      let stop = () => {};
      // A scan ends in one of two ways: `stop` resolves the promise, as the timer does, and
      // `breakOff` rejects it, as a failing radio would.
      const ended = new Promise<void>((resolve, reject) => {
        stop = resolve;
        radio.breakOff = reject;
      });
      return { ended, stop };
    },
    async connect() {
      // Awaited before the connection counts as open, so that a test can replace it to make
      // connecting fail or hang.
      await radio.connect();
      radio.isOpen = true;
      const wind = {
        uuid: 'wind',
        notifies: true,
        // Keeps the listener, so that a later `radio.tell` delivers a value as the device would.
        async follow(heard: typeof radio.tell) {
          radio.tell = heard;
        },
      };
      const name = {
        uuid: 'name',
        notifies: false,
        // Following this one would fail the whole connection, so a successful connect also proves
        // that characteristics which do not notify are passed over.
        follow: () => Promise.reject(new Error('It tells nothing.')),
      };
      // Six services are two more than the status line names, which lets the test see that `e` and
      // `f` are left out. Just the first has characteristics, one of which notifies: hence "1
      // notification channel(s)" beside "2 characteristic(s)".
      return {
        services: ['a', 'b', 'c', 'd', 'e', 'f'].map((uuid) => ({
          uuid: `0000181${uuid}-0000-1000`,
          characteristics: uuid === 'a' ? [wind, name] : [],
        })),
        lost: new Promise<void>((resolve) => {
          radio.lose = resolve;
        }),
        async close() {
          radio.isOpen = false;
        },
      };
    },
    release: async () => {},
  } satisfies Bluetooth;
  const core = createCore(phone.platform);
  return { ...phone, core, radio, sent, ...createDevices(core) };
}

// The second row has two vendors in its name and goes to the one listed first. The null name
// becomes "Unnamed BLE device", which fits just the catch-all entry.
test.each([
  ['XERO C1 PRO', 'Garmin Xero'],
  ['Kestrel for LabRadar', 'Kestrel'],
  ['my labradar', 'LabRadar (protocol unavailable)'],
  [null, 'Other BLE'],
])('a device called %j is labelled %j', (name, vendor) => {
  expect(scannedBleDevice({ id: '1', name, rssi: null }).vendor).toBe(vendor);
});

test('a scan lists each device once, and ends after twelve seconds', async () => {
  const { scanBluetooth, state, radio, time } = atTheRange();
  void scanBluetooth();
  await settled();
  radio.found(meter);
  // The same id again with a stronger signal: the first sighting stays, so -61 is expected below
  // and not -40.
  radio.found({ ...meter, rssi: -40 });
  radio.found({ id: '2', name: null, rssi: null });
  // One millisecond short of the limit of 12,000, to pin down the exact moment at which the scan
  // ends.
  time.pass(11_999);
  await settled();
  expect(state.getState().bleScanning).toBe(true);
  time.pass(1);
  await settled();
  expect(state.getState()).toMatchObject({
    bleScanning: false,
    bleDevices: [{ rssi: -61 }, { name: 'Unnamed BLE device' }],
    deviceStatusText: 'Scan finished. Select a device to enumerate its services.',
  });
});

test('a scan that may not begin, or breaks off, says why', async () => {
  const { scanBluetooth, state, radio, shown, time } = atTheRange();
  radio.isAllowed = false;
  await scanBluetooth();
  expect(shown).toMatchObject([
    { title: 'Bluetooth unavailable', message: 'Bluetooth permission was not granted.' },
  ]);
  radio.isAllowed = true;
  void scanBluetooth();
  await settled();
  radio.breakOff(new Error('Bluetooth was switched off.'));
  await settled();
  // Passing the full scan time after the break shows that the reason stays on the status line and
  // is not replaced by "Scan finished".
  time.pass(12_000);
  expect(state.getState()).toMatchObject({
    bleScanning: false,
    deviceStatusText: 'Bluetooth was switched off.',
  });
});

test('what a connected device tells is kept, and sent while the server can be reached', async () => {
  const { scanBluetooth, connectBluetooth, disconnectBluetooth, state, radio, core, sent, time } =
    atTheRange();
  const captures = () => core.documents.latest().deviceCaptures;
  // The record starts full, so the two samples captured below must push out two older ones for the
  // length to stay at 500.
  const older = Array.from({ length: 500 }, (_, id) => ({ id, capturedAt: '2026-01-01T00:00:00.000Z' }));
  core.documents.update((document) => ({ ...document, deviceCaptures: older }));
  void scanBluetooth();
  await settled();
  // Connecting while the scan still runs must stop it. The twelve seconds passed afterwards show
  // that the abandoned scan does not write its own ending over the connection's status.
  await connectBluetooth(scannedBleDevice(meter));
  time.pass(12_000);
  expect(state.getState()).toMatchObject({
    bleScanning: false,
    connectedDeviceId: 'meter-1',
    deviceStatusText:
      'Connected to KESTREL 5700. Monitoring 1 notification channel(s). 0000181a: 2 characteristic(s); 0000181b: 0 characteristic(s); 0000181c: 0 characteristic(s); 0000181d: 0 characteristic(s)',
  });

  // No server has been heard yet, so this sample is kept in the document but not sent. After
  // `serverHeard` the next one is both kept and sent, and the first is not sent after it.
  radio.tell('AQID');
  expect(sent).toEqual([]);
  core.session.happened({ type: 'serverHeard' });
  radio.tell('BAUG');
  await settled();
  expect(sent).toMatchObject([
    { deviceId: 'meter-1', name: 'KESTREL 5700', status: 'capturing', sample: { valueBase64: 'BAUG' } },
  ]);
  expect(captures()).toHaveLength(500);
  expect(captures().slice(-2)).toMatchObject([
    { characteristicUuid: 'wind', valueBase64: 'AQID' },
    { serviceUuid: '0000181a-0000-1000', valueBase64: 'BAUG' },
  ]);

  // Nothing is awaited between the call and the checks: closing is begun and the state is changed
  // before `disconnectBluetooth` returns.
  disconnectBluetooth();
  expect(radio.isOpen).toBe(false);
  expect(state.getState()).toMatchObject({
    connectedDeviceId: null,
    deviceStatusText: 'Device disconnected.',
  });
});

test('a device that fails, or goes away, is no longer called connected', async () => {
  const { connectBluetooth, state, radio, shown } = atTheRange();
  radio.connect = () => Promise.reject(new Error('It did not answer.'));
  await connectBluetooth(scannedBleDevice(meter));
  expect(state.getState()).toMatchObject({ deviceStatusText: 'Connection failed.' });
  expect(shown).toMatchObject([{ title: 'Device connection failed', message: 'It did not answer.' }]);

  // The failed attempt must leave the way free for another: had it left the device marked as
  // connected or the attempt as running, this second connect would be ignored.
  radio.connect = async () => {};
  await connectBluetooth(scannedBleDevice(meter));
  radio.lose();
  await settled();
  expect(state.getState()).toMatchObject({
    connectedDeviceId: null,
    deviceStatusText: expect.stringContaining('out of reach'),
  });
});

test('a chronograph whose protocol is private is refused before anything else happens', async () => {
  const { connectBluetooth, state, shown } = atTheRange();
  const before = state.getState();
  await connectBluetooth(scannedBleDevice({ id: '3', name: 'Garmin', rssi: null }));
  expect(shown).toMatchObject([{ title: 'Garmin direct Bluetooth is not enabled' }]);
  // Compares identity, not content: a state update of any kind would have put a new object in the
  // store.
  expect(state.getState()).toBe(before);
});

test('the next account hears nothing of a device that this one was connecting to', async () => {
  const { connectBluetooth, watch, state, radio, core } = atTheRange();
  // Without this call nothing listens for account changes, and the sign-out below would not end
  // the attempt.
  watch();
  core.session.happened({ type: 'identified', accountId: 'first' });
  let answer = () => {};
  // Holds the connection open-ended until `answer` is called, so that the sign-out falls in the
  // middle of connecting.
  radio.connect = () =>
    new Promise<void>((resolve) => {
      answer = resolve;
    });
  const connecting = connectBluetooth(scannedBleDevice(meter));
  core.session.happened({ type: 'signedOut' });
  // The device answers after the sign-out. The connection that comes out of it belongs to nobody
  // and has to be closed at once, without being shown as connected.
  answer();
  await connecting;
  expect(radio.isOpen).toBe(false);
  expect(state.getState().connectedDeviceId).toBeNull();
});
