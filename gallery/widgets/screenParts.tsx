/** Demos of parts of screens, and of whole screens. */
import { View } from 'react-native';

import { supplyGenerations } from '../../src/devices/kit/dataGroups/DataGroupForm';
import { DataGroupPage } from '../../src/devices/kit/dataGroups/DataGroupPage';
import { StepTimeline } from '../../src/devices/firmware/UpgradeProgress';
import { AlarmIcon, BigReading, CalibrateIconButton } from '../../src/devices/kit/page/BigReading';
import { ReadOnlyValue } from '../../src/devices/kit/page/ReadOnlyValue';
import { SplitReading } from '../../src/devices/kit/page/SplitReading';
import { TileGrid } from '../../src/devices/kit/page/TileGrid';
import { DataGroupEditor } from '../../src/devices/power/dataGroups/DataGroupEditor';
import { adModule } from '../../src/platform/partners/adModule';
import { transports } from '../../src/shell/links/LanLink';
import { mqttClient } from '../../src/shell/links/mqtt';
import { settings } from '../../src/shell/settings';
import { OrvikBanner, OrvikFeed } from '../../src/widgets/ads';
import { Row } from '../../src/widgets/Page';
import { Text } from '../../src/widgets/Text';
import { colors } from '../../src/widgets/theme';
import { Touch } from '../../src/widgets/Touch';
import { ReliableWebView } from '../../src/widgets/web/ReliableWebView';
import { createDemo, type WidgetDemo } from '../createDemo';
import { showCall } from '../simulatedScreen';

const small = { small: true };
const ownBackground = { hasOwnBackground: true };
const readings = ['21.5', undefined, '-3', '1234.56'] as const;

const samplePage = {
  html: `<button onclick="ReactNativeWebView.postMessage('hello')">A page of our own</button>`,
};

/** Simulates the ad network's views. It shows a button for each event. */
const MockAd = (props: Record<string, unknown>) => (
  <View style={[props['style'] as object, { flexDirection: 'row', gap: 10, backgroundColor: colors.coolSoft }]}>
    {Object.entries(props).map(([name, handler]) =>
      typeof handler === 'function' ? (
        <Touch key={name} onPress={() => (handler as () => void)()}>
          <Text>{name.replace(/on(Banner|Feed)/, '')}</Text>
        </Touch>
      ) : null,
    )}
  </View>
);
const createEventHandlers = <const Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, showCall(name)])) as Record<Name, () => void>;
const bannerEvents = createEventHandlers('onAdLoad', 'onAdShow', 'onAdError', 'onAdClick', 'onAdClose');
const feedEvents = createEventHandlers('onFeedLoad', 'onFeedShow', 'onFeedError', 'onFeedClick', 'onFeedClose');
const contentBehindAd = <Text style={{ height: 60 }}>What the ad covers</Text>;
adModule.views = { OrvikBannerView: MockAd, OrvikFeedView: MockAd };

/** The data groups of a simulated supply. They differ in the first value. */
const dataGroups = Array.from({ length: 10 }, (_, group): readonly number[] =>
  [1200, 1500, 1000, 1500, 1600, 1500, 0, 30, 0, 0, 80, 1, 60].with(0, 1200 + group),
);
const supplyEditor = new DataGroupEditor(
  { key: 'gallery', params: { powerReadParam: Array(41).fill(0) } } as never,
  supplyGenerations.second,
);
// Simulates the broker and a supply that stores submitted data groups.
mqttClient.isConnected = () => true;
mqttClient.publish = (_, text) => {
  const { ground, param = dataGroups[ground]! } = JSON.parse(text) as { ground: number; param?: readonly number[] };
  dataGroups[ground] = param;
  supplyEditor.form.applyReply({ param }, transports.broker);
  return true;
};
supplyEditor.form.selectGroup(0);

export const screenParts: WidgetDemo[] = [
  createDemo(
    'Row',
    {
      label: ['Alarm', 'A name that is too long for one line of a narrow phone'],
      detail: [undefined, 'Above 30 °C'],
      value: [undefined, 'On', 3],
      icon: ['alarm', undefined],
      iconTile: [undefined, true],
      onPress: [true, false],
      last: [undefined, true],
    },
    ({ onPress, ...options }) => <Row {...options} onPress={onPress ? showCall('onPress') : undefined} />,
  ),
  createDemo(
    'TileGrid',
    {
      tiles: [4, 1, 2, 7],
      columns: [undefined, 2, 3],
      badge: [undefined, 0, 12],
      detail: [undefined, '10 s'],
      isSwitch: [undefined, true],
      on: [undefined, true, false],
    },
    ({ tiles, columns, ...options }) => (
      <TileGrid
        columns={columns}
        tiles={(['clock', 'timer', 'loop', 'log', 'share', 'alarm', 'settings'] as const)
          .slice(0, tiles)
          .map(icon => ({ ...options, icon, label: icon, onPress: showCall(icon) }))}
      />
    ),
    ownBackground,
  ),
  createDemo(
    'BigReading',
    { value: readings, unit: ['℃', undefined], small: [undefined, true], plain: [undefined, true] },
    options => <BigReading {...options} />,
    small,
  ),
  createDemo(
    'CalibrateIconButton and AlarmIcon',
    { icon: ['calibrate', 'alarm'] },
    ({ icon }) =>
      icon === 'alarm' ? (
        <AlarmIcon label="Alarm" />
      ) : (
        <CalibrateIconButton label="Calibrate" onPress={showCall('onPress')} />
      ),
    small,
  ),
  createDemo(
    'SplitReading',
    { value: readings, unit: ['℃', '%'], largeFontSize: [48, 34], smallFontSize: [19, 13] },
    options => <SplitReading {...options} />,
    small,
  ),
  createDemo(
    'ReadOnlyValue',
    { name: ['Output Time'], value: ['0:12:38', '--'], small: [undefined, true] },
    options => <ReadOnlyValue {...options} />,
    small,
  ),
  createDemo(
    'StepTimeline',
    { activeIdx: [1, undefined, 0, 2, 3] },
    options => (
      <StepTimeline
        {...options}
        steps={[
          { title: 'Download', detail: 'From the cloud' },
          { title: 'Write', detail: 'Keep the power on', value: '40%' },
          { title: 'Restart' },
        ]}
      />
    ),
    ownBackground,
  ),
  createDemo(
    'ReliableWebView',
    { source: ['uri', 'html'], containerStyle: ['plain', 'framed'], checkOnForeground: [true, false] },
    ({ source, containerStyle, ...options }) => (
      <View style={{ height: 200 }}>
        <ReliableWebView
          {...options}
          uri={`${settings.manualSite}?lang=en`}
          source={source === 'html' ? samplePage : undefined}
          containerStyle={containerStyle === 'framed' && { padding: 8, backgroundColor: colors.accentSoft }}
          onMessage={showCall('onMessage')}
        />
      </View>
    ),
  ),
  createDemo('OrvikBanner', { adWidth: [300, 0], adHeight: [60] }, options => (
    <OrvikBanner {...options} {...bannerEvents} codeId="1">
      {contentBehindAd}
    </OrvikBanner>
  )),
  createDemo('OrvikFeed', { adWidth: [300, 0], adHeight: [60], adNum: [1, 3] }, options => (
    <OrvikFeed {...options} {...feedEvents} codeId="2">
      {contentBehindAd}
    </OrvikFeed>
  )),
  createDemo(
    'DataGroupPage',
    { theme: ['light', 'dark'] },
    options => (
      <View style={{ height: 860 }}>
        <DataGroupPage {...options} form={supplyEditor.form} />
      </View>
    ),
    ownBackground,
  ),
];
