/** The screen of each record in `pages.ts`. */
import { asScreen } from '../../../navigation/asScreen';
import type { Place } from '../../../navigation/Screen';
import type { ThermostatSettingsParams } from '../../kit/settings/params';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { pages } from './pages';
import { ThermostatSettings } from './ThermostatSettings';

const ThermostatSettingsView = ({ screen: { rows, info, page, line } }: { screen: ThermostatSettings }) => (
  <SettingsPage rows={rows} info={info} deletable={page.deletable} busy={line.busy} upgrades={line.upgrades} />
);

export const settingsScreen = (name: keyof typeof pages) => ({
  default: asScreen(
    class extends ThermostatSettings {
      constructor(place: Place<ThermostatSettingsParams>) {
        super(place, pages[name]);
      }
    },
    ThermostatSettingsView,
  ),
});
