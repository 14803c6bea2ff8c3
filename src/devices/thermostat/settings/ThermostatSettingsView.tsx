/** One screen for each settings page in `pages.ts`. */
import { createScreenVariants } from '../../../navigation/createScreen';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { pages } from './pages';
import { ThermostatSettings } from './ThermostatSettings';

const ThermostatSettingsView = ({ screen: { rows, info, page, link } }: { screen: ThermostatSettings }) => (
  <SettingsPage rows={rows} info={info} deletable={page.deletable} busy={link.busy} upgrades={link.upgrades} />
);

export default createScreenVariants(ThermostatSettings, ThermostatSettingsView, pages);
