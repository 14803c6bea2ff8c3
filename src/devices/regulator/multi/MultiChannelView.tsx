/** What a multi-channel controller's page shows. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { t } from '../../../shell/i18n';
import { Card, CardHead, Page, Row } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { colors, space } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { KeypadView } from '../../kit/entry/KeypadView';
import { BusyCover } from '../../kit/line/BusyCover';
import { OfflineView } from '../../kit/page/OfflineView';
import { PowerButtons } from '../../kit/page/PowerButton';
import type { Panel } from '../panel/Panel';
import { PanelDialogs } from '../panel/PanelDialogs';
import { PanelView } from '../panel/PanelView';
import { MultiChannel } from './MultiChannel';
import { Overview } from './Overview';

interface Props {
  screen: MultiChannel;
}

const keys = {
  beep: { label: '提示音', pictures: ['bellOff', 'bellRing'] },
  lock: { label: '按键锁', pictures: ['unlocked', 'lock'] },
} as const;

/** Keeps its place while the device says neither on nor off. */
const Key = observer(({ screen, name }: Props & { name: keyof typeof keys }) => {
  const state = screen.info[name];
  const picture = keys[name].pictures[state];
  if (!picture) return <View style={styles.key} />;
  const on = state === 1;
  return (
    <Touch
      role="switch"
      on={on}
      label={t(keys[name].label)}
      reach={4}
      onPress={() => screen.flip(name)}
      style={[styles.key, { backgroundColor: on ? colors.accentSoft : colors.page }]}
    >
      <Picture name={picture} size={22} color={on ? colors.accentDeep : colors.quiet} />
    </Touch>
  );
});

const Keys = observer(({ screen }: Props) =>
  Number.isNaN(screen.info.beep) && Number.isNaN(screen.info.lock) ? null : (
    <View style={styles.keys}>
      <Key screen={screen} name="beep" />
      <Key screen={screen} name="lock" />
    </View>
  ),
);

const Power = observer(({ screen }: Props) => (
  <View style={styles.controls}>
    <PowerButtons reported={screen.info.e_stop} onPress={on => screen.setPower(on)} />
  </View>
));

const ChannelCard = observer(({ screen, ch, panel }: Props & { ch: number; panel: Panel }) => {
  const name = screen.nameOf(ch);
  return (
    <View testID={`channel-${ch + 1}`}>
      <Card>
        <Touch label={name} onPress={() => screen.openChannel(ch)}>
          <CardHead title={name}>
            {ch < screen.recordCount ? <Picture name="settings" size={22} color={colors.quiet} /> : null}
          </CardHead>
        </Touch>
        <PanelView panel={panel} />
      </Card>
    </View>
  );
});

/** What a channel has logged is there also while the controller is away. */
const Doors = observer(({ screen }: Props) => (
  <Card>
    {Array.from({ length: screen.recordCount }, (_, ch) => (
      <Row
        key={ch}
        label={screen.nameOf(ch)}
        onPress={() => screen.openChannel(ch)}
        last={ch === screen.recordCount - 1}
      />
    ))}
  </Card>
));

const Controls = observer(({ screen }: Props) => (
  <>
    <Card>
      <Keys screen={screen} />
      <Overview screen={screen} />
      <Power screen={screen} />
    </Card>
    {screen.channels.map((panel, ch) => (
      <ChannelCard key={panel.plan.macAddress} screen={screen} ch={ch} panel={panel} />
    ))}
  </>
));

const MultiChannelView = ({ screen }: Props) => (
  <Page testID="multi-channel">
    {screen.state.isOffline ? (
      <>
        {screen.channels.length ? (
          <Card>
            <Overview screen={screen} />
          </Card>
        ) : null}
        <OfflineView />
        {screen.recordCount ? <Doors screen={screen} /> : null}
      </>
    ) : (
      <Controls screen={screen} />
    )}
    <BusyCover busy={screen.busy} />
    {screen.state.panels.map(panel => (
      <PanelDialogs key={panel.plan.macAddress} panel={panel} />
    ))}
    <KeypadView keypad={screen.keypad} />
  </Page>
);

const styles = StyleSheet.create({
  controls: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingVertical: space },
  keys: { flexDirection: 'row', justifyContent: 'space-between', paddingTop: 12, marginHorizontal: -4 },
  key: { width: 38, height: 38, borderRadius: 19, alignItems: 'center', justifyContent: 'center' },
});

export default asScreen(MultiChannel, MultiChannelView);
