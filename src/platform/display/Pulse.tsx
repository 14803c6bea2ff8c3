/**
 * Slowly fades its content out and in again, to show that something is working. In a browser, this is a CSS animation.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

export const Pulse = ({ children }: { children: ReactNode }) => <View style={styles.pulse}>{children}</View>;

const styles = StyleSheet.create({
  pulse: {
    animationKeyframes: [{ '0%': { opacity: 1 }, '50%': { opacity: 0.45 }, '100%': { opacity: 1 } }],
    animationDuration: '2.4s',
    animationIterationCount: 'infinite',
    animationTimingFunction: 'ease-in-out',
  } as object,
});
