/** The views for a speaker that is being connected, one that can't be reached, and one that is connected. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { BluetoothIcon, LinkIcon } from '../../../widgets/bluetooth/BleIcons';
import { Button } from '../../../widgets/buttons/Button';
import { EmptyState } from '../../../widgets/EmptyState';
import { Card } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font, cardPadding } from '../../../widgets/theme';
import { WaitingForDevice } from '../../kit/page/WaitingForDevice';
import { PillButton } from './PillButton';

/**
 * Nothing in here reports success or failure, so the parent has to swap this view for one of the
 * other two when the attempt ends.
 */
export const ConnectingPage = () => <WaitingForDevice neverTimesOut text={t('SC1000272')} />;

/**
 * Keeps no state of its own. A press just calls `onReconnect`, and this view stays until the
 * parent renders another one.
 */
export const UnreachablePage = ({ onReconnect }: { onReconnect: () => void }) => (
  <View style={styles.middle}>
    <EmptyState icon="bluetooth" lines={[t('LANYA连接失败')]} />
    <Button text={t('LANYA重新连接')} onPress={onReconnect} style={styles.reconnect} />
  </View>
);

export interface SpeakerCardProps {
  /**
   * May be empty. The heading then shows the `id` instead.
   */
  name: string;
  id: string;
  /** The firmware version. Empty until the speaker reports it. */
  version: string;
  /**
   * Runs directly on the press. The card asks for no confirmation first.
   */
  onDisconnect: () => void;
}

/**
 * The fallbacks test for empty strings, not just for `undefined`, which is why they use `||` and a
 * truthiness check. With the name '' and the id 'M1', both lines read 'M1'. With the version '',
 * the foot shows '--', and with '1.2' it shows the translated label followed by '1.2'.
 */
export const SpeakerCard = ({ name, id, version, onDisconnect }: SpeakerCardProps) => (
  <Card>
    <View style={styles.speaker}>
      <View style={styles.badge}>
        <BluetoothIcon size={24} color={colors.accent} />
      </View>
      <View style={styles.names}>
        <Text role="heading" numberOfLines={1} style={styles.name}>
          {name || id}
        </Text>
        <Text style={styles.id}>{id}</Text>
      </View>
    </View>
    <View style={styles.foot}>
      <Text numberOfLines={1} style={[styles.quiet, styles.version]} testID="version">
        {version ? `${t('LANYA版本')} ${version}` : '--'}
      </Text>
      <PillButton
        text={t('SC1000274')}
        icon={<LinkIcon size={14} color={colors.accentDeep} />}
        onPress={onDisconnect}
      />
    </View>
  </Card>
);

/**
 * `names` and `version` take the width that is left in their rows, so a long text is cut off at
 * one line and doesn't push the button out. The radius of `badge` is half of its side, which makes
 * it a circle.
 */
const styles = StyleSheet.create({
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: cardPadding, backgroundColor: colors.page },
  quiet: { color: colors.quiet },
  reconnect: { minWidth: 180 },
  speaker: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingVertical: 14 },
  badge: {
    width: 48,
    height: 48,
    borderRadius: 24,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  names: { flex: 1, gap: 2 },
  name: { fontSize: font.title, fontWeight: '600' },
  id: { fontSize: font.small, color: colors.quiet },
  foot: {
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  version: { flex: 1, fontSize: font.small },
});
