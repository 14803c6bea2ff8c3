/** The view of `RegulatorSettings`. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { PendingField } from '../../kit/entry/PendingField';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { addressField, RegulatorSettings } from './RegulatorSettings';

const RegulatorSettingsView = ({ screen }: { screen: RegulatorSettings }) => {
  const { rows, info, link, pendingEdit, state, isChannel } = screen;
  const address = (
    <PendingField
      edit={pendingEdit}
      field={addressField}
      reported={state.bus?.address}
      readOnly={!state.bus}
      label={t('INDEXWENDU01设备地址')}
      keyboardType="number-pad"
      testID="address"
    />
  );
  return (
    <SettingsPage
      rows={rows}
      customElements={{ address }}
      info={info}
      deletable={!isChannel}
      busy={link.busy}
      upgrades={link.upgrades}
    />
  );
};

export default createScreen(RegulatorSettings, RegulatorSettingsView);
