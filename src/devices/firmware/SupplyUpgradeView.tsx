/** The page on which the chip of a power supply gets new firmware. */
import { asScreen } from '../../navigation/asScreen';
import { joined, t, type TextKey } from '../../shell/i18n';
import { stages } from '../kit/firmware/firmware';
import { StepTimeline, UpgradeRing } from './UpgradeProgress';
import { DianYuanFirmwareUpgradeScreen } from './SupplyUpgrade';
import { Hint, UpgradePage, Versions } from './UpgradePage';

const steps = [0, 1, 2, 3, 4, 5];

const SupplyUpgradeView = ({ screen }: { screen: DianYuanFirmwareUpgradeScreen }) => {
  const { uiState, stepCode, writePct } = screen.run.state;
  const written = `${Math.round(writePct)}%`;
  const title: TextKey = stepCode === stages.writing ? '固件写入中' : (stages.texts[stepCode] ?? 'SC1000160');
  const active = uiState === 'done' ? -1 : uiState === 'running' && stepCode >= 0 ? stepCode : undefined;
  return (
    <UpgradePage
      screen={screen}
      device={{ picture: 'chip', line: 'MAC · ' }}
      part="DIANYUAN电源固件版本"
      tip="DIANYUAN升级过程请勿断电"
    >
      <Versions screen={screen} />
      {uiState === 'idle' ? null : (
        <UpgradeRing
          run={screen.run}
          title={t(title)}
          line={stepCode === stages.writing ? joined(t('固件写入'), `[${written}]`) : t('SC1000160')}
          latest={screen.latest}
        />
      )}
      {uiState === 'fail' ? null : (
        <StepTimeline
          activeIdx={active}
          steps={steps.map(code => ({
            title: t(stages.texts[code]!),
            value: code === stages.writing ? written : undefined,
          }))}
        />
      )}
      {uiState === 'idle' ? <Hint>{t('DIANYUAN升级过程请勿断电')}</Hint> : null}
    </UpgradePage>
  );
};
export default asScreen(DianYuanFirmwareUpgradeScreen, SupplyUpgradeView);
