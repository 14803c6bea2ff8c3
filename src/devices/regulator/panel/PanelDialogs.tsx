/** A panel's two dialogs. They stand apart from its card, so that they stay when a channel has vanished. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { InchingDialog } from '../../kit/entry/InchingDialog';
import type { Panel } from './Panel';

const powerOnStates = ['SC1000222', 'SC1000221', '上电保持'] as const;

export const PanelDialogs = observer(({ panel }: { panel: Panel }) => {
  const { state, inching } = panel;
  return (
    <>
      <ChoiceDialog
        visible={state.selectShangDianVisable}
        title={t('SC1000257')}
        titleCloses
        choices={powerOnStates.map((key, value) => ({ label: t(key), value }))}
        onChoice={value => panel.setPowerOn(value)}
        onClose={() => (state.selectShangDianVisable = false)}
      />
      <InchingDialog
        visible={inching.state.isShowZiSuo}
        title={t('SC1000171')}
        on={inching.state.isOn}
        onSwitch={on => inching.jiDianQiZiSuoKaiGuan(on)}
        timeLabel={t('SC1000175')}
        withPoint
        times={[
          {
            value: inching.text,
            unit: t('SC1000310'),
            onFocus: () => inching.focus(),
            onChange: text => inching.type(text),
          },
        ]}
        onConfirm={() => inching.jiDianQiZiSuoUpdate()}
        onClose={() => (inching.state.isShowZiSuo = false)}
      />
    </>
  );
});
