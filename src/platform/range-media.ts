import { requireNativeModule } from 'expo';
import { requestNotificationPermissionsAsync } from 'expo-audio';
import { Platform } from 'react-native';
import {
  createRangeMediaControl,
  type RangeMediaControl,
  type RangeMediaModule,
} from './range-media-control';

export interface RangeMedia {
  control: RangeMediaControl;
  /** Android keeps a service in the background only while it may show that it runs. */
  requestNotificationPermission(): Promise<boolean>;
}

/** Older releases show notifications without asking. */
const ASKS_SINCE_API_LEVEL = 33;

export const rangeMedia: RangeMedia = {
  control: createRangeMediaControl(() => requireNativeModule<RangeMediaModule>('QuenlarkRangeMedia')),
  async requestNotificationPermission() {
    if (Number(Platform.Version) < ASKS_SINCE_API_LEVEL) return true;
    return (await requestNotificationPermissionsAsync()).granted;
  },
};
