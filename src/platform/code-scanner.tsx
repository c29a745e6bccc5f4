import { Camera, CameraView, type PermissionResponse } from 'expo-camera';
import type { ComponentType } from 'react';
import { StyleSheet } from 'react-native';
import { middleOf, type PhotoPoint } from './photo-point';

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

/** A code that stands on a photo. */
export interface FoundCode {
  text: string;
  /** Null where the phone doesn't tell. */
  middle: PhotoPoint | null;
}

/** Reads QR codes. */
export interface CodeScanner {
  permission(): Promise<CameraPermission>;
  requestPermission(): Promise<CameraPermission>;
  /** What the back camera sees; it fills its place. Null where codes are read from photos only. */
  Live: ComponentType<LiveScannerProps> | null;
  /** The texts of the codes on one of the app's photos, as they stand there. Of many, some may be missing. */
  readCodes(uri: string): Promise<string[]>;
  /** The same codes with their places; one that stands there twice is found twice. */
  findCodes(uri: string): Promise<FoundCode[]>;
}

const answer = ({ granted, canAskAgain }: PermissionResponse): CameraPermission => ({ granted, canAskAgain });

const QR_CODES = { barcodeTypes: ['qr' as const] };

/** The type that the camera's module gives leaves the corners out; some phones do, too. */
const foundCode = ({
  data,
  cornerPoints = [],
}: {
  data: string;
  cornerPoints?: PhotoPoint[];
}): FoundCode => ({
  text: data,
  middle: cornerPoints.length === 4 ? middleOf(cornerPoints) : null,
});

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
  async readCodes(uri) {
    const codes = await Camera.scanFromURLAsync(uri, QR_CODES.barcodeTypes);
    return [...new Set(codes.map(({ data }) => data))];
  },
  findCodes: async (uri) => (await Camera.scanFromURLAsync(uri, QR_CODES.barcodeTypes)).map(foundCode),
};
