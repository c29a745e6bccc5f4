import type { Session } from '../../core/session';
import type { DocumentStore } from '../../document/document-store';
import { makeId } from '../../shared/ids';
import type { ServerRequest } from '../../shared/server-request';
import { nowIso } from '../../shared/times';

/** One notification of a Bluetooth device, as it came: nothing in it is decoded. */
export interface DeviceCaptureSample {
  id: string;
  deviceId: string;
  deviceName: string | null;
  serviceUuid: string;
  characteristicUuid: string;
  valueBase64: string;
  capturedAt: string;
}

interface SamplePorts {
  documents: Pick<DocumentStore, 'update'>;
  session: Pick<Session, 'getState'>;
  request: ServerRequest;
}

/** Keeps a sample in the record, which holds the latest 500, and lets a server that can be reached see it at once. */
export function captureBleSample(
  { documents, session, request }: SamplePorts,
  device: { id: string; name: string | null },
  serviceUuid: string,
  characteristicUuid: string,
  valueBase64: string,
): void {
  const sample: DeviceCaptureSample = {
    id: makeId('ble'),
    deviceId: device.id,
    deviceName: device.name,
    serviceUuid,
    characteristicUuid,
    valueBase64,
    capturedAt: nowIso(),
  };
  documents.update((current) => ({ ...current, deviceCaptures: [...current.deviceCaptures, sample] }));
  if (!session.getState().transportOnline) return;
  const { deviceId, deviceName } = sample;
  const body = JSON.stringify({ deviceId, name: deviceName, status: 'capturing', sample });
  // Whatever becomes of it, the sample travels with the record.
  request('/beta/devices/capture', { method: 'POST', body }).catch(() => {});
}
