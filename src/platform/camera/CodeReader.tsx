/**
 * Scans QR codes and bar codes with the back camera. Fills its parent. In a browser, the view stays empty, and the
 * sandbox simulates the scanned codes.
 */
import { useEffect, useEffectEvent } from 'react';
import { StyleSheet, View } from 'react-native';

import { callSimulatedPhone, onPhoneEvent } from '../callSimulatedPhone';

export interface ScannedCode {
  type: string;
  data: string;
}

export interface CodeReaderProps {
  torch: boolean;
  /** Runs repeatedly for as long as a code is in view. */
  onCode: (code: ScannedCode) => void;
}

const setScanning = (on: boolean, torch?: boolean) =>
  void callSimulatedPhone('camera.read', { on, torch }).catch(() => undefined);

export function CodeReader({ torch, onCode }: CodeReaderProps) {
  const handleCode = useEffectEvent(onCode);
  useEffect(() => setScanning(true, torch), [torch]);
  useEffect(() => {
    const stopListening = onPhoneEvent('camera.code', code => handleCode(code));
    return () => {
      stopListening();
      setScanning(false);
    };
  }, []);
  return <View style={StyleSheet.absoluteFill} />;
}
