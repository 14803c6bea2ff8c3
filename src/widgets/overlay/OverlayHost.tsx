/** Draws all that lies above the screens, and decides what the back key reaches. */
import { observable, observe, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, use, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Animated, type HostInstance, StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

import { nativeDriver } from '../../platform/display/animation';
import { onBackKey } from '../../platform/input/backKey';
import { outOfReach } from '../../platform/input/outOfReach';
import { swallowing } from '../../platform/input/swallowing';
import { type Alert, alerts, answerAlert } from '../../shell/alerts';
import { DialogBody, DialogButtons } from './dialogs';
import { fadeTime, isCovered, laid, type Laid, layers, toasts, type ToastPlace } from './overlays';
import { doubleTap, isShielded, swallowSecondTap } from './shield';
import { Fence } from '../Fence';
import { Text } from '../Text';
import { colors, font, radius, shadeGround } from '../theme';

/** What threw while it was drawn. It neither shows nor blocks until its owner lays it anew. */
const broken = observable.set<string>();
observe(laid, change => change.type === 'delete' && broken.delete(change.name));

function takeAway(key: string): void {
  runInAction(() => broken.add(key));
  // Its owner must not go on believing that it is open.
  laid.get(key)?.onBack?.();
}

/** What is to be seen now, the topmost last. */
const shown = (): [string, Laid][] =>
  [...laid]
    .filter(([key, { owner }]) => !isCovered(owner) && !broken.has(key))
    .sort(([, a], [, b]) => layers.indexOf(a.layer) - layers.indexOf(b.layer));

function back(): boolean {
  // An alert asks something: the back key does not answer for the user.
  const top = shown().at(-1)?.[1];
  if (alerts.length && top?.layer !== 'keypad') return true;
  top?.onBack?.();
  return top !== undefined;
}

/** The second tap of a double tap falls on what has come or gone with the first. */
function useShield(all: [string, Laid][], alert: Alert | undefined) {
  const keysOf = (isCover: boolean) =>
    all.flatMap(([key, { layer }]) => ((layer === 'cover') === isCover ? key : [])).join();
  const asking = `${keysOf(false)}${alert?.id ?? ''}`;
  const covers = keysOf(true);
  useLayoutEffect(() => {
    if (!asking) return undefined;
    swallowSecondTap();
    return swallowSecondTap;
  }, [asking]);
  // A cover comes and goes by itself, and nobody aims at it: the next tap counts unless one has just hit the cover.
  const hit = useRef(0);
  useLayoutEffect(() => {
    if (!covers) return undefined;
    return () => void (Date.now() - hit.current < doubleTap && swallowSecondTap());
  }, [covers]);
  return () => void (hit.current = Date.now());
}

export const OverlayHost = observer(({ children }: { children: ReactNode }) => {
  const below = useRef<HostInstance>(null);
  const all = shown();
  const blocked = all.length > 0 || alerts.length > 0;
  // Whoever came last is asked first: the screens below, which come and go, must not be asked before what covers them.
  useEffect(() => (blocked ? onBackKey(back) : undefined), [blocked]);
  const by = !blocked
    ? 'nothing'
    : alerts.length || all.some(([, { layer }]) => layer !== 'cover')
      ? 'dialog'
      : 'cover';
  useEffect(() => outOfReach(below.current, by), [by]);
  const alert = alerts[0];
  const coverHit = useShield(all, alert);
  const keypadAt = all.findIndex(([, { layer }]) => layer === 'keypad');
  const draw = ([key, { element, layer }]: [string, Laid]) => (
    <Fence key={key} name={layer} onFault={() => takeAway(key)}>
      <Fade onTouch={layer === 'cover' ? coverHit : undefined}>{element}</Fade>
    </Fence>
  );
  return (
    // On a slow phone a tap may have found its button before the shield was drawn.
    <View style={styles.fill} onStartShouldSetResponderCapture={isShielded}>
      <View ref={below} style={styles.fill} aria-hidden={blocked || undefined}>
        {children}
      </View>
      {(keypadAt < 0 ? all : all.slice(0, keypadAt)).map(draw)}
      {alert ? (
        <Fence key={alert.id} name="alert" onFault={() => answerAlert()}>
          <AlertBox alert={alert} />
        </Fence>
      ) : null}
      {keypadAt < 0 ? null : all.slice(keypadAt).map(draw)}
      <Shield />
      <ToastBand place="top" />
      <ToastBand place="middle" />
    </View>
  );
});

const Shield = observer(() =>
  isShielded() ? <View collapsable={false} {...swallowing} style={StyleSheet.absoluteFill} testID="shield" /> : null,
);

function AlertBox({ alert: { title, message, buttons } }: { alert: Alert }) {
  const yes = buttons.at(-1)!;
  const no = buttons.at(-2);
  return (
    <Fade>
      <View style={shadeGround}>
        <View role="alertdialog" aria-label={title} style={styles.alert} testID="alert">
          <DialogBody first style={styles.alertText}>
            {title ? <Text style={styles.alertTitle}>{title}</Text> : null}
            {message ? <Text style={styles.alertMessage}>{message}</Text> : null}
          </DialogBody>
          {buttons.slice(0, -2).map(other => (
            <DialogButtons key={other.text} cancel={other.text} onCancel={() => answerAlert(other)} />
          ))}
          <DialogButtons
            cancel={no?.text}
            confirm={yes.text}
            danger={yes.danger}
            onCancel={() => answerAlert(no)}
            onConfirm={() => answerAlert(yes)}
          />
        </View>
      </View>
    </Fade>
  );
}

/** A layer over the whole window. It appears softly, but for a cover, whose touches are heard. */
function Fade({ children, onTouch }: { children: ReactNode; onTouch?: () => void }) {
  const [opacity] = useState(() => new Animated.Value(onTouch ? 1 : 0));
  useEffect(() => {
    Animated.timing(opacity, { toValue: 1, duration: 150, useNativeDriver: nativeDriver }).start();
  }, [opacity]);
  const hear = () => {
    onTouch?.();
    return false;
  };
  return (
    <Animated.View style={[StyleSheet.absoluteFill, { opacity }]} onStartShouldSetResponderCapture={hear}>
      {children}
    </Animated.View>
  );
}

const ToastBand = observer(({ place }: { place: ToastPlace }) => {
  const [opacity] = useState(() => new Animated.Value(0));
  const now = toasts[place];
  const visible = now !== undefined && !now.leaving;
  useEffect(() => {
    Animated.timing(opacity, { toValue: visible ? 1 : 0, duration: fadeTime, useNativeDriver: nativeDriver }).start();
  }, [opacity, visible]);
  const above = 12 + (use(SafeAreaInsetsContext)?.top ?? 0);
  if (!now || isCovered(now.owner)) return null;
  // In the middle it would lie across what is open there.
  const isFree = !shown().length && !alerts.length;
  return (
    <Fence name="toast" onFault={() => runInAction(() => (toasts[place] = undefined))}>
      <View style={[styles.toastBand, place === 'top' ? styles.top : isFree ? styles.middle : { top: above }]}>
        <Animated.View role="status" style={[styles.toast, { opacity }]} testID="toast">
          <Text numberOfLines={100} style={styles.toastText}>
            {now.text}
          </Text>
        </Animated.View>
      </View>
    </Fence>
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
  toastBand: { position: 'absolute', left: 20, right: 20, alignItems: 'center', zIndex: 99999, pointerEvents: 'none' },
  top: { top: 80 },
  middle: { top: 0, bottom: 0, justifyContent: 'center' },
  toast: {
    maxWidth: '90%',
    backgroundColor: 'rgba(29,33,41,0.9)',
    borderRadius: 20,
    paddingHorizontal: 18,
    paddingVertical: 10,
  },
  toastText: { color: colors.card, fontSize: font.small, fontWeight: '500', lineHeight: 19, textAlign: 'center' },
});
