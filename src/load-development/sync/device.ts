import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import type { SecureStore } from '../../platform/secure-store';
import { requireServerUuid } from '../commands/server-ids';
import { createDevelopmentId, isDevelopmentUuid } from '../model/values/ids';

const DEVICE_KEY = 'quenlark.load-development.device-id.v1';

/** This phone as the load-development service knows it. */
export interface LoadDevelopmentDeviceRegistration {
  id: string;
  name: string;
  platform: string;
  appVersion: null;
  publicKey: null;
}

/** All accounts of this phone share its id, and it stays for as long as the app is installed. */
export async function loadOrCreateDevelopmentDeviceRegistration(
  secureStore: Pick<SecureStore, 'get' | 'set'>,
): Promise<LoadDevelopmentDeviceRegistration> {
  let id = await secureStore.get(DEVICE_KEY);
  if (!id || !isDevelopmentUuid(id)) {
    id = createDevelopmentId('android_device');
    await secureStore.set(DEVICE_KEY, id);
  }
  return { id, name: 'TallowVane Android', platform: 'android', appVersion: null, publicKey: null };
}

export async function registerLoadDevelopmentDevice({
  api,
  device,
}: {
  api: LoadDevelopmentRequest;
  device: LoadDevelopmentDeviceRegistration;
}): Promise<void> {
  requireServerUuid(device.id, 'Load-development device ID');
  await api('/v1/load-development/devices', {
    method: 'POST',
    body: device,
    headers: { 'Idempotency-Key': device.id },
  });
}
