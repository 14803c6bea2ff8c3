/**
 * The dialogs of a panel. They aren't part of its card, so they stay open if the channel is missing in a later report.
 */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { InchingDialog } from '../../kit/entry/InchingDialog';
import { PowerOnDialog } from '../../kit/entry/PowerOnDialog';
import type { Panel } from './Panel';

const powerOnTexts = ['SC1000222', 'SC1000221', '上电保持'] as const;

export const PanelDialogs = observer(({ panel }: { panel: Panel }) => {
  const { state, inching } = panel;
  return (
    <>
      <PowerOnDialog
        visible={state.selectShangDianVisable}
        closeOnTitlePress
        texts={powerOnTexts}
        order={[0, 1, 2]}
        onChoice={value => panel.setPowerOnState(value)}
        onClose={() => (state.selectShangDianVisable = false)}
      />
      <InchingDialog
        visible={inching.state.isShowZiSuo}
        title={t('SC1000171')}
        on={inching.state.isOn}
        onSwitch={on => inching.jiDianQiZiSuoKaiGuan(on)}
        timeLabel={t('SC1000175')}
        allowsDecimals
        times={[
          {
            value: inching.form.values.baoChiShiJian ?? '',
            unit: t('SC1000310'),
            onChange: text => inching.changeHoldTime(text),
          },
        ]}
        onConfirm={() => inching.jiDianQiZiSuoUpdate()}
        onClose={() => (inching.state.isShowZiSuo = false)}
      />
    </>
  );
});
