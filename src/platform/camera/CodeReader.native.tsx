/**
 * Scans QR codes and bar codes with the back camera. Fills its parent. Asks for the camera permission, and shows
 * nothing without it.
 */
import { CameraView } from 'expo-camera';
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';

import type { CodeReaderProps } from './CodeReader';
import { permissions } from '../permissions';

export function CodeReader({ torch, onCode }: CodeReaderProps) {
  const [allowed, setAllowed] = useState(false);
  useEffect(() => {
    permissions.request(['camera']).then(
      ([answer]) => setAllowed(answer === 'granted'),
      (error: unknown) => console.log('camera', error),
    );
  }, []);
  return allowed ? (
    <CameraView
      facing="back"
      enableTorch={torch}
      barcodeScannerSettings={{ barcodeTypes: ['qr', 'datamatrix', 'code128', 'code39', 'code93'] }}
      onBarcodeScanned={onCode}
      style={StyleSheet.absoluteFill}
    />
  ) : null;
}
