/** The screen of each record in `pages.ts`. */
import { asScreens } from '../../../navigation/asScreen';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { pages } from './pages';
import { ThermostatSettings } from './ThermostatSettings';

const ThermostatSettingsView = ({ screen: { rows, info, page, line } }: { screen: ThermostatSettings }) => (
  <SettingsPage rows={rows} info={info} deletable={page.deletable} busy={line.busy} upgrades={line.upgrades} />
);

export default asScreens(ThermostatSettings, ThermostatSettingsView, pages);
