/** The one header of all screens, drawn from its kind. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { phone } from '../platform/phone';
import { t } from '../shell/i18n';
import { Picture } from '../widgets/Picture';
import { Text } from '../widgets/Text';
import { bandGround, bandShade, colors, font, gutter } from '../widgets/theme';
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
  narrow = !right,
}: {
  title: string;
  left?: ReactNode;
  right?: ReactNode;
  plain?: boolean;
  /** Neither side holds a text, so the title may have their room. */
  narrow?: boolean;
}) {
  const { top } = useSafeAreaInsets();
  return (
    // A phone with a deep notch needs more than the fixed height.
    <View
      style={[styles.band, { height: Math.max(headerHeight, top + 50), paddingTop: top }, !plain && styles.picture]}
    >
      <View style={[styles.side, narrow && styles.narrow]}>{left}</View>
      <Text role="heading" numberOfLines={2} style={styles.title}>
        {title}
      </Text>
      <View style={[styles.side, narrow && styles.narrow, styles.end]}>{right}</View>
    </View>
  );
}

export const BackArrow = ({ onPress }: { onPress: () => void }) => (
  <Touch label={t('返回')} onPress={onPress} style={styles.arrow} testID="back">
    <Picture name="back" size={32} color={colors.card} />
  </Touch>
);

interface ScreenHeaderProps {
  name: RouteName;
  kind: HeaderKind;
  params: Record<string, unknown>;
  onBack?: () => void;
}

export function ScreenHeader({ name, kind, params, onBack }: ScreenHeaderProps) {
  const given = kind.title === 'param' ? (params.title as string | undefined) : undefined;
  const left = kind.left ? (
    <Touch onPress={onBack} style={styles.button}>
      <Text style={[styles.buttonText, styles.atLeft]}>{t(kind.left)}</Text>
    </Touch>
  ) : onBack ? (
    <BackArrow onPress={onBack} />
  ) : null;
  return (
    <HeaderBand
      title={kind.title === 'none' ? '' : (given ?? routeTitle(name))}
      plain={kind.plain}
      narrow={!kind.right || (!kind.left && !!kind.right.picture)}
      left={left}
      right={kind.right && <Right button={kind.right} params={params} />}
    />
  );
}

function Right({ button, params }: { button: HeaderButton; params: Record<string, unknown> }) {
  const { text, picture, bold, call } = button;
  const content = picture ? (
    <Picture
      name={picture === 'byOrder' ? (params.sort === 2 ? 'byTime' : 'bySequence') : picture}
      size={24}
      color={colors.card}
    />
  ) : (
    <Text style={[styles.buttonText, styles.atRight, bold && styles.bold]}>{t(text)}</Text>
  );
  if (!call) return <View style={styles.button}>{content}</View>;
  const press = () => {
    const callback = params[call];
    if (typeof callback === 'function') (callback as () => void)();
  };
  return (
    <Touch label={t(text)} onPress={press} style={styles.button} testID="header-button">
      {content}
    </Touch>
  );
}

const styles = StyleSheet.create({
  band: { flexDirection: 'row', alignItems: 'center', backgroundColor: colors.accent },
  picture: bandGround,
  side: { width: 88, alignItems: 'flex-start' },
  narrow: { width: 56 },
  end: { alignItems: 'flex-end' },
  title: { flex: 1, textAlign: 'center', color: colors.card, fontSize: font.title, fontWeight: '700' },
  arrow: { width: 56, height: 50, paddingLeft: 10, justifyContent: 'center' },
  button: { minWidth: 50, height: 50, paddingHorizontal: gutter, alignItems: 'center', justifyContent: 'center' },
  buttonText: {
    paddingHorizontal: 10,
    paddingVertical: 6,
    borderRadius: 14,
    overflow: 'hidden',
    color: colors.card,
    fontSize: font.small,
    backgroundColor: bandShade,
  },
  // In line with the cards below on its outer side; the title has the room on the other.
  atLeft: { marginRight: -8 },
  atRight: { marginLeft: -8 },
  bold: { fontWeight: '700' },
});
