/** The back camera as a reader of codes, filling its parent. A browser shows a dark ground, and the sandbox holds up the codes. */
import { useEffect, useEffectEvent } from 'react';
import { StyleSheet, View } from 'react-native';

import { askPhone, onPhone } from '../phoneSocket';

export interface ReadCode {
  type: string;
  data: string;
}

export interface CodeReaderProps {
  torch: boolean;
  /** Comes again and again for as long as a code is in view. */
  onCode: (code: ReadCode) => void;
}

const read = (on: boolean, torch?: boolean) => void askPhone('camera.read', { on, torch }).catch(() => undefined);

export function CodeReader({ torch, onCode }: CodeReaderProps) {
  const tell = useEffectEvent(onCode);
  useEffect(() => read(true, torch), [torch]);
  useEffect(() => {
    const stop = onPhone('camera.code', code => tell(code));
    return () => {
      stop();
      read(false);
    };
  }, []);
  return <View style={StyleSheet.absoluteFill} />;
}
