/** The settings pages that are defined in `pages.ts`. */
import { createScreenVariants } from '../../../navigation/createScreen';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { pages } from './pages';
import { type SupplySettingsLink, SupplySettings } from './SupplySettings';

const SupplySettingsView = ({
  screen: { rows, info, definition, link },
}: {
  screen: SupplySettings<SupplySettingsLink>;
}) => (
  <SettingsPage rows={rows} info={info} deletable={definition.deletable} busy={link.busy} upgrades={link.upgrades} />
);

export default createScreenVariants(SupplySettings<SupplySettingsLink>, SupplySettingsView, pages);
