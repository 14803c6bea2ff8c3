/** The one header of all screens, drawn from its kind. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { phone } from '../platform/phone';
import { t } from '../shell/i18n';
import { Icon } from '../widgets/Icon';
import { Text } from '../widgets/Text';
import { headerBackground, headerShade, colors, font, gutter } from '../widgets/theme';
import { Touch } from '../widgets/Touch';
import type { HeaderButton, HeaderKind } from './headers';
import { type RouteName, routeTitle } from './routes';

const headerHeight = phone.osVersion >= 35 ? 120 : 80;

/** The coloured band with a title between two sides. */
export function HeaderBand({
  title,
  left,
  right,
  plain,
  narrowSides = !right,
}: {
  title: string;
  left?: ReactNode;
  right?: ReactNode;
  plain?: boolean;
  /** Neither side holds a text, so the title may have their room. */
  narrowSides?: boolean;
}) {
  const { top } = useSafeAreaInsets();
  return (
    // A phone with a deep notch needs more than the fixed height.
    <View
      style={[
        styles.band,
        { height: Math.max(headerHeight, top + 50), paddingTop: top },
        !plain && styles.backgroundPicture,
      ]}
    >
      <View style={[styles.side, narrowSides && styles.narrow]}>{left}</View>
      <Text role="heading" numberOfLines={2} style={styles.title}>
        {title}
      </Text>
      <View style={[styles.side, narrowSides && styles.narrow, styles.rightSide]}>{right}</View>
    </View>
  );
}

export const BackArrow = ({ onPress }: { onPress: () => void }) => (
  <Touch label={t('返回')} onPress={onPress} style={styles.backArrow} testID="back">
    <Icon name="back" size={32} color={colors.card} />
  </Touch>
);

interface ScreenHeaderProps {
  name: RouteName;
  kind: HeaderKind;
  params: Record<string, unknown>;
  onBack?: () => void;
}

export function ScreenHeader({ name, kind, params, onBack }: ScreenHeaderProps) {
  const titleParam = kind.title === 'param' ? (params.title as string | undefined) : undefined;
  const left = kind.left ? (
    <Touch onPress={onBack} style={styles.button}>
      <Text style={[styles.buttonText, styles.atLeft]}>{t(kind.left)}</Text>
    </Touch>
  ) : onBack ? (
    <BackArrow onPress={onBack} />
  ) : null;
  return (
    <HeaderBand
      title={kind.title === 'none' ? '' : (titleParam ?? routeTitle(name))}
      plain={kind.plain}
      narrowSides={!kind.right || (!kind.left && !!kind.right.icon)}
      left={left}
      right={kind.right && <RightButton button={kind.right} params={params} />}
    />
  );
}

function RightButton({ button, params }: { button: HeaderButton; params: Record<string, unknown> }) {
  const { text, icon, bold, callbackName } = button;
  const content = icon ? (
    <Icon
      name={icon === 'byOrder' ? (params.sort === 2 ? 'byTime' : 'bySequence') : icon}
      size={24}
      color={colors.card}
    />
  ) : (
    <Text style={[styles.buttonText, styles.atRight, bold && styles.bold]}>{t(text)}</Text>
  );
  if (!callbackName) return <View style={styles.button}>{content}</View>;
  const onPress = () => {
    const callback = params[callbackName];
    if (typeof callback === 'function') (callback as () => void)();
  };
  return (
    <Touch label={t(text)} onPress={onPress} style={styles.button} testID="header-button">
      {content}
    </Touch>
  );
}

const styles = StyleSheet.create({
  band: { flexDirection: 'row', alignItems: 'center', backgroundColor: colors.accent },
  backgroundPicture: headerBackground,
  side: { width: 88, alignItems: 'flex-start' },
  narrow: { width: 56 },
  rightSide: { alignItems: 'flex-end' },
  title: { flex: 1, textAlign: 'center', color: colors.card, fontSize: font.title, fontWeight: '700' },
  backArrow: { width: 56, height: 50, paddingLeft: 10, justifyContent: 'center' },
  button: { minWidth: 50, height: 50, paddingHorizontal: gutter, alignItems: 'center', justifyContent: 'center' },
  buttonText: {
    paddingHorizontal: 10,
    paddingVertical: 6,
    borderRadius: 14,
    overflow: 'hidden',
    color: colors.card,
    fontSize: font.small,
    backgroundColor: headerShade,
  },
  // In line with the cards below on its outer side; the title has the room on the other.
  atLeft: { marginRight: -8 },
  atRight: { marginLeft: -8 },
  bold: { fontWeight: '700' },
});
