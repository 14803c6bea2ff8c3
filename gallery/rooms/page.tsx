/** The pieces that pages are made of. */
import { StepTimeline } from '../../src/devices/kit/firmware/UpgradeProgress';
import { AlarmMark, BigReading, CalibrateMark } from '../../src/devices/kit/page/BigReading';
import { Fact } from '../../src/devices/kit/page/Fact';
import { SplitReading } from '../../src/devices/kit/page/SplitReading';
import { TileGrid } from '../../src/devices/kit/page/TileGrid';
import { Row } from '../../src/widgets/Page';
import { exhibit, type Exhibit } from '../exhibit';
import { told } from '../owner';

const small = { small: true };
const readings = ['21.5', undefined, '-3', '1234.56'] as const;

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
  exhibit('StepTimeline', { activeIdx: [1, undefined, 0, 2, -1] }, chosen => (
    <StepTimeline
      {...chosen}
      steps={[
        { title: 'Download', detail: 'From the cloud' },
        { title: 'Write', detail: 'Keep the power on', value: '40%' },
        { title: 'Restart' },
      ]}
    />
  )),
];
