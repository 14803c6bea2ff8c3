/** The screen of each record in `pages.ts`. */
import { asScreens } from '../../../navigation/asScreen';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { pages } from './pages';
import { type Line, SupplySettings } from './SupplySettings';

const SupplySettingsView = ({ screen: { rows, info, record, line } }: { screen: SupplySettings<Line> }) => (
  <SettingsPage rows={rows} info={info} deletable={record.deletable} busy={line.busy} upgrades={line.upgrades} />
);

export default asScreens(SupplySettings<Line>, SupplySettingsView, pages);
