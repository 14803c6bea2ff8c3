/** What is tapped, typed, switched and chosen. */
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
import { exhibit, type Exhibit } from '../exhibit';
import { WithState, showCall } from '../owner';

/**
 * Shared by RadioGroup and SegmentedControl. The values count from 1 while array indexes count
 * from 0, so the initial selection 1 is Monday, and the index 2, which RadioGroup disables in its
 * "with more" form, is Wednesday.
 */
const days = [
  { label: 'Monday', value: 1 },
  { label: 'Tuesday', value: 2 },
  { label: 'Wednesday', value: 3 },
];

/**
 * The image is contained in the address itself, so showing it needs neither a file nor the
 * network. The angle brackets are percent-encoded for use in a URL. Its fill is white, so it needs
 * a darker ground to be visible.
 */
const starIconUri =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24'%3E%3Cpath fill='white' d='M12 2l3 7h7l-6 4 3 8-7-5-7 5 3-8-6-4h7z'/%3E%3C/svg%3E";

/**
 * Has one colour for each state of the switch, keyed by `false` and `true`. An object can't be a
 * choice, so the option offers the word "green" and `render` passes this object.
 */
const greenTrack = { false: colors.border, true: colors.good };

/**
 * These buttons keep no state: a press only shows a toast with the name of the callback and its
 * arguments as JSON. FloatingButton reads its position when it mounts, so its key holds the size
 * and the initial position. Changing `size` from 45 to 80 changes the key from {"size":45} to
 * {"size":80} and mounts a new button. `icon` is taken out before the key is made, so a new icon
 * is drawn in the existing button, wherever it is then.
 */
const buttons = [
  exhibit(
    'Button',
    {
      text: ['Save', 'Remove this device from the account of everybody who shares it'],
      tone: ['main', 'quiet', 'danger', 'delete'],
      icon: [undefined, 'add'],
      disabled: [false, true],
      busy: [false, true],
      debounce: [undefined, 2000],
    },
    chosen => <Button {...chosen} onPress={showCall('onPress')} />,
  ),
  exhibit(
    'Tool',
    { icon: ['edit', 'settings'], size: [22, 36] },
    chosen => <IconButton {...chosen} label="Edit" onPress={showCall('onPress')} />,
    { small: true },
  ),
  exhibit('AddButton', {}, () => (
    <View style={{ height: 120 }}>
      <AddButton onPress={showCall('onPress')} />
    </View>
  )),
  exhibit(
    'FloatingButton',
    { icon: ['brand', 'weather', 'an address'], size: [45, 80], initialX: [undefined, 30], initialY: [undefined, 40] },
    ({ icon, ...chosen }) => (
      <View style={{ height: 240 }}>
        <FloatingButton
          // It takes its place when it is first drawn.
          key={JSON.stringify(chosen)}
          {...chosen}
          icon={icon === 'an address' ? starIconUri : icon}
          label="Weather"
          onPress={showCall('onPress')}
        />
      </View>
    ),
  ),
];

/**
 * Field and NumberField are controlled: they show `value` and report typing through
 * `onChangeText`, so WithState has to feed the text back, or nothing typed would stay. The number
 * is kept as the text "26.5", which lets half-typed entries such as "26." exist. ValueBox is only
 * pressed, so it needs no state. For `prefix` and `suffix`, "none" makes the expression `false`,
 * which React doesn't draw.
 */
const fields = [
  exhibit(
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
    ({ prefix, suffix, ...chosen }) => (
      <WithState initial="">
        {(value, setValue) => (
          <Field
            {...chosen}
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
  exhibit(
    'ValueBox',
    { value: ['26.5', undefined], unit: ['℃', undefined], disabled: [false, true] },
    chosen => <ValueBox {...chosen} label="Temperature" onPress={showCall('onPress')} />,
    { small: true },
  ),
  exhibit(
    'NumberField',
    { unit: ['℃', undefined], readOnly: [false, true] },
    chosen => (
      <WithState initial="26.5">
        {(value, setValue) => <NumberField {...chosen} label="Temperature" value={value} onChangeText={setValue} />}
      </WithState>
    ),
    { small: true },
  ),
];

/**
 * WithState and the default props of the radios count only at mounting, so keys made from those
 * choices mount a new widget when they change. Without the key, choosing another `on` for Switch
 * would show no effect. Pressing a Switch whose `on` is `undefined` sets true, then false, and
 * never returns to `undefined`; only a new mount does. Radio and RadioGroup get `checked` and
 * `value` straight from the choices, so a press is reported in a toast but doesn't change those
 * props. In the "with more" form, the third day is disabled, described as the day after Tuesday
 * and marked 3.
 */
const switches = [
  exhibit(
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
    ({ on: initialOn, trackColor, style, ...chosen }) => (
      <WithState key={String(initialOn)} initial={initialOn}>
        {(on, setValue) => (
          <Switch
            {...chosen}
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
  exhibit('Tick', { text: ['Remember me', ''] }, chosen => (
    <WithState initial={false}>
      {(on, setValue) => <Checkbox {...chosen} on={on} onPress={() => setValue(!on)} />}
    </WithState>
  )),
  exhibit(
    'Radio',
    {
      label: ['By hand', undefined],
      description: [undefined, 'Nothing is switched until somebody does it'],
      rightContent: ['none', 'a word'],
      checked: [undefined, true, false],
      defaultChecked: [true, false],
      disabled: [false, true],
      themeColor: [undefined, colors.good],
      size: [20, 14, 30],
      horizontal: [false, true],
      labelStyle: ['none', 'bold'],
    },
    ({ rightContent, labelStyle, ...chosen }) => (
      <Radio
        key={String(chosen.defaultChecked)}
        {...chosen}
        rightContent={rightContent === 'a word' && <Text>3 s</Text>}
        labelStyle={labelStyle === 'bold' && { fontWeight: '700' }}
        onSelect={showCall('onSelect')}
      />
    ),
  ),
  exhibit(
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
    ({ choices, ...chosen }) => (
      <RadioGroup
        key={String(chosen.defaultValue)}
        {...chosen}
        label="Day"
        choices={
          choices === 'words'
            ? days
            : days.map((day, n) => ({
                ...day,
                disabled: n === 2,
                description: `The day after ${['Sunday', 'Monday', 'Tuesday'][n]}`,
                rightContent: <Text>{n + 1}</Text>,
              }))
        }
        onChange={showCall('onChange')}
      />
    ),
  ),
  exhibit(
    'Segments',
    { small: [false, true], inPairs: [false, true], tight: [false, true], disabled: [false, true] },
    chosen => (
      <WithState initial={1}>
        {(selected, setValue) => (
          <SegmentedControl {...chosen} label="Day" choices={days} selected={selected} onChoice={setValue} />
        )}
      </WithState>
    ),
  ),
  exhibit('ChoiceTiles', {}, () => (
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

/**
 * Keeps the order of the three groups. Each `render` was checked against its own options in the
 * call of `exhibit`; as its parameter is `never` in Exhibit, widgets with different options fit
 * into one array.
 */
export const entry: Exhibit[] = [...buttons, ...fields, ...switches];
