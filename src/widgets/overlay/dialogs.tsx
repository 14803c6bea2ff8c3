/**
 * The dialogs that many screens share. Only `WaitModal` closes itself. The others stay open until `visible` changes.
 */
import { type ReactNode, type Ref, useCallback, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { ActivityIndicator, Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { runEvery } from '../../platform/timers';
import { t } from '../../shell/i18n';
import { DelayedFadeIn } from '../DelayedFadeIn';
import { Overlay } from './Overlay';
import { slowDoubleTapTime } from './shield';
import { Icon } from '../Icon';
import { AppScrollView } from '../AppScrollView';
import { Text } from '../Text';
import { colors, font, radius } from '../theme';
import { Touch } from '../Touch';
import { useDoubleTapGuard } from '../useDoubleTapGuard';

export interface CustomModalProps extends Pick<DialogFrameProps, 'onClose' | 'closeOnTitlePress' | 'onBackKey'> {
  visible?: boolean;
  title?: string;
  children?: ReactNode;
  /** The text of the cancel button. Without it, the button says "cancel" in both languages. */
  button1?: string;
  /** The text of the confirm button. Without it, the button says "confirm" in both languages. */
  button2?: string;
  /** The text of the confirm button, which is then the only button. Replaces `button1` and `button2`. */
  buttonAlone?: string | null;
  onCancel?: () => void;
  /** If this returns a promise, the confirm button is disabled until the promise has settled. */
  onConfirm?: () => unknown;
  /** Shows the confirm button in red, for an action that can't be undone. */
  danger?: boolean;
  /** Disables the confirm button and shows a spinner on it. */
  busy?: boolean;
}

interface DialogFrameProps {
  visible: boolean;
  title: string;
  /** Runs for a tap outside the dialog, or on its close button. */
  onClose?: () => void;
  /** Whether the children contain a cancel button. Then the dialog needs no close button in its corner. */
  hasCancelButton?: boolean;
  /** A tap on the title also runs `onClose`. */
  closeOnTitlePress?: boolean;
  /** Runs for the back key. Without it, the back key does nothing. */
  onBackKey?: () => void;
  children: ReactNode;
}

/** The frame of a dialog: a box with a title, in the middle of the dimmed screen. */
export const DialogFrame = ({
  visible,
  title,
  onClose,
  hasCancelButton,
  closeOnTitlePress,
  onBackKey,
  children,
}: DialogFrameProps) => (
  <Overlay visible={visible} onBackKey={onBackKey}>
    <View style={styles.backdrop}>
      <Pressable aria-hidden tabIndex={-1} onPress={onClose} style={StyleSheet.absoluteFill} testID="outside" />
      <View role="dialog" aria-label={title} style={styles.box}>
        <Text role="heading" onPress={closeOnTitlePress ? onClose : undefined} style={styles.title}>
          {title}
        </Text>
        {children}
        {onClose && !hasCancelButton ? <CloseButton onPress={onClose} testID="dialog-close" /> : null}
      </View>
    </View>
  </Overlay>
);

/** A dialog with a title, any content, and one or two buttons. */
export const CustomModal = ({
  visible = false,
  title = 'title',
  children,
  button1 = 'cancel',
  button2 = 'confirm',
  buttonAlone,
  onCancel,
  onConfirm,
  danger,
  busy,
  ...frameProps
}: CustomModalProps) => (
  <DialogFrame {...frameProps} visible={visible} title={title} hasCancelButton={!buttonAlone}>
    <DialogContent>
      {typeof children === 'string' ? <Text style={styles.bodyText}>{children}</Text> : children}
    </DialogContent>
    <DialogButtons
      cancel={buttonAlone ? undefined : button1}
      confirm={buttonAlone || button2}
      onCancel={onCancel}
      onConfirm={onConfirm}
      danger={danger}
      busy={busy}
    />
  </DialogFrame>
);

interface DialogContentProps {
  /** Hides the line above the body, for a dialog without a title. */
  hideTopBorder?: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** The content of a dialog. It scrolls if the window is too low, and the buttons below stay visible. */
export const DialogContent = ({ hideTopBorder, style, children }: DialogContentProps) => (
  <AppScrollView
    alwaysBounceVertical={false}
    style={[styles.scroll, hideTopBorder && { borderTopWidth: 0 }]}
    contentContainerStyle={[styles.body, style]}
  >
    {children}
  </AppScrollView>
);

interface DialogButtonsProps {
  cancel?: string;
  confirm?: string;
  /** Shows the confirm button in red, for an action that can't be undone. */
  danger?: boolean;
  onCancel?: () => void;
  onConfirm?: () => unknown;
  busy?: boolean;
}

/** The row of buttons of a dialog. A button without a text isn't shown. */
export function DialogButtons({ cancel, confirm, danger, onCancel, onConfirm, busy }: DialogButtonsProps) {
  const confirmPress = useDoubleTapGuard(onConfirm, slowDoubleTapTime);
  const isBusy = busy || confirmPress.busy;
  return (
    <View style={styles.buttons}>
      {cancel === undefined ? null : (
        <Touch onPress={onCancel} style={styles.button} testID="dialog-cancel">
          <Text style={styles.cancelText}>{cancel}</Text>
        </Touch>
      )}
      {confirm === undefined ? null : (
        <Touch
          onPress={confirmPress.press}
          disabled={isBusy}
          style={[styles.button, cancel !== undefined && styles.divider]}
        >
          {isBusy ? <ActivityIndicator size={20} color={colors.accentDeep} /> : null}
          <Text style={[styles.confirmText, danger && { color: colors.bad }]}>{confirm}</Text>
        </Touch>
      )}
    </View>
  );
}

/** The close button in the corner of a dialog. Needed because not every phone has a back key. */
export const CloseButton = ({ onPress, testID }: { onPress?: () => void; testID?: string }) => (
  <Touch label={t('取消')} onPress={onPress} style={styles.close} testID={testID}>
    <Icon name="close" size={18} color={colors.faint} />
  </Touch>
);

interface WaitingOverlayProps {
  visible: boolean;
  /** Runs for the close button and the back key. */
  onClose?: () => void;
  /** The remaining time, in seconds. Not shown if it is 0. */
  seconds?: number;
}

/** Blocks the screen and shows "waiting..." while a request or a command runs. */
export const WaitingOverlay = ({ visible, onClose, seconds = 0 }: WaitingOverlayProps) => (
  <Overlay visible={visible} layer="waiting" onBackKey={onClose}>
    <DelayedFadeIn delay={250} style={styles.backdrop}>
      <View role="status" style={styles.waitingBox} testID="waiting">
        <ActivityIndicator size={48} color={colors.accent} />
        <Text>waiting...</Text>
        {seconds > 0 ? <Text style={styles.seconds}>{seconds}s</Text> : null}
        <CloseButton onPress={onClose} testID="waiting-close" />
      </View>
    </DelayedFadeIn>
  </Overlay>
);

export interface WaitModalHandle {
  showModalWithCountdown(seconds: number): void;
  startCountdown(): void;
  hideModal(): void;
}

/**
 * A `WaitingOverlay` that can count down some seconds and then hide itself. It is always hidden at first: `modalShow`
 * has no effect before the second render. To wait for the back end, use `runWithOverlay` of `Screen` instead.
 */
export function WaitModal(props: { modalShow?: boolean; onClose: () => void; ref?: Ref<WaitModalHandle> }) {
  const [isVisible, setIsVisible] = useState(false);
  const [countdown, setCountdown] = useState(0);
  const stopTimer = useRef<() => void>(undefined);
  const hasRendered = useRef(false);
  const latestProps = useRef(props);
  useEffect(() => {
    latestProps.current = props;
    if (hasRendered.current) setIsVisible(props.modalShow === true);
    hasRendered.current = true;
  }, [props]);
  useEffect(() => () => stopTimer.current?.(), []);

  const hideModal = useCallback(() => {
    stopTimer.current?.();
    setIsVisible(false);
    setCountdown(0);
    latestProps.current.onClose();
  }, []);
  const runCountdown = useCallback(
    (seconds: number) => {
      stopTimer.current?.();
      let secondsLeft = seconds;
      stopTimer.current = runEvery(1000, () => {
        if (secondsLeft > 1) {
          secondsLeft--;
          setCountdown(secondsLeft);
        } else hideModal();
      });
    },
    [hideModal],
  );
  useImperativeHandle(props.ref, () => ({
    hideModal,
    startCountdown: () => runCountdown(countdown),
    showModalWithCountdown(seconds) {
      setIsVisible(true);
      setCountdown(seconds);
      runCountdown(seconds);
    },
  }));

  return <WaitingOverlay visible={isVisible} onClose={hideModal} seconds={countdown} />;
}

const styles = StyleSheet.create({
  backdrop: { flex: 1, backgroundColor: colors.backdrop, alignItems: 'center', justifyContent: 'center' },
  box: { width: '92%', maxWidth: 440, maxHeight: '86%', backgroundColor: colors.card, borderRadius: radius.card },
  title: { fontSize: font.title, fontWeight: '600', textAlign: 'center', marginVertical: 16, marginHorizontal: 36 },
  scroll: { flexGrow: 0, borderTopWidth: 1, borderColor: colors.line },
  body: { minHeight: 100, padding: 16, justifyContent: 'center' },
  bodyText: { fontSize: font.text, textAlign: 'center', lineHeight: 24 },
  buttons: { flexDirection: 'row', borderTopWidth: 1, borderColor: colors.line },
  button: {
    flex: 1,
    minHeight: 52,
    paddingHorizontal: 8,
    flexDirection: 'row',
    gap: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
  divider: { borderLeftWidth: 1, borderColor: colors.line },
  cancelText: { color: colors.quiet, fontSize: font.text, textAlign: 'center' },
  confirmText: { color: colors.accentDeep, fontSize: font.text, fontWeight: '600', textAlign: 'center' },
  waitingBox: {
    minWidth: 160,
    padding: 24,
    gap: 12,
    alignItems: 'center',
    backgroundColor: colors.card,
    borderRadius: radius.card,
  },
  close: {
    position: 'absolute',
    top: 0,
    right: 0,
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
  },
  seconds: { color: colors.quiet },
});
