/** The layout of the upgrade screens, and the components for its content. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../shell/i18n';
import { Button } from '../../widgets/buttons/Button';
import { Card, Page, Row } from '../../widgets/Page';
import { Icon, type IconName } from '../../widgets/Icon';
import { Text } from '../../widgets/Text';
import { colors, font, radius } from '../../widgets/theme';
import type { UpgradeScreen } from './UpgradeScreen';

const buttonTexts = { idle: '立即升级', running: 'SC1000160', done: '完成', fail: 'WIFISJ重新升级' } as const;

export interface UpgradePageProps {
  screen: UpgradeScreen;
  /** Adds a card with the name and the MAC address of the device. */
  device?: { icon: IconName; addressPrefix: string };
  /** Says which firmware the version belongs to, for example that of the Wi-Fi module. */
  versionLabel?: TextKey;
  /** Shown below the button: what the user must not do during the upgrade. */
  warning?: TextKey;
  /** Only shown if there is a newer version. */
  children: ReactNode;
}

export const UpgradePage = observer(({ screen, device, versionLabel, warning, children }: UpgradePageProps) => {
  const { uiState } = screen.run.state;
  const textBelowButton = uiState === 'done' ? '设备已恢复在线可正常使用' : warning;
  return (
    <Page
      testID="upgrade-page"
      footer={
        uiState === 'latest' || (uiState === 'running' && !warning) ? null : (
          <View style={styles.footer}>
            <Button
              text={t(buttonTexts[uiState])}
              icon={uiState === 'idle' || uiState === 'fail' ? 'upgrade' : undefined}
              disabled={uiState === 'running'}
              onPress={() => screen.handleMainPress()}
            />
            {textBelowButton ? <Text style={styles.tip}>{t(textBelowButton)}</Text> : null}
          </View>
        )
      }
    >
      {device ? (
        <Card style={styles.device}>
          <View style={styles.badge}>
            <Icon name={device.icon} size={24} color={colors.accent} />
          </View>
          <View style={styles.fill}>
            <Text numberOfLines={1} style={styles.name}>
              {screen.nickName}
            </Text>
            <Text numberOfLines={1} style={styles.small}>
              {device.addressPrefix + screen.macAddress}
            </Text>
          </View>
        </Card>
      ) : null}
      {uiState === 'latest' ? (
        <UpToDateCards
          version={versionLabel ? screen.currentVersion : screen.latestVersion}
          versionLabel={versionLabel}
        />
      ) : (
        children
      )}
    </Page>
  );
});

const UpToDateCards = ({ version, versionLabel }: { version: string; versionLabel?: TextKey }) => (
  <>
    <Card style={styles.latest}>
      <View style={styles.check}>
        <Icon name="check" size={40} color={colors.good} />
      </View>
      <Text style={styles.title}>{t('当前已是最新版本')}</Text>
      <Text style={styles.small}>{`${t('固件版本')} ${version}`}</Text>
    </Card>
    {versionLabel ? (
      <Card>
        <Row label={t(versionLabel)} value={version} last />
      </Card>
    ) : null}
  </>
);

export const VersionComparison = ({ screen }: { screen: UpgradeScreen }) => (
  <Card style={styles.versions}>
    <VersionColumn label={t('当前固件版本')} version={screen.currentVersion} tag={t('已安装')} />
    <Text aria-hidden style={styles.arrow}>
      →
    </Text>
    <VersionColumn label={t('最新固件版本')} version={screen.latestVersion} tag="NEW" isNew />
  </Card>
);

const VersionColumn = ({
  label,
  version,
  tag,
  isNew,
}: {
  label: string;
  version: string;
  tag: string;
  isNew?: true;
}) => (
  <View style={styles.version}>
    <Text style={[styles.small, styles.center]}>{label}</Text>
    <Text numberOfLines={1} adjustsFontSizeToFit style={[styles.number, isNew && { color: colors.accentDeep }]}>
      {version}
    </Text>
    <Text style={[styles.tag, isNew && styles.newTag]}>{tag}</Text>
  </View>
);

export const Hint = ({ icon = 'info', children }: { icon?: IconName; children: ReactNode }) => (
  <View style={styles.hint}>
    <Icon name={icon} size={20} color={colors.accent} />
    <Text style={styles.hintText}>{children}</Text>
  </View>
);

/** Recommends the new version. `extraText` is added at the end. */
export const NewVersionHint = ({ screen, extraText = '' }: { screen: UpgradeScreen; extraText?: string }) => (
  <Hint icon="upgrade">
    {`${t('检测到新固件')} `}
    <Text style={styles.bold}>{screen.latestVersion}</Text>
    {t('修复已知问题并优化稳定性建议尽快升级') + extraText}
  </Hint>
);

const styles = StyleSheet.create({
  fill: { flex: 1, gap: 2 },
  center: { textAlign: 'center' },
  bold: { fontWeight: '600' },
  small: { color: colors.quiet, fontSize: font.small, lineHeight: 18 },
  footer: { gap: 10 },
  // Always has room for two lines, so that the button doesn't move when the text changes.
  tip: { color: colors.quiet, fontSize: font.small, lineHeight: 17, minHeight: 34, textAlign: 'center' },
  device: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingVertical: 14 },
  badge: {
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.accentSoft,
  },
  name: { fontSize: font.text, fontWeight: '600' },
  latest: { alignItems: 'center', gap: 8, paddingVertical: 36 },
  check: {
    width: 76,
    height: 76,
    borderRadius: 38,
    marginBottom: 8,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.goodSoft,
  },
  title: { fontSize: font.title, fontWeight: '600' },
  // Aligned at the bottom, because one of the two labels may need two lines.
  versions: { flexDirection: 'row', alignItems: 'flex-end', paddingVertical: 18 },
  version: { flex: 1, alignItems: 'center', gap: 6 },
  arrow: { marginBottom: 28, color: colors.quiet, fontSize: font.title, lineHeight: 34 },
  number: { fontSize: font.large, lineHeight: 34, fontWeight: '600' },
  tag: {
    fontSize: font.tiny,
    lineHeight: 16,
    color: colors.quiet,
    backgroundColor: colors.page,
    paddingHorizontal: 10,
    paddingVertical: 3,
    borderRadius: 10,
    overflow: 'hidden',
  },
  newTag: { color: colors.accentDeep, backgroundColor: colors.accentSoft, fontWeight: '600' },
  hint: {
    flexDirection: 'row',
    gap: 10,
    padding: 14,
    borderRadius: radius.card,
    backgroundColor: colors.accentSoft,
  },
  hintText: { flex: 1, fontSize: font.small, lineHeight: 21 },
});
