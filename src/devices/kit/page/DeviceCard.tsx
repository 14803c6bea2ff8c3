/** The first card on a device's screen: its name, whether it is online, and its firmware. */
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
import { useHasReplyTimedOut } from './useHasReplyTimedOut';

export interface DeviceCardProps {
  screen: {
    /** `fname` is the name of the device's category. */
    params: { fname?: string };
    device: Pick<DeviceRecord, 'guJianBanBen'>;
    binding: DeviceBinding;
    state: {
      /** Whether the device is online. `undefined` until the broker reports it. */
      zaiXian?: boolean;
      /** The firmware version of the Wi-Fi module. */
      guJianVersion: string;
    };
    upgrade: Upgrade;
    /** Upgrades the firmware of the Wi-Fi module. */
    guJianShengJi(): void;
  };
  /** Replaces the version of the Wi-Fi module's firmware if there is no newer one. By default, the version is shown. */
  upToDateText?: string;
}

/** A tap on the name opens the rename dialog. */
export const DeviceCard = observer(({ screen, upToDateText }: DeviceCardProps) => {
  const { fname } = screen.params;
  const { nickName, state: bindingState } = screen.binding;
  const hasTimedOut = useHasReplyTimedOut();
  const { zaiXian: reportedOnline, guJianVersion } = screen.state;
  // Without a report, the device counts as offline after a while.
  const zaiXian = reportedOnline === undefined && hasTimedOut ? false : reportedOnline;
  const { guJianBanBen } = screen.device;
  const hasLatestFirmware = isUpToDate(guJianVersion, guJianBanBen);
  const getFirmwareText = () => {
    if (!zaiXian && !guJianVersion) return '--';
    if (hasLatestFirmware) return upToDateText ?? guJianVersion;
    return joinTexts(t('SC1000158'), ':', guJianBanBen ?? '');
  };
  return (
    <Card>
      <Touch
        label={`${nickName} ${t('SC1000188')}`}
        onPress={() => (bindingState.isShowUpdateName = true)}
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
            {getFirmwareText()}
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
  // Wraps, so that the version moves below its label if there is too little room beside the upgrade button.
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
