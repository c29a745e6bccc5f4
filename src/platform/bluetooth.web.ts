import { toBase64 } from '../shared/base64';
import type { Bluetooth, BluetoothService } from './bluetooth';

// What the app uses of the browser's own Bluetooth, which TypeScript doesn't describe.

interface Central {
  getAvailability(): Promise<boolean>;
  /** Opens the browser's list of the devices near by, where the user picks one. */
  requestDevice(options: { acceptAllDevices: true; optionalServices: number[] }): Promise<Peripheral>;
}

interface Peripheral extends EventTarget {
  id: string;
  name?: string;
  gatt: {
    connect(): Promise<{ getPrimaryServices(): Promise<Service[]> }>;
    disconnect(): void;
  };
}

interface Service {
  uuid: string;
  getCharacteristics(): Promise<Characteristic[]>;
}

interface Characteristic extends EventTarget {
  uuid: string;
  properties: { notify: boolean; indicate: boolean };
  value?: DataView;
  startNotifications(): Promise<unknown>;
}

/** A page sees only the services that it names: these are the numbers of the standard ones. */
const STANDARD_SERVICES = Array.from({ length: 0x60 }, (_, i) => 0x1800 + i);

const picked = new Map<string, Peripheral>();

async function central(): Promise<Central> {
  const { bluetooth } = navigator as { bluetooth?: Central };
  if (!bluetooth) {
    throw new Error(
      'This browser cannot reach Bluetooth devices. Use TallowVane on an Android phone, or Chrome or Edge on a page with https.',
    );
  }
  if (await bluetooth.getAvailability()) return bluetooth;
  throw new Error('Bluetooth is switched off, or this computer has none.');
}

/** Browsers call it an error when there is nothing of what was asked for. */
async function found<Result>(asked: Promise<Result>): Promise<Result | null> {
  try {
    return await asked;
  } catch (error) {
    if ((error as DOMException).name === 'NotFoundError') return null;
    throw error;
  }
}

const bytesOf = ({ buffer, byteOffset, byteLength }: DataView): Uint8Array =>
  new Uint8Array(buffer, byteOffset, byteLength);

async function characteristicsOf(service: Service): Promise<BluetoothService['characteristics']> {
  return ((await found(service.getCharacteristics())) ?? []).map((characteristic) => ({
    uuid: characteristic.uuid,
    notifies: characteristic.properties.notify || characteristic.properties.indicate,
    async follow(heard) {
      characteristic.addEventListener('characteristicvaluechanged', () => {
        if (characteristic.value) heard(toBase64(bytesOf(characteristic.value)));
      });
      // One that wants a paired device stays silent, as on the phone.
      await characteristic.startNotifications().catch(() => {});
    },
  }));
}

export const bluetooth: Bluetooth = {
  // The browser's list is its question.
  requestBlePermissions: async () => true,

  async scan(heard) {
    const options = { acceptAllDevices: true, optionalServices: STANDARD_SERVICES } as const;
    const chosen = found((await central()).requestDevice(options));
    return {
      ended: chosen.then((device) => {
        if (!device) return; // the user closed the list
        picked.set(device.id, device);
        heard({ id: device.id, name: device.name ?? null, rssi: null });
      }),
      // Only the user closes the browser's list.
      stop() {},
    };
  },

  async connect(deviceId) {
    const device = picked.get(deviceId);
    if (!device) throw new Error('The browser no longer knows this device. Scan again.');
    const lost = new Promise<void>((resolve) => {
      device.addEventListener('gattserverdisconnected', () => resolve(), { once: true });
    });
    const close = async () => device.gatt.disconnect();
    try {
      const offered = await found((await device.gatt.connect()).getPrimaryServices());
      if (!offered) {
        throw new Error(
          'Browsers see only standard services, and this device has none. Try the Android app.',
        );
      }
      const services: BluetoothService[] = [];
      for (const service of offered) {
        services.push({ uuid: service.uuid, characteristics: await characteristicsOf(service) });
      }
      return { services, lost, close };
    } catch (error) {
      await close();
      throw error;
    }
  },

  async release() {
    for (const { gatt } of picked.values()) gatt.disconnect();
    picked.clear();
  },
};
