/** The view of the firmware upgrade for Wi-Fi modules. */
import { createScreen } from '../../navigation/createScreen';
import { joinTexts, t } from '../../shell/i18n';
import { Card, Row } from '../../widgets/Page';
import { losesNetworkInUpgrade } from '../kit/firmware/firmware';
import { UpgradeRing } from './UpgradeProgress';
import { Hint, NewVersionHint, UpgradePage, VersionComparison } from './UpgradePage';
import { WIFIFirmwareUpgradeScreen } from './WIFIFirmwareUpgradeScreen';

const WifiUpgradeView = ({ screen }: { screen: WIFIFirmwareUpgradeScreen }) => {
  const { uiState, percent } = screen.run.state;
  const pairingHint = losesNetworkInUpgrade(screen.currentVersion) ? t('DIANYUANWIFI升级后设备会下线') : '';
  return (
    <UpgradePage
      screen={screen}
      device={{ icon: 'wifi', addressPrefix: 'WIFI · ' }}
      versionLabel="DIANYUANWIFI模组固件版本"
      warning="WIFISJ请保持设备通电与网络畅通"
    >
      <VersionComparison screen={screen} />
      {uiState === 'idle' ? (
        <NewVersionHint screen={screen} extraText={pairingHint && `\n${pairingHint}`} />
      ) : (
        <UpgradeRing
          run={screen.run}
          caption={t('正在下载')}
          title={joinTexts(t('正在下载'), `[${Math.round(percent)}%]`)}
          detail={t('SC1000160')}
          latestVersion={screen.latestVersion}
        />
      )}
      {uiState === 'running' && pairingHint ? <Hint>{pairingHint}</Hint> : null}
      {uiState === 'done' ? (
        <Card>
          <Row label={t('WIFISJ升级前')} value={screen.currentVersion} />
          <Row label={t('WIFISJ升级后')} value={screen.latestVersion} last />
        </Card>
      ) : null}
    </UpgradePage>
  );
};
export default createScreen(WIFIFirmwareUpgradeScreen, WifiUpgradeView);
