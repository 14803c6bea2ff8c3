/**
 * The cards with the options and settings of a speaker that uses binary frames. They show the reported values, not the
 * ones that the user has just tapped.
 */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { EffectCard, LoopCard, SourceCard } from '../cards/ChipCards';
import { SettingsCard } from '../cards/SettingsCard';
import type { SpeakerOption } from '../options';
import type { FramePanel } from './FramePanel';
import { statusCodes } from './incoming';
import { newerCommands } from './outgoing';

export interface PanelCardsProps {
  panel: FramePanel;
  hasCustomEffect: boolean;
  /** Ignores `aliasCode` when it looks for the selected option. */
  ignoreAliases?: boolean;
}

export const PanelCards = observer(({ panel, hasCustomEffect, ignoreAliases }: PanelCardsProps) => {
  const { state } = panel;
  const createSelection = (reportedCode: string) => ({
    isSelected: ({ code, aliasCode }: SpeakerOption) =>
      reportedCode === code || (!ignoreAliases && reportedCode === aliasCode),
    onChoice: ({ frame }: SpeakerOption) => panel.sendCommand(frame),
  });
  return (
    <>
      <SourceCard {...createSelection(state.boFangMoShi)} />
      {state.boFangMoShi === statusCodes.bluetooth ? null : <LoopCard {...createSelection(state.xunHuanMoShi)} />}
      <EffectCard {...createSelection(state.yinXiao)} hasCustomEffect={hasCustomEffect} />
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
