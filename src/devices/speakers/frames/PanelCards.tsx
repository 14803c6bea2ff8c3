/** The chips and the settings of a speaker that speaks in frames. They mark what it has reported, not what was tapped. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { EffectCard, LoopCard, SourceCard } from '../cards/ChipCards';
import { SettingsCard } from '../cards/SettingsCard';
import type { Option } from '../options';
import type { FramePanel } from './FramePanel';
import { codes } from './incoming';
import { heads } from './outgoing';

export interface PanelCardsProps {
  panel: FramePanel;
  customEffect: boolean;
  /** A chip is marked by its own code only. */
  withoutAliases?: boolean;
}

export const PanelCards = observer(({ panel, customEffect, withoutAliases }: PanelCardsProps) => {
  const { state } = panel;
  const chips = (reported: string) => ({
    isMarked: ({ code, alias }: Option) => reported === code || (!withoutAliases && reported === alias),
    onChoice: ({ frame }: Option) => panel.command(frame),
  });
  return (
    <>
      <SourceCard {...chips(state.boFangMoShi)} />
      {state.boFangMoShi === codes.bluetooth ? null : <LoopCard {...chips(state.xunHuanMoShi)} />}
      <EffectCard {...chips(state.yinXiao)} custom={customEffect} />
      {panel.hasVersion() ? (
        <SettingsCard
          title={t('KAIJIBANG设置')}
          promptTone={state.tishiyin}
          passwordEnabled={state.lanyamima}
          onPromptTone={() => panel.toggle(heads.togglePromptTone)}
          onPasswordEnabled={() => panel.toggle(heads.togglePassword)}
          name={panel.lanyaName}
          password={panel.lanyaMiMaValue}
        />
      ) : null}
    </>
  );
});
