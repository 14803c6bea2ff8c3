/** The back camera as a reader of codes, filling its parent. A browser shows a dark ground, and the sandbox holds up the codes. */
import { useEffect, useEffectEvent } from 'react';
import { StyleSheet, View } from 'react-native';

import { askPhone, onPhoneEvent } from '../askPhone';

export interface ScannedCode {
  type: string;
  data: string;
}

export interface CodeReaderProps {
  torch: boolean;
  /** Comes again and again for as long as a code is in view. */
  onCode: (code: ScannedCode) => void;
}

const setScanning = (on: boolean, torch?: boolean) =>
  void askPhone('camera.read', { on, torch }).catch(() => undefined);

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
