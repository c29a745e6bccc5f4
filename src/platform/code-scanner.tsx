import { Camera, CameraView, type PermissionResponse } from 'expo-camera';
import type { ComponentType } from 'react';
import { StyleSheet } from 'react-native';

export interface CameraPermission {
  granted: boolean;
  /** False once the phone no longer asks: then only its settings help. */
  canAskAgain: boolean;
}

export interface LiveScannerProps {
  /** Comes again and again while a code is in view. */
  onCode(text: string): void;
  /** The camera could not start. */
  onFailed(): void;
}

/** Reads QR codes. */
export interface CodeScanner {
  permission(): Promise<CameraPermission>;
  requestPermission(): Promise<CameraPermission>;
  /** What the back camera sees; it fills its place. Null where codes are read from photos only. */
  Live: ComponentType<LiveScannerProps> | null;
  /** The text of the code on one of the app's photos, as it stands there; null when none can be read. */
  readPhoto(uri: string): Promise<string | null>;
}

const answer = ({ granted, canAskAgain }: PermissionResponse): CameraPermission => ({ granted, canAskAgain });

const QR_CODES = { barcodeTypes: ['qr' as const] };

export const codeScanner: CodeScanner = {
  permission: async () => answer(await Camera.getCameraPermissionsAsync()),
  requestPermission: async () => answer(await Camera.requestCameraPermissionsAsync()),
  Live: ({ onCode, onFailed }) => (
    <CameraView
      barcodeScannerSettings={QR_CODES}
      facing="back"
      onBarcodeScanned={({ data }) => onCode(data)}
      onMountError={onFailed}
      style={StyleSheet.absoluteFill}
    />
  ),
  async readPhoto(uri) {
    const [code] = await Camera.scanFromURLAsync(uri, QR_CODES.barcodeTypes);
    return code?.data ?? null;
  },
};
