/** The settings page of the ZDLK8 series: its rows, and the field for the bus address. */
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { PendingField } from '../../kit/entry/PendingField';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { addressField, RegulatorSettings } from './RegulatorSettings';

const RegulatorSettingsView = ({ screen: { rows, info, link, edit, state } }: { screen: RegulatorSettings }) => {
  const address = (
    <PendingField
      edit={edit}
      field={addressField}
      reported={state.bus?.address}
      label={t('INDEXWENDU01设备地址')}
      keyboardType="number-pad"
      testID="address"
    />
  );
  return (
    <SettingsPage
      rows={rows}
      ownElements={{ address }}
      info={info}
      deletable
      busy={link.busy}
      upgrades={link.upgrades}
    />
  );
};

export default createScreen(RegulatorSettings, RegulatorSettingsView);
