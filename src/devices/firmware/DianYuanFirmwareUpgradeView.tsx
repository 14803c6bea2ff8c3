/** The view of the firmware upgrade for power supplies. */
import { createScreen } from '../../navigation/createScreen';
import { joinTexts, t, type TextKey } from '../../shell/i18n';
import { upgradeStages } from '../kit/firmware/firmware';
import { StepTimeline, UpgradeRing } from './UpgradeProgress';
import { DianYuanFirmwareUpgradeScreen } from './DianYuanFirmwareUpgradeScreen';
import { Hint, UpgradePage, VersionComparison } from './UpgradePage';
import type { UpgradeRun } from './UpgradeRun';

/**
 * The stage codes in order. Each code equals its position in the list, which lets `findActiveStep`
 * return a code as an index.
 */
const steps = [0, 1, 2, 3, 4, 5];

/** The `activeIdx` of the `StepTimeline`. */
function findActiveStep({ uiState, stepCode }: UpgradeRun['state']): number | undefined {
  // 6 is one past the last index, so no step is active any more and all six lie before it.
  if (uiState === 'done') return steps.length;
  // The code is negative until the first stage is reported, and until then no step is active.
  const hasReportedStage = stepCode >= 0;
  return uiState === 'running' && hasReportedStage ? stepCode : undefined;
}

/**
 * The state of the run decides what is visible. Before the start there are the timeline and the
 * hint, during the run and after success the ring and the timeline, and after a failure the ring
 * without the timeline.
 */
const SupplyUpgradeView = ({ screen }: { screen: DianYuanFirmwareUpgradeScreen }) => {
  const { uiState, stepCode, writePct } = screen.run.state;
  const writtenText = `${Math.round(writePct)}%`;
  // A code without a text, such as a negative one before the first report, falls back to the
  // general title. Writing has its own title, because the detail line below adds the written
  // percentage to it.
  const title: TextKey =
    stepCode === upgradeStages.writing ? '固件写入中' : (upgradeStages.texts[stepCode] ?? 'SC1000160');
  return (
    <UpgradePage
      screen={screen}
      device={{ icon: 'chip', addressPrefix: 'MAC · ' }}
      versionLabel="DIANYUAN电源固件版本"
      warning="DIANYUAN升级过程请勿断电"
    >
      <VersionComparison screen={screen} />
      {uiState === 'idle' ? null : (
        <UpgradeRing
          run={screen.run}
          title={t(title)}
          detail={stepCode === upgradeStages.writing ? joinTexts(t('固件写入'), `[${writtenText}]`) : t('SC1000160')}
          latestVersion={screen.latestVersion}
        />
      )}
      {uiState === 'fail' ? null : (
        <StepTimeline
          activeIdx={findActiveStep(screen.run.state)}
          steps={steps.map(code => ({
            title: t(upgradeStages.texts[code]!),
            value: code === upgradeStages.writing ? writtenText : undefined,
          }))}
        />
      )}
      {uiState === 'idle' ? <Hint>{t('DIANYUAN升级过程请勿断电')}</Hint> : null}
    </UpgradePage>
  );
};
export default createScreen(DianYuanFirmwareUpgradeScreen, SupplyUpgradeView);
