/** The view of a cold store's settings page. */
import { createScreen } from '../../navigation/createScreen';
import { SettingsPage } from '../kit/settings/SettingsPage';
import { ColdStoreSettings } from './ColdStoreSettings';

const ColdStoreSettingsView = ({ screen: { rows, info, link } }: { screen: ColdStoreSettings }) => (
  <SettingsPage rows={rows} info={info} deletable busy={link.busy} upgrades={link.upgrades} />
);

export default createScreen(ColdStoreSettings, ColdStoreSettingsView);
