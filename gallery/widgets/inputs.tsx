/** Demos of buttons, text fields, switches and choices. */
import { View } from 'react-native';

import { AddButton } from '../../src/widgets/buttons/AddButton';
import { Button } from '../../src/widgets/buttons/Button';
import { FloatingButton } from '../../src/widgets/buttons/FloatingButton';
import { IconButton } from '../../src/widgets/buttons/IconButton';
import { ChoiceTiles } from '../../src/widgets/entry/ChoiceTiles';
import { Field } from '../../src/widgets/entry/Field';
import { NumberField, ValueBox } from '../../src/widgets/entry/NumberField';
import { Radio, RadioGroup } from '../../src/widgets/entry/RadioGroup';
import { SegmentedControl } from '../../src/widgets/entry/SegmentedControl';
import { Switch } from '../../src/widgets/entry/Switch';
import { Checkbox } from '../../src/widgets/entry/Checkbox';
import { Text } from '../../src/widgets/Text';
import { colors } from '../../src/widgets/theme';
import { createDemo, type WidgetDemo } from '../createDemo';
import { WithState, showCall } from '../simulatedScreen';

const days = [
  { label: 'Monday', value: 1 },
  { label: 'Tuesday', value: 2 },
  { label: 'Wednesday', value: 3 },
];

const starIconUri =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24'%3E%3Cpath fill='white' d='M12 2l3 7h7l-6 4 3 8-7-5-7 5 3-8-6-4h7z'/%3E%3C/svg%3E";

const greenTrack = { false: colors.border, true: colors.good };

const buttons = [
  createDemo(
    'Button',
    {
      text: ['Save', 'Remove this device from the account of everybody who shares it'],
      tone: ['main', 'quiet', 'danger', 'delete'],
      icon: [undefined, 'add'],
      disabled: [false, true],
      busy: [false, true],
      minTapInterval: [undefined, 2000],
    },
    options => <Button {...options} onPress={showCall('onPress')} />,
  ),
  createDemo(
    'IconButton',
    { icon: ['edit', 'settings'], size: [22, 36] },
    options => <IconButton {...options} label="Edit" onPress={showCall('onPress')} />,
    { small: true },
  ),
  createDemo('AddButton', {}, () => (
    <View style={{ height: 120 }}>
      <AddButton onPress={showCall('onPress')} />
    </View>
  )),
  createDemo(
    'FloatingButton',
    { icon: ['brand', 'weather', 'an address'], size: [45, 80], initialX: [undefined, 30], initialY: [undefined, 40] },
    ({ icon, ...options }) => (
      <View style={{ height: 240 }}>
        <FloatingButton
          // The initial position only has an effect when the button is created.
          key={JSON.stringify(options)}
          {...options}
          icon={icon === 'an address' ? starIconUri : icon}
          label="Weather"
          onPress={showCall('onPress')}
        />
      </View>
    ),
  ),
];

const fields = [
  createDemo(
    'Field',
    {
      placeholder: [undefined, 'As printed on its back', 'Letters and digits, at least eight of them'],
      icon: [undefined, 'lock'],
      secret: [false, true],
      hideLabel: [false, true],
      inCard: [false, true],
      last: [false, true],
      prefix: ['none', 'a word'],
      suffix: ['none', 'a word'],
    },
    ({ prefix, suffix, ...options }) => (
      <WithState initial="">
        {(value, setValue) => (
          <Field
            {...options}
            label="Password"
            value={value}
            onChangeText={setValue}
            prefix={prefix === 'a word' && <Text>+86</Text>}
            suffix={suffix === 'a word' && <Text>60 s</Text>}
          />
        )}
      </WithState>
    ),
  ),
  createDemo(
    'ValueBox',
    { value: ['26.5', undefined], unit: ['℃', undefined], disabled: [false, true] },
    options => <ValueBox {...options} label="Temperature" onPress={showCall('onPress')} />,
    { small: true },
  ),
  createDemo(
    'NumberField',
    { unit: ['℃', undefined], readOnly: [false, true] },
    options => (
      <WithState initial="26.5">
        {(value, setValue) => <NumberField {...options} label="Temperature" value={value} onChangeText={setValue} />}
      </WithState>
    ),
    { small: true },
  ),
];

const switches = [
  createDemo(
    'Switch',
    {
      on: [true, false, undefined],
      disabled: [undefined, true, false],
      trackColor: ['none', 'green'],
      thumbColor: [undefined, colors.accentSoft],
      trackWidth: [48, 90],
      trackHeight: [28, 20, 44],
      thumbWidth: [undefined, 34],
      thumbHeight: [undefined, 10],
      style: ['none', 'with a margin'],
    },
    ({ on: initialOn, trackColor, style, ...options }) => (
      <WithState key={String(initialOn)} initial={initialOn}>
        {(on, setValue) => (
          <Switch
            {...options}
            label="Delay"
            on={on}
            onPress={() => setValue(!on)}
            trackColor={trackColor === 'green' ? greenTrack : undefined}
            style={style === 'none' ? undefined : { marginLeft: 40 }}
          />
        )}
      </WithState>
    ),
    { small: true },
  ),
  createDemo('Checkbox', { text: ['Remember me', ''] }, options => (
    <WithState initial={false}>
      {(on, setValue) => <Checkbox {...options} on={on} onPress={() => setValue(!on)} />}
    </WithState>
  )),
  createDemo(
    'Radio',
    {
      label: ['Manual', undefined],
      description: [undefined, 'The device never switches by itself'],
      rightContent: ['none', 'a word'],
      checked: [undefined, true, false],
      defaultChecked: [true, false],
      disabled: [false, true],
      themeColor: [undefined, colors.good],
      size: [20, 14, 30],
      horizontal: [false, true],
      labelStyle: ['none', 'bold'],
    },
    ({ rightContent, labelStyle, ...options }) => (
      <Radio
        key={String(options.defaultChecked)}
        {...options}
        rightContent={rightContent === 'a word' && <Text>3 s</Text>}
        labelStyle={labelStyle === 'bold' && { fontWeight: '700' }}
        onSelect={showCall('onSelect')}
      />
    ),
  ),
  createDemo(
    'RadioGroup',
    {
      value: [undefined, 1, 2],
      defaultValue: [1, undefined],
      choices: ['words', 'with more'],
      horizontal: [false, true],
      disabled: [false, true],
      themeColor: [undefined, colors.good],
      size: [20, 14],
    },
    ({ choices, ...options }) => (
      <RadioGroup
        key={String(options.defaultValue)}
        {...options}
        label="Day"
        choices={
          choices === 'words'
            ? days
            : days.map((day, index) => ({
                ...day,
                disabled: index === 2,
                description: `The day after ${['Sunday', 'Monday', 'Tuesday'][index]}`,
                rightContent: <Text>{index + 1}</Text>,
              }))
        }
        onChange={showCall('onChange')}
      />
    ),
  ),
  createDemo(
    'SegmentedControl',
    { small: [false, true], twoPerRow: [false, true], smallText: [false, true], disabled: [false, true] },
    options => (
      <WithState initial={1}>
        {(selected, setValue) => (
          <SegmentedControl {...options} label="Day" choices={days} selected={selected} onChoice={setValue} />
        )}
      </WithState>
    ),
  ),
  createDemo('ChoiceTiles', {}, () => (
    <WithState initial="sun">
      {(selected, setValue) => (
        <ChoiceTiles
          label="Light"
          choices={[
            { label: 'Steady', value: 'sun', icon: 'skySun', color: colors.accent },
            { label: 'With the music', value: 'music', icon: 'music', color: colors.violet },
          ]}
          selected={selected}
          onChoice={setValue}
        />
      )}
    </WithState>
  )),
];

export const inputs: WidgetDemo[] = [...buttons, ...fields, ...switches];
