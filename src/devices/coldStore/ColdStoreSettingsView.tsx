/** Draws a cold store's settings page. */
import { asScreen } from '../../navigation/asScreen';
import { SettingsPage } from '../kit/settings/SettingsPage';
import { ColdStoreSettings } from './ColdStoreSettings';

const ColdStoreSettingsView = ({ screen: { rows, info, line } }: { screen: ColdStoreSettings }) => (
  <SettingsPage rows={rows} info={info} deletable busy={line.busy} upgrades={line.upgrades} />
);

export default asScreen(ColdStoreSettings, ColdStoreSettingsView);
