/** The dialog for the inching setting of a relay. */
import { observer } from 'mobx-react-lite';

import { t } from '../../../shell/i18n';
import type { Inching } from './Inching';
import { InchingDialog } from './InchingDialog';

export const RelayInchingDialog = observer(({ inching, onConfirm }: { inching: Inching; onConfirm: () => void }) => {
  const { jiDianQiZiSuoZhuangTai, baoChiShiJianFen, baoChiShiJian } = inching.form.values;
  return (
    <InchingDialog
      visible={inching.state.isShowZiSuo}
      title={t('SC1000171')}
      note={t('SC1000172')}
      on={jiDianQiZiSuoZhuangTai}
      onSwitch={on => inching.form.changeSettings({ jiDianQiZiSuoZhuangTai: on })}
      timeLabel={t('SC1000175')}
      times={[
        { value: baoChiShiJianFen, unit: t('SC1000309'), onChange: text => inching.setMinutes(text) },
        { value: baoChiShiJian, unit: t('SC1000310'), onChange: text => inching.setSeconds(text) },
      ]}
      onConfirm={onConfirm}
      onClose={() => inching.close()}
    />
  );
});
