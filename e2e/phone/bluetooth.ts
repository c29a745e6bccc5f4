import type { Globals } from './engine';

const SENSOR = { id: 'AA:BB', name: 'Kestrel', rssi: -50, localName: null };
const SERVICE = { id: 1, uuid: '180f', deviceID: SENSOR.id };
const READINGS = {
  id: 2,
  uuid: '2a19',
  serviceID: 1,
  serviceUUID: SERVICE.uuid,
  deviceID: SENSOR.id,
  isNotifiable: true,
};

/** What the sensor tells, written as the app shows it. */
export const READING = Buffer.from('wind 4.2 m/s, 18.5 C, 41 %').toString('base64');

/** What a connection carries beside each value. */
const HEADER_BYTES = 3;
const FIRST_MTU = 23;

/** A weather sensor within reach, which tells its reading as soon as it is listened to. */
export function bluetoothModule(tell: (event: string, data: unknown) => void): Globals {
  let mtu = FIRST_MTU;
  const device = () => ({ ...SENSOR, mtu });
  return {
    getConstants: () => ({}),
    addListener() {},
    removeListeners() {},
    ScanEvent: 'ScanEvent',
    ReadEvent: 'ReadEvent',
    StateChangeEvent: 'StateChangeEvent',
    RestoreStateEvent: 'RestoreStateEvent',
    DisconnectionEvent: 'DisconnectionEvent',
    createClient() {},
    destroyClient: async () => null,
    startDeviceScan: async () => void setTimeout(() => tell('ScanEvent', [null, device()]), 0),
    stopDeviceScan: async () => null,
    isDeviceConnected: async () => false,
    connectToDevice: async () => device(),
    async requestMTUForDevice(_: string, wanted: number) {
      mtu = wanted;
      return device();
    },
    discoverAllServicesAndCharacteristicsForDevice: async () => device(),
    servicesForDevice: async () => [SERVICE],
    characteristicsForService: async () => [READINGS],
    /** Settles when the connection ends. */
    monitorCharacteristic(_: number, transaction: string) {
      const value = Buffer.from(READING, 'base64')
        .subarray(0, mtu - HEADER_BYTES)
        .toString('base64');
      setTimeout(() => tell('ReadEvent', [null, { ...READINGS, value }, transaction]), 0);
      return new Promise(() => {});
    },
    cancelDeviceConnection: async () => device(),
    cancelTransaction: async () => null,
  };
}
