/** Draws all overlays, alerts and toasts above the screens, and passes the back key to the topmost one. */
import { observable, observe, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, use, useEffect, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { onBackKey } from '../../platform/input/onBackKey';
import { userInput } from '../../platform/input/userInput';
import { type LayerAbove, useInert } from '../../platform/input/useInert';
import { userInputProps } from '../../platform/input/userInputProps';
import { type Alert, alerts, answerAlert } from '../../shell/alerts';
import { DialogContent, DialogButtons } from './dialogs';
import {
  fadeTime,
  isScreenCovered,
  openOverlays,
  type OverlayEntry,
  layers,
  toasts,
  type ToastPosition,
} from './overlays';
import { Shield, captureTouchIfShielded, useShieldOnOverlayChange } from './shield';
import { ErrorBoundary } from '../ErrorBoundary';
import { AnnouncedText } from '../AnnouncedText';
import { Text } from '../Text';
import { colors, font, radius, backdropStyle } from '../theme';

/**
 * The keys of overlays that threw an error while rendering. They stay hidden until they are closed and opened again.
 */
const brokenOverlays = observable.set<string>();
observe(openOverlays, change => {
  if (change.type === 'delete') brokenOverlays.delete(change.name);
});

/** Hides an overlay that threw an error while rendering. */
function hideBrokenOverlay(key: string): void {
  runInAction(() => brokenOverlays.add(key));
  // The component that has opened the overlay still considers it open, and closes it here.
  openOverlays.get(key)?.onBackKey?.();
}

/** Returns the overlays that are shown now, including the first alert. The topmost is the last one. */
function getVisibleOverlays(): [string, OverlayEntry][] {
  const overlays = [...openOverlays].filter(
    ([key, { screenKey }]) => !isScreenCovered(screenKey) && !brokenOverlays.has(key),
  );
  // An alert has no `onBackKey`, because the user must answer its question with a button.
  const alert = alerts[0];
  if (alert) overlays.push([`alert ${alert.id}`, { element: <AlertBox alert={alert} />, layer: 'alert' }]);
  return overlays.sort(([, a], [, b]) => layers.indexOf(a.layer) - layers.indexOf(b.layer));
}

/** Returns what `useInert` needs to know about the overlays above a view. */
function getLayerAbove(overlaysAbove: [string, OverlayEntry][]): LayerAbove {
  if (!overlaysAbove.length) return 'nothing';
  const isOnlyWaiting = overlaysAbove.every(([, { layer }]) => layer === 'waiting');
  return isOnlyWaiting ? 'waiting' : 'dialog';
}

/** Returns whether an overlay is open. If not, other handlers get the back key. */
function handleBackKey(): boolean {
  userInput.recordInput();
  const topEntry = getVisibleOverlays().at(-1);
  if (!topEntry) return false;
  const [, overlay] = topEntry;
  overlay.onBackKey?.();
  return true;
}

export const OverlayHost = observer(({ children }: { children: ReactNode }) => {
  const overlays = getVisibleOverlays();
  const isBlocked = overlays.length > 0;
  // The newest handler of the back key is called first, and screens add handlers too. So register this handler again
  // whenever the first overlay opens.
  useEffect(() => (isBlocked ? onBackKey(handleBackKey) : undefined), [isBlocked]);
  useShieldOnOverlayChange(overlays);
  return (
    <View {...userInputProps} style={styles.fill} onStartShouldSetResponderCapture={captureTouchIfShielded}>
      <View ref={useInert(getLayerAbove(overlays))} style={styles.fill} aria-hidden={isBlocked || undefined}>
        {children}
      </View>
      {overlays.map(([key, { element, layer }], n) => (
        <ErrorBoundary
          key={key}
          name={layer}
          onError={() => (layer === 'alert' ? answerAlert() : hideBrokenOverlay(key))}
        >
          <LayerView fadesIn={layer !== 'waiting'} above={getLayerAbove(overlays.slice(n + 1))}>
            {element}
          </LayerView>
        </ErrorBoundary>
      ))}
      <Shield />
      <ToastHost position="top" />
      <ToastHost position="middle" />
    </View>
  );
});

/** An alert with one or more buttons. The last two are side by side, and each of the others has a row of its own. */
function AlertBox({ alert: { title, message, buttons } }: { alert: Alert }) {
  const confirmButton = buttons.at(-1)!;
  const cancelButton = buttons.at(-2);
  const otherButtons = buttons.slice(0, -2);
  return (
    <View style={backdropStyle}>
      <View role="alertdialog" aria-label={title} style={styles.alert} testID="alert">
        <DialogContent hideTopBorder style={styles.alertText}>
          {title ? <Text style={styles.alertTitle}>{title}</Text> : null}
          {message ? <Text style={styles.alertMessage}>{message}</Text> : null}
        </DialogContent>
        {otherButtons.map(button => (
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

interface LayerViewProps {
  fadesIn: boolean;
  above: LayerAbove;
  children: ReactNode;
}

/** One overlay, which fills the whole window. */
function LayerView({ fadesIn, above, children }: LayerViewProps) {
  const [opacity] = useState(() => new Animated.Value(fadesIn ? 0 : 1));
  useEffect(() => {
    Animated.timing(opacity, { toValue: 1, duration: 150, useNativeDriver: supportsNativeDriver }).start();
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
    Animated.timing(opacity, {
      toValue: visible ? 1 : 0,
      duration: fadeTime,
      useNativeDriver: supportsNativeDriver,
    }).start();
  }, [opacity, visible]);
  const topMargin = 12 + (use(SafeAreaInsetsContext)?.top ?? 0);
  if (!current || isScreenCovered(current.screenKey)) return null;
  // While an overlay is open, show the toast at the top instead of the middle, where it would cover the overlay.
  const middleStyle = getVisibleOverlays().length ? { top: topMargin } : styles.middle;
  return (
    <ErrorBoundary name="toast" onError={() => runInAction(() => (toasts[position] = undefined))}>
      <View style={[styles.toastRow, position === 'top' ? styles.top : middleStyle]}>
        <Animated.View style={[styles.toast, { opacity }]} testID="toast">
          {/* With the key, screen readers also say a toast that repeats the text of the one before. */}
          <AnnouncedText key={current.id} numberOfLines={100} style={styles.toastText}>
            {current.text}
          </AnnouncedText>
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
