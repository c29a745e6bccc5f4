// biome-ignore lint/correctness/useReactNativePlatformComponents: Android is the only phone form.
import { PermissionsAndroid, Platform } from 'react-native';
import { BleManager, ScanMode, type Subscription } from 'react-native-ble-plx';

/** A device near by, as it announces itself. */
export interface BluetoothDevice {
  id: string;
  name: string | null;
  /** The strength of its signal in dBm; null when unknown. */
  rssi: number | null;
}

export interface BluetoothScan {
  /** Comes after `stop`, or when the search ends by itself; fails when it breaks off. */
  ended: Promise<void>;
  stop(): void;
}

export interface BluetoothCharacteristic {
  uuid: string;
  /** It sends each new value by itself, to whoever follows it. */
  notifies: boolean;
  /** Hears its values, in Base64, until the connection ends. */
  follow(heard: (valueBase64: string) => void): Promise<void>;
}

export interface BluetoothService {
  uuid: string;
  characteristics: BluetoothCharacteristic[];
}

export interface BluetoothConnection {
  services: BluetoothService[];
  /** Comes when the device ends the connection, or gets out of reach. */
  lost: Promise<void>;
  close(): Promise<void>;
}

/** Bluetooth Low Energy, as the one that looks for devices and connects to them. */
export interface Bluetooth {
  requestBlePermissions(): Promise<boolean>;
  /** One search at a time. Fails with a sentence where there is no Bluetooth. */
  scan(found: (device: BluetoothDevice) => void): Promise<BluetoothScan>;
  connect(deviceId: string): Promise<BluetoothConnection>;
  /** Ends all that is under way; the next use begins anew. */
  release(): Promise<void>;
}

const { ACCESS_FINE_LOCATION, BLUETOOTH_SCAN, BLUETOOTH_CONNECT } = PermissionsAndroid.PERMISSIONS;
/** Before it, whoever heard a device could tell where the phone was. */
const OWN_PERMISSIONS_SINCE_API_LEVEL = 31;

/** A device that went away is otherwise waited for without end. */
const LONGEST_CONNECT_MS = 30_000;

/** The most that Android asks for. Until it is asked for, every value ends after 20 bytes. */
const LARGEST_MTU = 517;

let manager: BleManager | null = null;
function ensureBleManager(): BleManager {
  manager ??= new BleManager();
  return manager;
}

const ignore = () => {};

export const bluetooth: Bluetooth = {
  async requestBlePermissions() {
    const hasOwn = Number(Platform.Version) >= OWN_PERMISSIONS_SINCE_API_LEVEL;
    const needed = hasOwn ? [BLUETOOTH_SCAN, BLUETOOTH_CONNECT] : [ACCESS_FINE_LOCATION];
    const answers = await PermissionsAndroid.requestMultiple(needed);
    return needed.every((permission) => answers[permission] === 'granted');
  },

  async scan(found) {
    const central = ensureBleManager();
    let end = () => {};
    let breakOff = (_: unknown) => {};
    const ended = new Promise<void>((resolve, reject) => {
      end = resolve;
      breakOff = reject;
    });
    const options = { allowDuplicates: false, scanMode: ScanMode.LowLatency };
    await central.startDeviceScan(null, options, (error, device) => {
      if (error) breakOff(error);
      else if (device) found({ id: device.id, name: device.name || device.localName, rssi: device.rssi });
    });
    return {
      ended,
      stop() {
        central.stopDeviceScan().catch(ignore);
        end();
      },
    };
  },

  async connect(deviceId) {
    const central = ensureBleManager();
    await central.connectToDevice(deviceId, { autoConnect: true, timeout: LONGEST_CONNECT_MS });
    const subscriptions: Subscription[] = [];
    const lost = new Promise<void>((resolve) => {
      subscriptions.push(central.onDeviceDisconnected(deviceId, () => resolve()));
    });
    async function close() {
      for (const subscription of subscriptions) subscription.remove();
      await central.cancelDeviceConnection(deviceId).catch(ignore);
    }
    try {
      // A device that refuses is heard all the same.
      await central.requestMTUForDevice(deviceId, LARGEST_MTU).catch(ignore);
      await central.discoverAllServicesAndCharacteristicsForDevice(deviceId);
      const services: BluetoothService[] = [];
      for (const service of await central.servicesForDevice(deviceId)) {
        const characteristics = (await service.characteristics()).map((characteristic) => ({
          uuid: characteristic.uuid,
          notifies: characteristic.isNotifiable || characteristic.isIndicatable,
          async follow(heard: (valueBase64: string) => void) {
            const subscription = characteristic.monitor((error, latest) => {
              if (!error && latest?.value) heard(latest.value);
            });
            subscriptions.push(subscription);
          },
        }));
        services.push({ uuid: service.uuid, characteristics });
      }
      return { services, lost, close };
    } catch (error) {
      await close();
      throw error;
    }
  },

  async release() {
    await manager?.destroy();
    manager = null;
  },
};
