/** The clock's settings page. */
import { createScreen } from '../../../navigation/createScreen';
import { RenameDialog } from '../../kit/binding/RenameDialog';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { ClockSettings } from './ClockSettings';

const ClockSettingsView = ({ screen }: { screen: ClockSettings }) => (
  <SettingsPage rows={screen.rows} busy={screen.link.busy}>
    <RenameDialog binding={screen.binding} />
  </SettingsPage>
);

export default createScreen(ClockSettings, ClockSettingsView);
