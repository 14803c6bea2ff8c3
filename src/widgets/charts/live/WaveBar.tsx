/** Draws a square wave across the width that it is given. */
import { useState } from 'react';
import { View } from 'react-native';

import { generateSegments, type Wave } from './squareWave';

const lineWidth = 2;

export function WaveBar({ color, testID, ...wave }: Omit<Wave, 'lineWidth'> & { color: string; testID?: string }) {
  const [containerWidth, setContainerWidth] = useState(0);
  const { horizontal, vertical } = generateSegments(containerWidth, { ...wave, lineWidth });
  const bars = [
    ...horizontal.map(({ x, y, w }) => ({ left: x, top: y, width: Math.max(w, 1), height: lineWidth })),
    ...vertical.map(({ x, y, h }) => ({ left: x, top: y, width: lineWidth, height: h })),
  ];
  return (
    <View
      style={{ height: wave.height }}
      onLayout={({ nativeEvent: { layout } }) => layout.width > 0 && setContainerWidth(layout.width)}
      testID={testID}
    >
      {bars.map(bar => (
        <View key={`${bar.left} ${bar.height}`} style={{ position: 'absolute', backgroundColor: color, ...bar }} />
      ))}
    </View>
  );
}
