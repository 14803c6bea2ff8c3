/** The chips and the settings of a speaker that speaks in frames. They mark what it has reported, not what was tapped. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { EffectCard, LoopCard, SourceCard } from '../cards/ChipCards';
import { SettingsCard } from '../cards/SettingsCard';
import type { Option } from '../options';
import type { FramePanel } from './FramePanel';
import { statusCodes } from './incoming';
import { newerCommands } from './outgoing';

export interface PanelCardsProps {
  panel: FramePanel;
  hasCustomEffect: boolean;
  /** A chip is marked by its own code only. */
  ignoreAliases?: boolean;
}

export const PanelCards = observer(({ panel, hasCustomEffect, ignoreAliases }: PanelCardsProps) => {
  const { state } = panel;
  const selectionFor = (reportedCode: string) => ({
    isSelected: ({ code, aliasCode }: Option) =>
      reportedCode === code || (!ignoreAliases && reportedCode === aliasCode),
    onChoice: ({ frame }: Option) => panel.sendCommand(frame),
  });
  return (
    <>
      <SourceCard {...selectionFor(state.boFangMoShi)} />
      {state.boFangMoShi === statusCodes.bluetooth ? null : <LoopCard {...selectionFor(state.xunHuanMoShi)} />}
      <EffectCard {...selectionFor(state.yinXiao)} hasCustomEffect={hasCustomEffect} />
      {panel.hasVersion() ? (
        <SettingsCard
          title={t('KAIJIBANG设置')}
          promptTone={state.tishiyin}
          passwordEnabled={state.lanyamima}
          onPromptTone={() => panel.toggleSetting(newerCommands.togglePromptTone)}
          onPasswordEnabled={() => panel.toggleSetting(newerCommands.togglePassword)}
          name={panel.lanyaName}
          password={panel.lanyaMiMaValue}
        />
      ) : null}
    </>
  );
});
