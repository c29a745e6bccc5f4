/*
 * Derives what the app says about a scanned Bluetooth device from the name it advertises: its
 * vendor label, its button text and, for some vendors, a refusal to connect. The lookups go
 * through one ordered table, where the first matching pattern wins. A scan result becomes a plain
 * record holding just the vendor's name, so the refusal and the button text are looked up again
 * from the device name when they are needed.
 */
import type { Notice } from '../../core/asking';

/** One device of the last scan. */
export interface ScannedBleDevice {
  id: string;
  name: string;
  rssi: number | null;
  /** As its name tells. */
  vendor: string;
}

interface Vendor {
  name: string;
  inName: RegExp;
  /** What its button says. */
  connect: string;
  /** Why the app connects to none of its devices. */
  refusal?: Notice;
}

const LOCKED = 'DIRECT BLE LOCKED';

/** The first whose words stand in a device's name counts. */
const VENDORS: readonly Vendor[] = [
  { name: 'Kestrel', inName: /kestrel/i, connect: 'CONNECT SENSOR' },
  {
    name: 'LabRadar (protocol unavailable)',
    inName: /labradar/i,
    connect: LOCKED,
    refusal: {
      title: 'LabRadar direct Bluetooth is not enabled',
      message:
        'TallowVane will not guess the LabRadar LX private BLE protocol. Legacy orange-unit Report/Track export import remains available; LX stays locked until a genuine export or documented vendor interface exists.',
    },
  },
  {
    name: 'Garmin Xero',
    inName: /garmin|xero/i,
    connect: LOCKED,
    refusal: {
      title: 'Garmin direct Bluetooth is not enabled',
      message:
        'TallowVane will not guess a private Garmin protocol. Import the original ShotView CSV until a documented vendor interface is available.',
    },
  },
  { name: 'Other BLE', inName: /^/, connect: 'ENUMERATE (DIAGNOSTIC)' },
];

/**
 * The last pattern matches any string, so a vendor is found for every name and the `!` holds; that
 * entry must stay last. Order also settles names with two vendors in them: "Kestrel for LabRadar"
 * stops at Kestrel and can be connected.
 */
const vendorOf = (deviceName: string): Vendor => VENDORS.find(({ inName }) => inName.test(deviceName))!;

export function scannedBleDevice(device: {
  id: string;
  name: string | null;
  rssi: number | null;
}): ScannedBleDevice {
  // An empty name is replaced as well as null.
  const name = device.name || 'Unnamed BLE device';
  return { id: device.id, name, rssi: device.rssi, vendor: vendorOf(name).name };
}

export const connectionRefusal = ({ name }: ScannedBleDevice): Notice | undefined => vendorOf(name).refusal;

export const connectLabel = ({ id, name }: ScannedBleDevice, connectedDeviceId: string | null): string =>
  id === connectedDeviceId ? 'CONNECTED — DIAGNOSTIC CAPTURE' : vendorOf(name).connect;
