/** The view of a multi-channel controller's screen. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Card, CardHeader, Page, Row } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { colors, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { KeypadView } from '../../kit/entry/KeypadView';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { OfflineView } from '../../kit/page/OfflineView';
import { PowerButtons } from '../../kit/page/PowerButton';
import type { Panel } from '../panel/Panel';
import { PanelDialogs } from '../panel/PanelDialogs';
import { PanelView } from '../panel/PanelView';
import { MultiChannelController } from './MultiChannelController';
import { ChannelOverview } from './ChannelOverview';

interface Props {
  screen: MultiChannelController;
}

const settingLabelsAndIcons = {
  beep: { label: '提示音', icons: ['bellOff', 'bellRing'] },
  lock: { label: '按键锁', icons: ['unlocked', 'lock'] },
} as const;

/** Leaves an empty space while the setting is unknown. */
const SettingButton = observer(({ screen, name }: Props & { name: keyof typeof settingLabelsAndIcons }) => {
  const state = screen.controllerState[name];
  const icon = settingLabelsAndIcons[name].icons[state];
  if (!icon) return <View style={styles.key} />;
  const on = state === 1;
  return (
    <Touch
      role="switch"
      on={on}
      label={t(settingLabelsAndIcons[name].label)}
      hitSlop={4}
      onPress={() => screen.toggleSetting(name)}
      style={[styles.key, { backgroundColor: on ? colors.accentSoft : colors.page }]}
    >
      <Icon name={icon} size={22} color={on ? colors.accentDeep : colors.quiet} />
    </Touch>
  );
});

const SettingButtons = observer(({ screen }: Props) =>
  Number.isNaN(screen.controllerState.beep) && Number.isNaN(screen.controllerState.lock) ? null : (
    <View style={styles.keys}>
      <SettingButton screen={screen} name="beep" />
      <SettingButton screen={screen} name="lock" />
    </View>
  ),
);

const PowerControls = observer(({ screen }: Props) => (
  <View style={styles.controls}>
    <PowerButtons reportedValue={screen.controllerState.e_stop} onPress={on => screen.setPower(on)} />
  </View>
));

const ChannelCard = observer(({ screen, channelIndex, panel }: Props & { channelIndex: number; panel: Panel }) => {
  const name = screen.getChannelName(channelIndex);
  return (
    <View testID={`channel-${channelIndex + 1}`}>
      <Card>
        <Touch label={name} onPress={() => screen.openChannel(channelIndex)}>
          <CardHeader title={name}>
            {channelIndex < screen.childDeviceCount ? <Icon name="settings" size={22} color={colors.quiet} /> : null}
          </CardHeader>
        </Touch>
        <PanelView panel={panel} />
      </Card>
    </View>
  );
});

/**
 * Shown instead of the panels while the controller is offline. A tap opens the screen of the channel, which still shows
 * the history.
 */
const ChannelRows = observer(({ screen }: Props) => (
  <Card>
    {Array.from({ length: screen.childDeviceCount }, (_, channelIndex) => (
      <Row
        key={channelIndex}
        label={screen.getChannelName(channelIndex)}
        onPress={() => screen.openChannel(channelIndex)}
        last={channelIndex === screen.childDeviceCount - 1}
      />
    ))}
  </Card>
));

const OnlineControls = observer(({ screen }: Props) => (
  <>
    <Card>
      <SettingButtons screen={screen} />
      <ChannelOverview screen={screen} />
      <PowerControls screen={screen} />
    </Card>
    {screen.channels.map((panel, channelIndex) => (
      <ChannelCard key={panel.options.macAddress} screen={screen} channelIndex={channelIndex} panel={panel} />
    ))}
  </>
));

const MultiChannelControllerView = ({ screen }: Props) => (
  <Page testID="multi-channel">
    {screen.state.isOffline ? (
      <>
        <OfflineView />
        {screen.childDeviceCount ? <ChannelRows screen={screen} /> : null}
      </>
    ) : (
      <OnlineControls screen={screen} />
    )}
    <BusyOverlayView busy={screen.busy} />
    {screen.state.panels.map(panel => (
      <PanelDialogs key={panel.options.macAddress} panel={panel} />
    ))}
    <KeypadView keypad={screen.keypad} />
  </Page>
);

const styles = StyleSheet.create({
  controls: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingVertical: cardPadding },
  keys: { flexDirection: 'row', justifyContent: 'space-between', paddingTop: 12, marginHorizontal: -4 },
  key: { width: 38, height: 38, borderRadius: 19, alignItems: 'center', justifyContent: 'center' },
});

export default createScreen(MultiChannelController, MultiChannelControllerView);
