/** A sheet that slides in from the lower edge of the screen. It doesn't close itself. */
import { type ReactNode, use, useEffect, useState } from 'react';
import { Animated, Pressable, StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';

import { supportsNativeDriver } from '../../platform/display/supportsNativeDriver';
import { t } from '../../shell/i18n';
import { Icon } from '../Icon';
import { Text } from '../Text';
import { colors, font, cardPadding } from '../theme';
import { Touch } from '../Touch';
import { CloseButton } from './dialogs';
import { Overlay } from './Overlay';

export interface SheetProps {
  visible: boolean;
  title: string;
  /** Runs for a tap above the sheet or on its close button, and for the back key. */
  onClose: () => void;
  /** Adds a button with a check mark at the right of the title. The close button is then at the left. */
  onConfirm?: () => void;
  /** Adds a button at the left of the title. Ignored if there is an `onConfirm`. */
  action?: { label: string; icon: ReactNode; onPress: () => void };
  /** The sheet doesn't scroll. Wrap long content in a scroll view. */
  children: ReactNode;
}

export const Sheet = ({ visible, ...sheet }: SheetProps) => (
  <Overlay visible={visible} onBackKey={sheet.onClose}>
    <SheetPanel {...sheet} />
  </Overlay>
);

function SheetPanel({ title, onClose, onConfirm, action, children }: Omit<SheetProps, 'visible'>) {
  const [translateY] = useState(() => new Animated.Value(120));
  useEffect(() => {
    Animated.timing(translateY, { toValue: 0, duration: 180, useNativeDriver: supportsNativeDriver }).start();
  }, [translateY]);
  const paddingBottom = cardPadding + (use(SafeAreaInsetsContext)?.bottom ?? 0);
  const checkIcon = <Icon name="check" color={colors.accent} />;
  const cornerButton = onConfirm ? { label: t('确认'), icon: checkIcon, onPress: onConfirm } : action;
  return (
    <>
      <Pressable aria-hidden tabIndex={-1} onPress={onClose} style={styles.backdrop} testID="outside" />
      <Animated.View
        role="dialog"
        aria-label={title}
        style={[styles.sheet, { paddingBottom, transform: [{ translateY }] }]}
      >
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
        {children}
        <View style={[styles.corner, onConfirm ? styles.left : styles.right]}>
          <CloseButton onPress={onClose} testID="sheet-close" />
        </View>
        {cornerButton ? (
          <Touch
            label={cornerButton.label}
            onPress={cornerButton.onPress}
            style={[styles.corner, onConfirm ? styles.right : styles.left]}
          >
            {cornerButton.icon}
          </Touch>
        ) : null}
      </Animated.View>
    </>
  );
}

const styles = StyleSheet.create({
  backdrop: { flex: 1, backgroundColor: colors.backdrop, cursor: 'auto' },
  sheet: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    maxHeight: '86%',
    paddingHorizontal: cardPadding,
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: colors.card,
  },
  corner: { position: 'absolute', top: 0, width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  left: { left: 0 },
  right: { right: 0 },
  title: { marginVertical: 14, marginHorizontal: 32, fontSize: font.text, fontWeight: '600', textAlign: 'center' },
});
