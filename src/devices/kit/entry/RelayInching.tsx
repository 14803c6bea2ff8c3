/** The dialog for a relay's hold time. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import type { Inching } from './Inching';
import { InchingDialog } from './InchingDialog';

export const RelayInching = observer(({ inching, onConfirm }: { inching: Inching; onConfirm: () => void }) => {
  const { state } = inching;
  return (
    <InchingDialog
      visible={state.isShowZiSuo}
      title={t('SC1000171')}
      note={t('SC1000172')}
      on={state.jiDianQiZiSuoZhuangTai}
      onSwitch={on => (state.jiDianQiZiSuoZhuangTai = on)}
      timeLabel={t('SC1000175')}
      times={[
        { value: state.baoChiShiJianFen, unit: t('SC1000309'), onChange: text => inching.setFen(text) },
        { value: state.baoChiShiJian, unit: t('SC1000310'), onChange: text => inching.setMiao(text) },
      ]}
      onConfirm={onConfirm}
      onClose={() => (state.isShowZiSuo = false)}
    />
  );
});
