/** Draws all that lies above the screens, and decides what the back key reaches. */
import { observable, observe, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, use, useEffect, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

import { nativeDriver } from '../../platform/display/nativeDriver';
import { onBackKey } from '../../platform/input/onBackKey';
import { userInput } from '../../platform/input/userInput';
import { type LayerAbove, useInert } from '../../platform/input/useInert';
import { userInputProps } from '../../platform/input/userInputProps';
import { type Alert, alerts, answerAlert } from '../../shell/alerts';
import { DialogBody, DialogButtons } from './dialogs';
import {
  fadeTime,
  isScreenCovered,
  openOverlays,
  type OverlayEntry,
  layers,
  toasts,
  type ToastPosition,
} from './overlays';
import { Shield, shieldCapturesTouch, useShield } from './shield';
import { ErrorBoundary } from '../ErrorBoundary';
import { Text } from '../Text';
import { colors, font, radius, backdropStyle } from '../theme';

/** What threw while it was drawn. It neither shows nor blocks until its owner lays it anew. */
const brokenOverlays = observable.set<string>();
observe(openOverlays, change => change.type === 'delete' && brokenOverlays.delete(change.name));

function hideBrokenOverlay(key: string): void {
  runInAction(() => brokenOverlays.add(key));
  // Its owner must not go on believing that it is open.
  openOverlays.get(key)?.onBack?.();
}

/** What is to be seen now, the topmost last. */
function visibleOverlays(): [string, OverlayEntry][] {
  const overlays = [...openOverlays].filter(
    ([key, { screenKey }]) => !isScreenCovered(screenKey) && !brokenOverlays.has(key),
  );
  // An alert asks something: the back key does not answer for the user.
  if (alerts[0]) overlays.push([`alert ${alerts[0].id}`, { element: <AlertBox alert={alerts[0]} />, layer: 'alert' }]);
  return overlays.sort(([, a], [, b]) => layers.indexOf(a.layer) - layers.indexOf(b.layer));
}

const strongestLayer = (above: [string, OverlayEntry][]): LayerAbove =>
  !above.length ? 'nothing' : above.some(([, { layer }]) => layer !== 'cover') ? 'dialog' : 'cover';

function handleBackKey(): boolean {
  userInput.onInput();
  const top = visibleOverlays().at(-1);
  top?.[1].onBack?.();
  return top !== undefined;
}

export const OverlayHost = observer(({ children }: { children: ReactNode }) => {
  const overlays = visibleOverlays();
  const isBlocked = overlays.length > 0;
  // Whoever came last is asked first: the screens below, which come and go, must not be asked before what covers them.
  useEffect(() => (isBlocked ? onBackKey(handleBackKey) : undefined), [isBlocked]);
  useShield(overlays);
  return (
    <View {...userInputProps} style={styles.fill} onStartShouldSetResponderCapture={shieldCapturesTouch}>
      <View ref={useInert(strongestLayer(overlays))} style={styles.fill} aria-hidden={isBlocked || undefined}>
        {children}
      </View>
      {overlays.map(([key, { element, layer }], n) => (
        <ErrorBoundary
          key={key}
          name={layer}
          onError={() => (layer === 'alert' ? answerAlert() : hideBrokenOverlay(key))}
        >
          <Layer fadesIn={layer !== 'cover'} above={strongestLayer(overlays.slice(n + 1))}>
            {element}
          </Layer>
        </ErrorBoundary>
      ))}
      <Shield />
      <ToastHost position="top" />
      <ToastHost position="middle" />
    </View>
  );
});

function AlertBox({ alert: { title, message, buttons } }: { alert: Alert }) {
  const confirmButton = buttons.at(-1)!;
  const cancelButton = buttons.at(-2);
  return (
    <View style={backdropStyle}>
      <View role="alertdialog" aria-label={title} style={styles.alert} testID="alert">
        <DialogBody first style={styles.alertText}>
          {title ? <Text style={styles.alertTitle}>{title}</Text> : null}
          {message ? <Text style={styles.alertMessage}>{message}</Text> : null}
        </DialogBody>
        {buttons.slice(0, -2).map(button => (
          <DialogButtons key={button.text} cancel={button.text} onCancel={() => answerAlert(button)} />
        ))}
        <DialogButtons
          cancel={cancelButton?.text}
          confirm={confirmButton.text}
          danger={confirmButton.danger}
          onCancel={() => answerAlert(cancelButton)}
          onConfirm={() => answerAlert(confirmButton)}
        />
      </View>
    </View>
  );
}

interface LayerProps {
  /** It fades in. */
  fadesIn: boolean;
  above: LayerAbove;
  children: ReactNode;
}

/** Over the whole window. */
function Layer({ fadesIn, above, children }: LayerProps) {
  const [opacity] = useState(() => new Animated.Value(fadesIn ? 0 : 1));
  useEffect(() => {
    Animated.timing(opacity, { toValue: 1, duration: 150, useNativeDriver: nativeDriver }).start();
  }, [opacity]);
  return (
    <Animated.View
      ref={useInert(above)}
      aria-hidden={above !== 'nothing' || undefined}
      style={[StyleSheet.absoluteFill, { opacity }]}
    >
      {children}
    </Animated.View>
  );
}

const ToastHost = observer(({ position }: { position: ToastPosition }) => {
  const [opacity] = useState(() => new Animated.Value(0));
  const current = toasts[position];
  const visible = current !== undefined && !current.isFadingOut;
  useEffect(() => {
    Animated.timing(opacity, { toValue: visible ? 1 : 0, duration: fadeTime, useNativeDriver: nativeDriver }).start();
  }, [opacity, visible]);
  const topMargin = 12 + (use(SafeAreaInsetsContext)?.top ?? 0);
  if (!current || isScreenCovered(current.screenKey)) return null;
  // In the middle it would lie across what is open there.
  const hasNoOverlays = !visibleOverlays().length;
  return (
    <ErrorBoundary name="toast" onError={() => runInAction(() => (toasts[position] = undefined))}>
      <View
        style={[styles.toastRow, position === 'top' ? styles.top : hasNoOverlays ? styles.middle : { top: topMargin }]}
      >
        <Animated.View role="status" style={[styles.toast, { opacity }]} testID="toast">
          <Text numberOfLines={100} style={styles.toastText}>
            {current.text}
          </Text>
        </Animated.View>
      </View>
    </ErrorBoundary>
  );
});

const styles = StyleSheet.create({
  fill: { flex: 1 },
  alert: {
    width: '100%',
    maxWidth: 340,
    maxHeight: '100%',
    backgroundColor: colors.card,
    borderRadius: radius.card,
    overflow: 'hidden',
  },
  alertText: { padding: 22, gap: 10 },
  alertTitle: { fontSize: font.title, fontWeight: '600', textAlign: 'center' },
  alertMessage: { fontSize: font.text, lineHeight: 22, textAlign: 'center', color: colors.quiet },
  toastRow: { position: 'absolute', left: 20, right: 20, alignItems: 'center', zIndex: 99999, pointerEvents: 'none' },
  top: { top: 80 },
  middle: { top: 0, bottom: 0, justifyContent: 'center' },
  toast: {
    maxWidth: '90%',
    backgroundColor: colors.text,
    borderRadius: 20,
    paddingHorizontal: 18,
    paddingVertical: 10,
  },
  toastText: { color: colors.card, fontSize: font.small, fontWeight: '500', lineHeight: 19, textAlign: 'center' },
});
