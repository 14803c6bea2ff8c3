/** The settings page of the ZDLK8 series: its rows, and the field for the bus address. */
import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { PendingField } from '../../kit/entry/PendingField';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { addressField, RegulatorSettings } from './RegulatorSettings';

const RegulatorSettingsView = ({ screen: { rows, info, line, edit, state } }: { screen: RegulatorSettings }) => {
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
  return <SettingsPage rows={rows} own={{ address }} info={info} deletable busy={line.busy} upgrades={line.upgrades} />;
};

export default asScreen(RegulatorSettings, RegulatorSettingsView);
