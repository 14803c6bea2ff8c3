/** The header of a screen. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { phone } from '../platform/phone';
import { t, type TextKey } from '../shell/i18n';
import { Icon } from '../widgets/Icon';
import { Text } from '../widgets/Text';
import { headerBackground, headerShade, colors, font, gutter } from '../widgets/theme';
import { Touch } from '../widgets/Touch';
import type { HeaderButton, HeaderKind } from './headers';
import { type RouteName, routeTitle } from './routes';

// From Android 15 on, `osVersion` is 35 or more. Older Android versions and iPhones have lower numbers.
const headerHeight = phone.osVersion >= 35 ? 120 : 80;

/** The colored area at the top, with a title between a left and a right side. */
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
  /** Makes both sides narrow, to give the title more space. For headers without text at the sides. */
  narrowSides?: boolean;
}) {
  const { top } = useSafeAreaInsets();
  return (
    // `headerHeight` is too small for phones with a deep notch.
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
  // A text needs a wide side, but an icon or the back arrow doesn't. Both sides have the same width, so that the
  // title is centered.
  const hasTextAtSide = kind.left !== undefined || (kind.right !== undefined && !kind.right.icon);
  return (
    <HeaderBand
      title={kind.title === 'none' ? '' : (titleParam ?? routeTitle(name))}
      plain={kind.plain}
      narrowSides={!hasTextAtSide}
      left={<LeftButton text={kind.left} onBack={onBack} />}
      right={kind.right && <RightButton button={kind.right} params={params} />}
    />
  );
}

function LeftButton({ text, onBack }: { text?: TextKey; onBack?: () => void }) {
  if (text)
    return (
      <Touch onPress={onBack} style={styles.button}>
        <Text style={[styles.buttonText, styles.atLeft]}>{t(text)}</Text>
      </Touch>
    );
  return onBack ? <BackArrow onPress={onBack} /> : null;
}

function RightButton({ button, params }: { button: HeaderButton; params: Record<string, unknown> }) {
  const { text, icon, bold, callbackParam } = button;
  const sortIcon = params.sort === 2 ? 'byTime' : 'bySequence';
  const content = icon ? (
    <Icon name={icon === 'byOrder' ? sortIcon : icon} size={24} color={colors.card} />
  ) : (
    <Text style={[styles.buttonText, styles.atRight, bold && styles.bold]}>{t(text)}</Text>
  );
  if (!callbackParam) return <View style={styles.button}>{content}</View>;
  const onPress = () => {
    const callback = params[callbackParam];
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
  // The negative margins give the title more space. The outer sides line up with the cards on the page.
  atLeft: { marginRight: -8 },
  atRight: { marginLeft: -8 },
  bold: { fontWeight: '700' },
});
