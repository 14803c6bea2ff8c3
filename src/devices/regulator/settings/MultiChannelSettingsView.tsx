/** The view of a multi-channel controller's settings page. */
import { createScreen } from '../../../navigation/createScreen';
import { NameDialog } from '../../kit/binding/RenameDialog';
import { SettingsPage } from '../../kit/settings/SettingsPage';
import { MultiChannelSettings } from './MultiChannelSettings';

const MultiChannelSettingsView = ({ screen }: { screen: MultiChannelSettings }) => {
  const { rows, info, link, state } = screen;
  return (
    <SettingsPage rows={rows} info={info} deletable busy={link.busy} upgrades={link.upgrades}>
      <NameDialog
        visible={state.nowUpdateTongDao !== undefined}
        name={state.nowUpdateSheBeiNickName}
        onChange={name => (state.nowUpdateSheBeiNickName = name)}
        onConfirm={() => screen.xiuGaiTongDaoNickName()}
        onClose={() => (state.nowUpdateTongDao = undefined)}
      />
    </SettingsPage>
  );
};

export default createScreen(MultiChannelSettings, MultiChannelSettingsView);
