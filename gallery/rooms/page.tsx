/** The pieces that pages are made of, and whole pages. */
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
import { mqttClient } from '../../src/shell/links/mqtt';
import { settings } from '../../src/shell/settings';
import { OrvikBanner, OrvikFeed } from '../../src/widgets/ads';
import { Row } from '../../src/widgets/Page';
import { Text } from '../../src/widgets/Text';
import { colors } from '../../src/widgets/theme';
import { Touch } from '../../src/widgets/Touch';
import { ReliableWebView } from '../../src/widgets/web/ReliableWebView';
import { exhibit, type Exhibit } from '../exhibit';
import { showCall } from '../owner';

const small = { small: true };
const ownBackground = { hasOwnBackground: true };
const readings = ['21.5', undefined, '-3', '1234.56'] as const;

const samplePage = {
  html: `<button onclick="ReactNativeWebView.postMessage('hello')">A page of our own</button>`,
};

/** Plays the ad network's views: a tap on a word is what the network tells. */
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
const createHandlers = <const Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, showCall(name)])) as Record<Name, () => void>;
const bannerEvents = createHandlers('onAdLoad', 'onAdShow', 'onAdError', 'onAdClick', 'onAdClose');
const feedEvents = createHandlers('onFeedLoad', 'onFeedShow', 'onFeedError', 'onFeedClick', 'onFeedClose');
const coveredContent = <Text style={{ height: 60 }}>What the ad covers</Text>;
adModule.views = { OrvikBannerView: MockAd, OrvikFeedView: MockAd };

/** Of a supply: each with its number in it. */
const dataGroups = Array.from({ length: 10 }, (_, group): readonly number[] =>
  [1200, 1500, 1000, 1500, 1600, 1500, 0, 30, 0, 0, 80, 1, 60].with(0, 1200 + group),
);
const supplyEditor = new DataGroupEditor(
  { key: 'gallery', params: { powerReadParam: Array(41).fill(0) } } as never,
  supplyGenerations.second,
);
// Plays the broker and the supply behind it, which stores what is submitted.
mqttClient.isConnected = () => true;
mqttClient.publish = (_, text) => {
  const { ground, param = dataGroups[ground]! } = JSON.parse(text) as { ground: number; param?: readonly number[] };
  dataGroups[ground] = param;
  supplyEditor.form.applyReply({ param }, 1);
  return true;
};
supplyEditor.form.selectGroup(0);

export const page: Exhibit[] = [
  exhibit(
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
    ({ onPress, ...chosen }) => <Row {...chosen} onPress={onPress ? showCall('onPress') : undefined} />,
  ),
  exhibit(
    'TileGrid',
    {
      tiles: [4, 1, 2, 7],
      columns: [undefined, 2, 3],
      badge: [undefined, 0, 12],
      detail: [undefined, '10 s'],
      isSwitch: [undefined, true],
      on: [undefined, true, false],
    },
    ({ tiles, columns, ...chosen }) => (
      <TileGrid
        columns={columns}
        tiles={(['clock', 'timer', 'loop', 'log', 'share', 'alarm', 'settings'] as const)
          .slice(0, tiles)
          .map(icon => ({ ...chosen, icon, label: icon, onPress: showCall(icon) }))}
      />
    ),
    ownBackground,
  ),
  exhibit(
    'BigReading',
    { value: readings, unit: ['℃', undefined], small: [undefined, true], plain: [undefined, true] },
    chosen => <BigReading {...chosen} />,
    small,
  ),
  exhibit(
    'Marks of a reading',
    { mark: ['calibrate', 'alarm'] },
    ({ mark }) =>
      mark === 'alarm' ? (
        <AlarmIcon label="Alarm" />
      ) : (
        <CalibrateIconButton label="Calibrate" onPress={showCall('onPress')} />
      ),
    small,
  ),
  exhibit(
    'SplitReading',
    { value: readings, unit: ['℃', '%'], largeFontSize: [48, 34], smallFontSize: [19, 13] },
    chosen => <SplitReading {...chosen} />,
    small,
  ),
  exhibit(
    'Fact',
    { name: ['Output Time'], value: ['0:12:38', '--'], small: [undefined, true] },
    chosen => <ReadOnlyValue {...chosen} />,
    small,
  ),
  exhibit(
    'StepTimeline',
    { activeIdx: [1, undefined, 0, 2, -1] },
    chosen => (
      <StepTimeline
        {...chosen}
        steps={[
          { title: 'Download', detail: 'From the cloud' },
          { title: 'Write', detail: 'Keep the power on', value: '40%' },
          { title: 'Restart' },
        ]}
      />
    ),
    ownBackground,
  ),
  exhibit(
    'ReliableWebView',
    { source: ['uri', 'html'], containerStyle: ['plain', 'framed'], checkOnForeground: [true, false] },
    ({ source, containerStyle, ...chosen }) => (
      <View style={{ height: 200 }}>
        <ReliableWebView
          {...chosen}
          uri={`${settings.manualSite}?lang=en`}
          source={source === 'html' ? samplePage : undefined}
          containerStyle={containerStyle === 'framed' && { padding: 8, backgroundColor: colors.accentSoft }}
          onMessage={showCall('onMessage')}
        />
      </View>
    ),
  ),
  exhibit('OrvikBanner', { adWidth: [300, 0], adHeight: [60] }, chosen => (
    <OrvikBanner {...chosen} {...bannerEvents} codeId="1">
      {coveredContent}
    </OrvikBanner>
  )),
  exhibit('OrvikFeed', { adWidth: [300, 0], adHeight: [60], adNum: [1, 3] }, chosen => (
    <OrvikFeed {...chosen} {...feedEvents} codeId="2">
      {coveredContent}
    </OrvikFeed>
  )),
  exhibit(
    'DataGroupPage',
    { theme: ['light', 'dark'] },
    chosen => (
      <View style={{ height: 860 }}>
        <DataGroupPage {...chosen} form={supplyEditor.form} />
      </View>
    ),
    ownBackground,
  ),
];
