/** The pieces that pages are made of, and whole pages. */
import { View } from 'react-native';

import { generations } from '../../src/devices/kit/dataGroups/DataGroupForm';
import { DataGroupPage } from '../../src/devices/kit/dataGroups/DataGroupPage';
import { StepTimeline } from '../../src/devices/firmware/UpgradeProgress';
import { AlarmMark, BigReading, CalibrateMark } from '../../src/devices/kit/page/BigReading';
import { Fact } from '../../src/devices/kit/page/Fact';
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
import { told } from '../owner';

const small = { small: true };
const ownGround = { ownGround: true };
const readings = ['21.5', undefined, '-3', '1234.56'] as const;

const ownPage = {
  html: `<button onclick="ReactNativeWebView.postMessage('hello')">A page of our own</button>`,
};

/** Plays the ad network's views: a tap on a word is what the network tells. */
const playedAd = (props: Record<string, unknown>) => (
  <View style={[props['style'] as object, { flexDirection: 'row', gap: 10, backgroundColor: colors.coolSoft }]}>
    {Object.entries(props).map(([name, tell]) =>
      typeof tell === 'function' ? (
        <Touch key={name} onPress={() => (tell as () => void)()}>
          <Text>{name.replace(/on(Banner|Feed)/, '')}</Text>
        </Touch>
      ) : null,
    )}
  </View>
);
const tellsAll = <const Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map(name => [name, told(name)])) as Record<Name, () => void>;
const bannerEvents = tellsAll('onAdLoad', 'onAdShow', 'onAdError', 'onAdClick', 'onAdClose');
const feedEvents = tellsAll('onFeedLoad', 'onFeedShow', 'onFeedError', 'onFeedClick', 'onFeedClose');
const beneath = <Text style={{ height: 60 }}>What the ad covers</Text>;
adModule.views = { OrvikBannerView: playedAd, OrvikFeedView: playedAd };

/** Of a supply: each with its number in it. */
const groups = Array.from({ length: 10 }, (_, group): readonly number[] =>
  [1200, 1500, 1000, 1500, 1600, 1500, 0, 30, 0, 0, 80, 1, 60].with(0, 1200 + group),
);
const supply = new DataGroupEditor(
  { key: 'gallery', params: { powerReadParam: Array(41).fill(0) } } as never,
  generations.second,
);
// Plays the broker and the supply behind it, which stores what is submitted.
mqttClient.isConnected = () => true;
mqttClient.publish = (_, text) => {
  const { ground, param = groups[ground]! } = JSON.parse(text) as { ground: number; param?: readonly number[] };
  groups[ground] = param;
  supply.form.replied({ param }, 1);
  return true;
};
supply.form.select(0);

export const page: Exhibit[] = [
  exhibit(
    'Row',
    {
      label: ['Alarm', 'A name that is too long for one line of a narrow phone'],
      detail: [undefined, 'Above 30 °C'],
      value: [undefined, 'On', 3],
      picture: ['alarm', undefined],
      tile: [undefined, true],
      onPress: [true, false],
      last: [undefined, true],
    },
    ({ onPress, ...chosen }) => <Row {...chosen} onPress={onPress ? told('onPress') : undefined} />,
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
          .map(picture => ({ ...chosen, picture, label: picture, onPress: told(picture) }))}
      />
    ),
    ownGround,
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
      mark === 'alarm' ? <AlarmMark label="Alarm" /> : <CalibrateMark label="Calibrate" onPress={told('onPress')} />,
    small,
  ),
  exhibit(
    'SplitReading',
    { value: readings, unit: ['℃', '%'], large: [48, 34], small: [19, 13] },
    chosen => <SplitReading {...chosen} />,
    small,
  ),
  exhibit(
    'Fact',
    { name: ['Output Time'], value: ['0:12:38', '--'], small: [undefined, true] },
    chosen => <Fact {...chosen} />,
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
    ownGround,
  ),
  exhibit(
    'ReliableWebView',
    { source: ['uri', 'html'], containerStyle: ['plain', 'framed'], checkOnForeground: [true, false] },
    ({ source, containerStyle, ...chosen }) => (
      <View style={{ height: 200 }}>
        <ReliableWebView
          {...chosen}
          uri={`${settings.manualSite}?lang=en`}
          source={source === 'html' ? ownPage : undefined}
          containerStyle={containerStyle === 'framed' && { padding: 8, backgroundColor: colors.accentSoft }}
          onMessage={told('onMessage')}
        />
      </View>
    ),
  ),
  exhibit('OrvikBanner', { adWidth: [300, 0], adHeight: [60] }, chosen => (
    <OrvikBanner {...chosen} {...bannerEvents} codeId="1">
      {beneath}
    </OrvikBanner>
  )),
  exhibit('OrvikFeed', { adWidth: [300, 0], adHeight: [60], adNum: [1, 3] }, chosen => (
    <OrvikFeed {...chosen} {...feedEvents} codeId="2">
      {beneath}
    </OrvikFeed>
  )),
  exhibit(
    'DataGroupPage',
    { theme: ['light', 'dark'] },
    chosen => (
      <View style={{ height: 860 }}>
        <DataGroupPage {...chosen} form={supply.form} />
      </View>
    ),
    ownGround,
  ),
];
