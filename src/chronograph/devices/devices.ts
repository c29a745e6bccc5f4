/*
 * Scans for Bluetooth devices, keeps at most one connected, and hands each value it sends to the
 * capture code. Scanning and connecting each have a run that can be cancelled: after every wait
 * the code asks whether its run is still the latest, and if not, it leaves the state alone and
 * closes or stops what it had just opened. Connecting stops a running scan first. The store holds
 * what is shown, while the scan and connection handles stay private here.
 */
import { createStore } from 'zustand/vanilla';
import { createBusy } from '../../core/busy';
import type { Core } from '../../core/core';
import type { BluetoothConnection, BluetoothScan } from '../../platform/bluetooth';
import { errorText } from '../../shared/error-text';
import { latestRun } from '../../shared/latest-run';
import { connectionRefusal, type ScannedBleDevice, scannedBleDevice } from './ble-device';
import { captureBleSample } from './device-samples';

const SCAN_MS = 12_000;
/** How many services the status line names. */
const NAMED_SERVICES = 4;

interface DevicesState {
  bleDevices: readonly ScannedBleDevice[];
  bleScanning: boolean;
  connectedDeviceId: string | null;
  /** What the last step came to. */
  deviceStatusText: string;
}

export type DevicesCore = Pick<Core, 'documents' | 'session' | 'request' | 'working'> & {
  platform: Pick<Core['platform'], 'bluetooth' | 'dialogs' | 'timers'>;
};

/** Looks at Bluetooth devices for diagnosis only: what they send is kept as it comes. */
export function createDevices(core: DevicesCore) {
  const { session, platform } = core;
  const { bluetooth, dialogs, timers } = platform;
  const state = createStore<DevicesState>(() => ({
    bleDevices: [],
    bleScanning: false,
    connectedDeviceId: null,
    deviceStatusText: 'No device connected.',
  }));
  const scans = latestRun();
  const connections = latestRun();
  const connecting = createBusy(core.working);
  let scan: BluetoothScan | null = null;
  let connection: BluetoothConnection | null = null;

  // The cancelled run may no longer touch the state, so the scanning flag is cleared here. The
  // handle of a finished scan is kept, so `stop` may be called again on a scan that has ended.
  function stopScan(): void {
    scans.cancel();
    scan?.stop();
    state.setState({ bleScanning: false });
  }

  // The first sighting stands: a device found at -61 and again at -40 stays listed at -61.
  function add(device: ScannedBleDevice): void {
    state.setState(({ bleDevices }) =>
      bleDevices.some(({ id }) => id === device.id) ? {} : { bleDevices: [...bleDevices, device] },
    );
  }

  async function startScan(): Promise<BluetoothScan> {
    if (!(await bluetooth.requestBlePermissions())) throw new Error('Bluetooth permission was not granted.');
    // Cleared after permission is given, so a refusal leaves the devices of the former scan
    // listed.
    state.setState({ bleDevices: [] });
    return bluetooth.scan((found) => add(scannedBleDevice(found)));
  }

  async function scanBluetooth(): Promise<void> {
    if (state.getState().bleScanning) return;
    const { isLatest } = scans.begin();
    const show = (change: Partial<DevicesState>) => {
      if (isLatest()) state.setState(change);
    };
    // Set before anything is awaited, so a second call during the permission request is turned
    // away by the check above.
    show({ bleScanning: true });
    let started: BluetoothScan;
    try {
      started = await startScan();
    } catch (error) {
      show({ bleScanning: false });
      dialogs.show({ title: 'Bluetooth unavailable', message: errorText(error, 'BLE could not start.') });
      return;
    }
    // Cancelled while it was starting: `stopScan` had no handle for this scan yet, so it is
    // stopped here.
    if (!isLatest()) return started.stop();
    scan = started;
    show({ deviceStatusText: 'Scanning for supported sensors and diagnostic BLE advertisements...' });
    const stopTimer = timers.after(SCAN_MS, started.stop);
    // Both outcomes become a text, so a scan that breaks off ends like a finished one, with its
    // reason on the status line and no dialog.
    const deviceStatusText = await started.ended.then(
      () => 'Scan finished. Select a device to enumerate its services.',
      (error) => errorText(error, String(error)),
    );
    // A scan that ended early would otherwise leave its timer running.
    stopTimer();
    show({ bleScanning: false, deviceStatusText });
  }

  /** Follows all that the device offers to tell by itself; gives what the status line says of it. */
  async function followAll(device: ScannedBleDevice, { services }: BluetoothConnection): Promise<string> {
    let channels = 0;
    for (const { uuid, characteristics } of services) {
      for (const characteristic of characteristics) {
        if (!characteristic.notifies) continue;
        // Followed one after another. If one fails, the error reaches `connect`, which gives up
        // the whole connection.
        await characteristic.follow((value) =>
          captureBleSample(core, device, uuid, characteristic.uuid, value),
        );
        channels += 1;
      }
    }
    const notes = services
      .slice(0, NAMED_SERVICES)
      .map(({ uuid, characteristics }) => `${uuid.slice(0, 8)}: ${characteristics.length} characteristic(s)`);
    return `Connected to ${device.name}. Monitoring ${channels} notification channel(s). ${notes.join('; ')}`;
  }

  async function connectBluetooth(device: ScannedBleDevice): Promise<void> {
    const refusal = connectionRefusal(device);
    if (refusal) return dialogs.show(refusal);
    // One connection at a time: a call during an attempt or while connected is ignored, without
    // stopping a scan.
    if (connecting.getState() !== null || state.getState().connectedDeviceId) return;
    stopScan();
    await connecting.run('Working...', () => connect(device));
  }

  async function connect(device: ScannedBleDevice): Promise<void> {
    const { isLatest } = connections.begin();
    state.setState({ deviceStatusText: `Connecting to ${device.name}...` });
    try {
      const opened = await bluetooth.connect(device.id);
      // Whoever ended the attempt during the wait had no connection to close yet, so it is closed
      // here.
      if (!isLatest()) return void opened.close();
      // Kept before the channels are followed, so that a disconnect in the middle of that can
      // close it.
      connection = opened;
      const deviceStatusText = await followAll(device, opened);
      if (!isLatest()) return;
      state.setState({ connectedDeviceId: device.id, deviceStatusText });
      // The check keeps the loss of a former connection from ending a newer one, and from
      // replacing the text of a deliberate disconnect.
      void opened.lost.then(() => {
        if (isLatest()) end(`${device.name} ended the connection or is out of reach.`);
      });
    } catch (error) {
      if (!isLatest()) return;
      // Also closes a connection that opened but whose channels could not be followed.
      end('Connection failed.');
      dialogs.show({
        title: 'Device connection failed',
        message: errorText(error, 'Unable to connect.'),
      });
    }
  }

  /** What was followed ends with the connection. */
  function end(deviceStatusText: string): void {
    // Cancelling makes any step still waiting stale. A failure to close is ignored, as the device
    // counts as disconnected either way.
    connections.cancel();
    connection?.close().catch(() => {});
    connection = null;
    state.setState({ connectedDeviceId: null, deviceStatusText });
  }

  function disconnectBluetooth(): void {
    // Ends an attempt still under way too; with neither, the status text stays as it was.
    if (connecting.getState() !== null || state.getState().connectedDeviceId) end('Device disconnected.');
  }

  return {
    state,
    connecting,
    scanBluetooth,
    connectBluetooth,
    disconnectBluetooth,

    /** Devices belong to the account that connected them, and to the app while it runs. */
    watch(): () => void {
      // The function returned undoes this first, then ends scan and connection before the radio is
      // released. Closing is begun but not awaited.
      const unsubscribe = session.onAccountChange(disconnectBluetooth);
      return () => {
        unsubscribe();
        stopScan();
        disconnectBluetooth();
        void bluetooth.release();
      };
    },
  };
}
