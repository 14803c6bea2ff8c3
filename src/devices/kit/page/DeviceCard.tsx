/** The head of a device's page: who it is, whether it is online, and its firmware. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joinTexts, t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { DeviceRecord } from '../../record';
import type { DeviceBinding } from '../binding/DeviceBinding';
import { isUpToDate } from '../firmware/firmware';
import type { Upgrade } from '../firmware/Upgrade';
import { UpgradeButton } from './UpgradeButton';
import { useHasTimedOut } from './useHasTimedOut';

export interface DeviceCardProps {
  screen: {
    /** `fname` is the category. */
    params: { fname?: string };
    device: Pick<DeviceRecord, 'guJianBanBen'>;
    binding: DeviceBinding;
    /** `zaiXian` is missing until the broker has told; `guJianVersion` is the firmware of the Wi-Fi module. */
    state: { zaiXian?: boolean; guJianVersion: string };
    upgrade: Upgrade;
    guJianShengJi(): void;
  };
  /** Stands in the version's place while there is no newer one. */
  upToDateText?: string;
}

/** A tap on the name renames the device. */
export const DeviceCard = observer(({ screen, upToDateText }: DeviceCardProps) => {
  const { fname } = screen.params;
  const { nickName, state } = screen.binding;
  const hasTimedOut = useHasTimedOut();
  const { zaiXian = hasTimedOut ? false : undefined, guJianVersion } = screen.state;
  const { guJianBanBen } = screen.device;
  const hasLatestFirmware = isUpToDate(guJianVersion, guJianBanBen);
  const isVersionKnown = zaiXian || guJianVersion;
  return (
    <Card>
      <Touch
        label={`${nickName} ${t('SC1000188')}`}
        onPress={() => (state.isShowUpdateName = true)}
        style={styles.header}
        testID="device-card"
      >
        <View style={[styles.onlineIcon, { backgroundColor: zaiXian ? colors.good : colors.quiet }]}>
          <Icon name={zaiXian === false ? 'wifiOff' : 'wifi'} size={26} color={colors.card} />
        </View>
        <View style={styles.names}>
          {fname ? (
            <Text numberOfLines={1} style={styles.category}>
              {fname}
            </Text>
          ) : null}
          <View style={styles.name}>
            <Text style={styles.nickName}>{nickName}</Text>
            <Icon name="edit" size={16} color={colors.faint} />
          </View>
          <Text style={[styles.onlineText, { color: zaiXian ? colors.good : colors.quiet }]} testID="online">
            {zaiXian === undefined ? '--' : t(zaiXian ? 'SC100079' : 'SC100080')}
          </Text>
        </View>
      </Touch>
      <View style={styles.firmware}>
        <View style={styles.firmwareVersion}>
          <Text style={styles.firmwareLabel}>{t('SC1000156')}</Text>
          <Text style={styles.versionText} testID="firmware">
            {!isVersionKnown
              ? '--'
              : hasLatestFirmware
                ? (upToDateText ?? guJianVersion)
                : joinTexts(t('SC1000158'), ':', guJianBanBen ?? '')}
          </Text>
        </View>
        {hasLatestFirmware || !zaiXian ? null : <UpgradeButton screen={screen} />}
      </View>
    </Card>
  );
});

const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: 14, paddingVertical: 16 },
  onlineIcon: { width: 52, height: 52, borderRadius: 26, alignItems: 'center', justifyContent: 'center' },
  names: { flex: 1, gap: 2 },
  category: { fontSize: font.small, color: colors.quiet },
  name: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  nickName: { flexShrink: 1, fontSize: font.title, fontWeight: '600' },
  onlineText: { fontSize: font.small, fontWeight: '600' },
  firmware: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  // Where both don't fit beside the button, the version goes below its label.
  firmwareVersion: {
    flex: 1,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    columnGap: 8,
    paddingVertical: 8,
  },
  firmwareLabel: { flexGrow: 1, color: colors.quiet },
  versionText: { fontVariant: ['tabular-nums'] },
});
