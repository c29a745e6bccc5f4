import {
  Accuracy,
  getCurrentPositionAsync,
  getForegroundPermissionsAsync,
  hasServicesEnabledAsync,
  requestForegroundPermissionsAsync,
} from 'expo-location';

export interface PositionPermission {
  granted: boolean;
  /** False when only the system's settings can still give the permission. */
  canAskAgain: boolean;
}

export interface PositionFix {
  latitude: number;
  longitude: number;
  /** Metres above the reference ellipsoid; null when the device can't tell. */
  altitude: number | null;
  /** Metres around the position; null when unknown. */
  accuracy: number | null;
  /** Metres up or down; null when unknown. */
  altitudeAccuracy: number | null;
  timestampMs: number;
  /** The phone says that the position is simulated. Browsers never do. */
  mocked: boolean;
}

export interface Position {
  servicesEnabled(): Promise<boolean>;
  permission(): Promise<PositionPermission>;
  requestPermission(): Promise<PositionPermission>;
  fix(): Promise<PositionFix>;
}

export const position: Position = {
  servicesEnabled: hasServicesEnabledAsync,
  permission: getForegroundPermissionsAsync,
  requestPermission: requestForegroundPermissionsAsync,
  async fix() {
    const { coords, timestamp, mocked = false } = await getCurrentPositionAsync({ accuracy: Accuracy.High });
    const { latitude, longitude, altitude, accuracy, altitudeAccuracy } = coords;
    return { latitude, longitude, altitude, accuracy, altitudeAccuracy, timestampMs: timestamp, mocked };
  },
};
