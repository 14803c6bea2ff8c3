/** Draws all that lies above the screens, and decides what the back key reaches. */
import { observable, observe, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, use, useEffect, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

import { nativeDriver } from '../../platform/display/animation';
import { onBackKey } from '../../platform/input/backKey';
import { hand } from '../../platform/input/hand';
import { type Above, useOutOfReach } from '../../platform/input/outOfReach';
import { watchedHand } from '../../platform/input/watchedHand';
import { type Alert, alerts, answerAlert } from '../../shell/alerts';
import { DialogBody, DialogButtons } from './dialogs';
import { fadeTime, isCovered, laid, type Laid, layers, toasts, type ToastPlace } from './overlays';
import { Shield, shieldTakes, useShield } from './shield';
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
function shown(): [string, Laid][] {
  const all = [...laid].filter(([key, { owner }]) => !isCovered(owner) && !broken.has(key));
  // An alert asks something: the back key does not answer for the user.
  if (alerts[0]) all.push([`alert ${alerts[0].id}`, { element: <AlertBox alert={alerts[0]} />, layer: 'alert' }]);
  return all.sort(([, a], [, b]) => layers.indexOf(a.layer) - layers.indexOf(b.layer));
}

const kindOf = (above: [string, Laid][]): Above =>
  !above.length ? 'nothing' : above.some(([, { layer }]) => layer !== 'cover') ? 'dialog' : 'cover';

function back(): boolean {
  hand.acts();
  const top = shown().at(-1);
  top?.[1].onBack?.();
  return top !== undefined;
}

export const OverlayHost = observer(({ children }: { children: ReactNode }) => {
  const all = shown();
  const blocked = all.length > 0;
  // Whoever came last is asked first: the screens below, which come and go, must not be asked before what covers them.
  useEffect(() => (blocked ? onBackKey(back) : undefined), [blocked]);
  useShield(all);
  return (
    <View {...watchedHand} style={styles.fill} onStartShouldSetResponderCapture={shieldTakes}>
      <View ref={useOutOfReach(kindOf(all))} style={styles.fill} aria-hidden={blocked || undefined}>
        {children}
      </View>
      {all.map(([key, { element, layer }], n) => (
        <Fence key={key} name={layer} onFault={() => (layer === 'alert' ? answerAlert() : takeAway(key))}>
          <Layer soft={layer !== 'cover'} above={kindOf(all.slice(n + 1))}>
            {element}
          </Layer>
        </Fence>
      ))}
      <Shield />
      <ToastBand place="top" />
      <ToastBand place="middle" />
    </View>
  );
});

function AlertBox({ alert: { title, message, buttons } }: { alert: Alert }) {
  const yes = buttons.at(-1)!;
  const no = buttons.at(-2);
  return (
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
  );
}

interface LayerProps {
  /** It fades in. */
  soft: boolean;
  above: Above;
  children: ReactNode;
}

/** Over the whole window. */
function Layer({ soft, above, children }: LayerProps) {
  const [opacity] = useState(() => new Animated.Value(soft ? 0 : 1));
  useEffect(() => {
    Animated.timing(opacity, { toValue: 1, duration: 150, useNativeDriver: nativeDriver }).start();
  }, [opacity]);
  return (
    <Animated.View
      ref={useOutOfReach(above)}
      aria-hidden={above !== 'nothing' || undefined}
      style={[StyleSheet.absoluteFill, { opacity }]}
    >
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
  const isFree = !shown().length;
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
    backgroundColor: colors.text,
    borderRadius: 20,
    paddingHorizontal: 18,
    paddingVertical: 10,
  },
  toastText: { color: colors.card, fontSize: font.small, fontWeight: '500', lineHeight: 19, textAlign: 'center' },
});
