/** The settings page of a multi-channel controller: its rows, and the dialog for a channel's name. */
import { asScreen } from '../../../navigation/asScreen';
import { NameDialog } from '../../kit/binding/RenameDialog';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { IndexDuoLu } from './IndexDuoLu';

const IndexDuoLuView = ({ screen }: { screen: IndexDuoLu }) => {
  const { rows, info, line, state } = screen;
  return (
    <SettingsPage rows={rows} info={info} deletable busy={line.busy} upgrades={line.upgrades}>
      <NameDialog
        visible={state.nowUpdateTongDao !== undefined}
        name={state.nowUpdateSheBeiNickName}
        onChange={name => (state.nowUpdateSheBeiNickName = name)}
        onConfirm={() => void screen.xiuGaiTongDaoNickName()}
        onOutside={() => (state.nowUpdateTongDao = undefined)}
      />
    </SettingsPage>
  );
};

export default asScreen(IndexDuoLu, IndexDuoLuView);
