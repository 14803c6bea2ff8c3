/** Draws the clock's settings. */
import { asScreen } from '../../../navigation/asScreen';
import { RenameDialog } from '../../kit/binding/RenameDialog';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { ClockSettings } from './ClockSettings';

const ClockSettingsView = ({ screen }: { screen: ClockSettings }) => (
  <SettingsPage rows={screen.rows} busy={screen.line.busy}>
    <RenameDialog binding={screen.binding} />
  </SettingsPage>
);

export default asScreen(ClockSettings, ClockSettingsView);
