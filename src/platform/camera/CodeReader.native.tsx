/** The back camera as a reader of codes, filling its parent. It asks for the camera, and stays dark without it. */
import { CameraView } from 'expo-camera';
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';

import type { CodeReaderProps } from './CodeReader';
import { permissions } from '../permissions';

export function CodeReader({ torch, onCode }: CodeReaderProps) {
  const [allowed, setAllowed] = useState(false);
  useEffect(() => {
    permissions.ask(['camera']).then(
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
