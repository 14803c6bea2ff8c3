/** The page on which a device's Wi-Fi module gets new firmware. */
import { asScreen } from '../../navigation/asScreen';
import { joined, t } from '../../shell/i18n';
import { Card, Row } from '../../widgets/Page';
import { UpgradeRing } from './UpgradeProgress';
import { Hint, NewVersion, UpgradePage, Versions } from './UpgradePage';
import { WIFIFirmwareUpgradeScreen } from './WifiUpgrade';

const WifiUpgradeView = ({ screen }: { screen: WIFIFirmwareUpgradeScreen }) => {
  const { uiState, percent } = screen.run.state;
  const offline = t('DIANYUANWIFI升级后设备会下线');
  return (
    <UpgradePage
      screen={screen}
      device={{ picture: 'wifi', line: 'WIFI · ' }}
      part="DIANYUANWIFI模组固件版本"
      tip="WIFISJ请保持设备通电与网络畅通"
    >
      <Versions screen={screen} />
      {uiState === 'idle' ? (
        <NewVersion screen={screen} more={`\n${offline}`} />
      ) : (
        <UpgradeRing
          run={screen.run}
          caption={t('正在下载')}
          title={joined(t('正在下载'), `[${Math.round(percent)}%]`)}
          line={t('SC1000160')}
          latest={screen.latest}
        />
      )}
      {uiState === 'running' ? <Hint>{offline}</Hint> : null}
      {uiState === 'done' ? (
        <Card>
          <Row label={t('WIFISJ升级前')} value={screen.current} />
          <Row label={t('WIFISJ升级后')} value={screen.latest} last />
        </Card>
      ) : null}
    </UpgradePage>
  );
};
export default asScreen(WIFIFirmwareUpgradeScreen, WifiUpgradeView);
