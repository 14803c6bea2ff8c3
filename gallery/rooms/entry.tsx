/** What is typed, switched, dragged and chosen. */
import { type ReactNode, type Ref, useEffect, useRef, useState } from 'react';
import { View } from 'react-native';

import { ValueEdit, type ValueQuestion } from '../../src/devices/kit/entry/ValueEdit';
import { ValueEditDialog } from '../../src/devices/kit/entry/ValueEditDialog';
import { AddButton } from '../../src/widgets/buttons/AddButton';
import { Button } from '../../src/widgets/buttons/Button';
import { FloatingButton } from '../../src/widgets/buttons/FloatingButton';
import { Tool } from '../../src/widgets/buttons/Tool';
import { ColorPicker } from '../../src/widgets/color/ColorPicker';
import { HueBarColorPicker } from '../../src/widgets/color/HueBarColorPicker';
import type { ColorPickerHandle } from '../../src/widgets/color/usePickedColor';
import { Countdown } from '../../src/widgets/countdown/Countdown';
import { TimeCountdown } from '../../src/widgets/countdown/TimeCountdown';
import { ChoiceTiles } from '../../src/widgets/entry/ChoiceTiles';
import { Field } from '../../src/widgets/entry/Field';
import { NumberField, ValueBox } from '../../src/widgets/entry/NumberField';
import { Radio, RadioGroup } from '../../src/widgets/entry/RadioGroup';
import { Segments } from '../../src/widgets/entry/Segments';
import { Switch } from '../../src/widgets/entry/Switch';
import { Tick } from '../../src/widgets/entry/Tick';
import { WenDuKeyboard } from '../../src/widgets/keypad/WenDuKeyboard';
import { ChoiceDialog } from '../../src/widgets/overlay/ChoiceDialog';
import { CustomModal, WaitModal, type WaitModalHandle } from '../../src/widgets/overlay/dialogs';
import { Sheet } from '../../src/widgets/overlay/Sheet';
import { SliderDialog, ValueDialog } from '../../src/widgets/overlay/valueDialogs';
import { Picture } from '../../src/widgets/Picture';
import { DragSlider } from '../../src/widgets/slider/DragSlider';
import { Slider } from '../../src/widgets/slider/Slider';
import { UprightSlider } from '../../src/widgets/slider/UprightSlider';
import { Text } from '../../src/widgets/Text';
import { colors } from '../../src/widgets/theme';
import { DateTimePicker, type DateTimePickerHandle } from '../../src/widgets/wheels/DateTimePicker';
import { WeekButtons } from '../../src/widgets/wheels/WeekButtons';
import { WheelColumn } from '../../src/widgets/wheels/WheelColumn';
import { exhibit, type Exhibit } from '../exhibit';
import { Opened, Owner, told } from '../owner';

const star =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24'%3E%3Cpath fill='white' d='M12 2l3 7h7l-6 4 3 8-7-5-7 5 3-8-6-4h7z'/%3E%3C/svg%3E";

const days = [
  { label: 'Monday', value: 1 },
  { label: 'Tuesday', value: 2 },
  { label: 'Wednesday', value: 3 },
];

const green = { false: colors.rim, true: colors.good };

/** The same for all that lie. */
const sliderOptions = {
  minimumValue: [0, 20],
  maximumValue: [100, 50],
  step: [1, 0, 0.1, 25],
  disabled: [false, true],
  bare: [false, true],
  minimumTrackTintColor: [undefined, colors.good],
  maximumTrackTintColor: [undefined, colors.coolSoft],
  trackHeight: [undefined, 2, 20],
  trackStyle: ['none', 'square'],
  thumbTintColor: [undefined, colors.good],
  thumbWidth: [undefined, 50],
  thumbHeight: [undefined, 50],
  thumbStyle: ['none', 'square'],
  thumbImage: ['none', 'sun'],
  style: ['none', 'narrow'],
} as const;

const square = { borderRadius: 0 };
const lookOf = (chosen: { [option in 'trackStyle' | 'thumbStyle' | 'thumbImage' | 'style']: string }) => ({
  trackStyle: chosen.trackStyle === 'square' && square,
  thumbStyle: chosen.thumbStyle === 'square' && square,
  thumbImage: chosen.thumbImage === 'sun' && <Picture name="skySun" size={30} color={colors.accent} />,
  style: chosen.style === 'narrow' && { width: '50%' },
});
const sliding = {
  onSlidingStart: told('onSlidingStart'),
  onSlidingComplete: told('onSlidingComplete'),
};

const buttons = [
  exhibit(
    'Button',
    {
      text: ['Save', 'Remove this device from the account of everybody who shares it'],
      tone: ['main', 'quiet', 'danger', 'delete'],
      picture: [undefined, 'add'],
      disabled: [false, true],
      busy: [false, true],
      apart: [undefined, 2000],
    },
    chosen => <Button {...chosen} onPress={told('onPress')} />,
  ),
  exhibit(
    'Tool',
    { picture: ['edit', 'settings'], size: [22, 36] },
    chosen => <Tool {...chosen} label="Edit" onPress={told('onPress')} />,
    { small: true },
  ),
  exhibit('AddButton', {}, () => (
    <View style={{ height: 120 }}>
      <AddButton onPress={told('onPress')} />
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
          icon={icon === 'an address' ? star : icon}
          label="Weather"
          onPress={told('onPress')}
        />
      </View>
    ),
  ),
];

const fields = [
  exhibit(
    'Field',
    {
      placeholder: [undefined, 'As printed on its back', 'Letters and digits, at least eight of them'],
      picture: [undefined, 'lock'],
      secret: [false, true],
      bare: [false, true],
      inCard: [false, true],
      last: [false, true],
      before: ['none', 'a word'],
      behind: ['none', 'a word'],
    },
    ({ before, behind, ...chosen }) => (
      <Owner of="">
        {(value, keep) => (
          <Field
            {...chosen}
            label="Password"
            value={value}
            onChangeText={keep}
            before={before === 'a word' && <Text>+86</Text>}
            behind={behind === 'a word' && <Text>60 s</Text>}
          />
        )}
      </Owner>
    ),
  ),
  exhibit(
    'ValueBox',
    { value: ['26.5', undefined], unit: ['℃', undefined], disabled: [false, true] },
    chosen => <ValueBox {...chosen} label="Temperature" onPress={told('onPress')} />,
    { small: true },
  ),
  exhibit(
    'NumberField',
    { unit: ['℃', undefined], readOnly: [false, true] },
    chosen => (
      <Owner of="26.5">
        {(value, keep) => <NumberField {...chosen} label="Temperature" value={value} onChangeText={keep} />}
      </Owner>
    ),
    { small: true },
  ),
  exhibit(
    'WenDuKeyboard',
    {
      value: ['26.5', '', '0'],
      unit: ['℃', 'Hz', '%'],
      units: ['none', 'Hz and KHz'],
      confirmText: [undefined, 'Next'],
      allowNegative: [false, true],
      decimalPlaces: [undefined, 0, 1],
      maxIntegerDigits: [undefined, 5],
      frequency: [false, true],
    },
    ({ units, ...chosen }) => (
      <Opened>
        {(visible, close) =>
          visible ? (
            <WenDuKeyboard
              {...chosen}
              title="Set"
              units={units === 'none' ? undefined : ['Hz', 'KHz']}
              onConfirm={(...entry) => {
                told('onConfirm')(...entry);
                close();
              }}
              onClose={close}
            />
          ) : null
        }
      </Opened>
    ),
  ),
];

const switches = [
  exhibit(
    'Switch',
    {
      on: [true, false, undefined],
      disabled: [false, true],
      trackColor: ['none', 'green'],
      thumbColor: [undefined, colors.accentSoft],
      trackWidth: [48, 90],
      trackHeight: [28, 20, 44],
      thumbWidth: [undefined, 34],
      thumbHeight: [undefined, 10],
      style: ['none', 'with a margin'],
    },
    ({ on: first, trackColor, style, ...chosen }) => (
      <Owner key={String(first)} of={first}>
        {(on, keep) => (
          <Switch
            {...chosen}
            label="Delay"
            on={on}
            onPress={() => keep(!on)}
            trackColor={trackColor === 'green' ? green : undefined}
            style={style === 'none' ? undefined : { marginLeft: 40 }}
          />
        )}
      </Owner>
    ),
    { small: true },
  ),
  exhibit('Tick', { text: ['Remember me', ''] }, chosen => (
    <Owner of={false}>{(on, keep) => <Tick {...chosen} on={on} onPress={() => keep(!on)} />}</Owner>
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
        onSelect={told('onSelect')}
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
        onChange={told('onChange')}
      />
    ),
  ),
  exhibit(
    'Segments',
    { small: [false, true], inPairs: [false, true], tight: [false, true], disabled: [false, true] },
    chosen => (
      <Owner of={1}>
        {(marked, keep) => <Segments {...chosen} label="Day" choices={days} marked={marked} onChoice={keep} />}
      </Owner>
    ),
  ),
  exhibit('ChoiceTiles', {}, () => (
    <Owner of="sun">
      {(marked, keep) => (
        <ChoiceTiles
          label="Light"
          choices={[
            { label: 'Steady', value: 'sun', picture: 'skySun', color: colors.accent },
            { label: 'With the music', value: 'music', picture: 'music', color: colors.violet },
          ]}
          marked={marked}
          onChoice={keep}
        />
      )}
    </Owner>
  )),
];

const sliders = [
  exhibit('Slider', { ...sliderOptions, defaultValue: [30, 80] }, chosen => (
    <Slider key={chosen.defaultValue} label="Duty" {...chosen} {...lookOf(chosen)} {...sliding} />
  )),
  exhibit('DragSlider', { ...sliderOptions, value: [undefined, 50], defaultValue: [30, 80] }, chosen => (
    <DragSlider key={chosen.defaultValue} label="Duty" {...chosen} {...lookOf(chosen)} {...sliding} />
  )),
  exhibit(
    'UprightSlider',
    { height: [160, 90], step: [1, 10], disabled: [false, true], bare: [false, true] },
    chosen => <UprightSlider label="1 kHz" maximumValue={100} defaultValue={40} {...chosen} {...sliding} />,
    { small: true },
  ),
];

const wheels = [
  exhibit('WheelColumn', { last: [23, 59], rows: [3, 5], rowHeight: [40, 60], onBlank: [false, true] }, chosen => (
    <Owner<number | undefined> of={8}>
      {(value, keep) => (
        <WheelColumn
          {...chosen}
          label="Hour"
          value={value}
          onChange={keep}
          onBlank={chosen.onBlank ? () => keep(undefined) : undefined}
        />
      )}
    </Owner>
  )),
  exhibit(
    'DateTimePicker',
    { mode: ['date', 'time'], value: ['a date', undefined], showSecond: [false, true], words: ['none', 'Chinese'] },
    ({ value, words, ...chosen }) => (
      <Opened>
        {(show, close) => (
          <DateTimePicker
            {...chosen}
            show={show}
            value={value && new Date(2024, 1, 29, 18, 30, 15)}
            words={words === 'none' ? undefined : { cancel: '取消', confirm: '确定' }}
            onChange={date => {
              told('onChange')(date.toString().slice(0, 24));
              close();
            }}
            closeEvent={close}
          />
        )}
      </Opened>
    ),
  ),
  exhibit('DateTimePicker by its ref', {}, () => <OpenedByRef />),
  exhibit('WeekButtons', {}, () => (
    <Owner<number[]> of={[1, 2]}>
      {(chosen, keep) => (
        <WeekButtons
          days={chosen}
          onToggle={day => keep(chosen.includes(day) ? chosen.filter(one => one !== day) : [...chosen, day])}
        />
      )}
    </Owner>
  )),
  exhibit('TimeCountdown', { seconds: [3700, 5, undefined], idle: ['--', 'Off'] }, ({ seconds, idle }) => (
    <Counting key={seconds} seconds={seconds} idle={idle} />
  )),
];

function OpenedByRef() {
  const picker = useRef<DateTimePickerHandle>(null);
  return (
    <>
      <Button text="openPicker" onPress={() => picker.current?.openPicker()} />
      <DateTimePicker ref={picker} mode="time" onChange={told('onChange')} closeEvent={told('closeEvent')} />
    </>
  );
}

/** Begins anew with each form. */
function Counting({ seconds, idle }: { seconds: number | undefined; idle: string }) {
  const [countdown] = useState(() => new Countdown());
  useEffect(() => {
    countdown.show(seconds);
    countdown.start();
    return () => countdown.stop();
  }, [countdown, seconds]);
  return <TimeCountdown countdown={countdown} idle={idle} />;
}

const colorOptions = {
  color: ['#ffffff', '#00aaff', '#fa0'],
  lightOpen: [true, false],
  palette: ['none', 'greys'],
  swatches: [true, false],
  swatchesLast: [true, false],
  swatchesHitSlop: [undefined, 10],
  sliderSize: [10, 25],
  gapSize: [12, 40],
  row: [false, true],
  style: ['none', 'grey'],
} as const;
const colorLookOf = ({ palette, style }: { palette: string; style: string }) => ({
  palette: palette === 'greys' ? ['#ffffff', '#aaa', '#555', '#000000'] : undefined,
  style: style === 'grey' && { backgroundColor: colors.page },
});
const colorCalls = {
  onKaiguanPress: told('onKaiguanPress'),
  onInteractionStart: told('onInteractionStart'),
  onColorChangeComplete: told('onColorChangeComplete'),
};

/** What their owner may call. */
function Called({ children }: { children: (ref: Ref<ColorPickerHandle>) => ReactNode }) {
  const picker = useRef<ColorPickerHandle>(null);
  return (
    <>
      {children(picker)}
      <View style={{ flexDirection: 'row', gap: 8 }}>
        <Button text="animate" tone="quiet" onPress={() => picker.current?.animate('#0a0')} />
        <Button
          text="half as bright"
          tone="quiet"
          onPress={() => picker.current?.animate({ h: 0, s: 0, v: 50 }, 'v', undefined, true)}
        />
        <Button text="revert" tone="quiet" onPress={() => picker.current?.revert()} />
      </View>
    </>
  );
}

const pickers = [
  exhibit(
    'ColorPicker',
    {
      ...colorOptions,
      discrete: [false, true],
      discreteLength: [10, 5],
      sliderHidden: [false, true],
      swatchesOnly: [false, true],
      noSnap: [false, true],
      autoResetSlider: [false, true],
      thumbSize: [32, 120],
    },
    chosen => (
      <Called>
        {ref => (
          <View style={{ height: 560 }}>
            <ColorPicker {...chosen} {...colorLookOf(chosen)} {...colorCalls} ref={ref} />
          </View>
        )}
      </Called>
    ),
  ),
  exhibit('HueBarColorPicker', colorOptions, chosen => (
    <View style={{ height: chosen.row ? 420 : 300 }}>
      <HueBarColorPicker {...chosen} {...colorLookOf(chosen)} {...colorCalls} />
    </View>
  )),
];

const answer = { onConfirm: told('onConfirm'), onCancel: told('onCancel') };

const dialogs = [
  exhibit(
    'CustomModal',
    {
      title: ['Delete?', 'What is to become of the timers of this device when it is deleted?'],
      buttonAlone: [undefined, 'Close'],
      danger: [false, true],
      busy: [false, true],
      onOutside: ['none', 'closes'],
      titleCloses: [false, true],
    },
    ({ onOutside, ...chosen }) => (
      <Opened>
        {(visible, close) => (
          <CustomModal
            {...chosen}
            {...answer}
            visible={visible}
            button1="No"
            button2="Yes"
            onCancel={close}
            onOutside={onOutside === 'closes' ? close : undefined}
            onBack={close}
          >
            It can be added again.
          </CustomModal>
        )}
      </Opened>
    ),
  ),
  exhibit('WaitModal', {}, () => <Opened>{(visible, close) => <Waiting visible={visible} onClose={close} />}</Opened>),
  exhibit('ChoiceDialog', { marked: [undefined, 2], titleCloses: [false, true] }, chosen => (
    <Opened>
      {(visible, close) => (
        <ChoiceDialog
          {...chosen}
          visible={visible}
          title="Day"
          choices={days}
          onChoice={value => {
            told('onChoice')(value);
            close();
          }}
          onClose={close}
        />
      )}
    </Opened>
  )),
  exhibit('SliderDialog', { button: [undefined, 'Save'], max: [100, 5], busy: [false, true] }, chosen => (
    <Opened>
      {(visible, close) => (
        <Owner of={3}>
          {(value, keep) => (
            <SliderDialog
              {...chosen}
              visible={visible}
              title="Backlight"
              value={value}
              text={`${value}%`}
              onChange={keep}
              onConfirm={close}
              onClose={close}
            />
          )}
        </Owner>
      )}
    </Opened>
  )),
  exhibit(
    'ValueDialog',
    { button: [undefined, 'Save'], warning: [undefined, 'From 0 to 50'], busy: [false, true] },
    chosen => (
      <Opened>
        {(visible, close) => (
          <Owner of="25.5">
            {(value, keep) => (
              <ValueDialog
                {...chosen}
                visible={visible}
                title="Upper limit"
                field={{ label: 'Temperature', unit: '℃', value, onChangeText: keep }}
                onConfirm={close}
                onClose={close}
              />
            )}
          </Owner>
        )}
      </Opened>
    ),
  ),
  exhibit(
    'ValueEditDialog',
    {
      options: ['none', 'Hz and Khz'],
      inputMaxLength: [6, 2],
      showSlider: [false, true],
      sliderLowerLimit: [undefined, 310],
      sliderTopLimit: [undefined, 580],
    },
    chosen => <Opened>{(visible, close) => visible && <Edited {...chosen} onClose={close} />}</Opened>,
  ),
  exhibit('Sheet', { onConfirm: ['none', 'closes'], action: ['none', 'adds'] }, ({ onConfirm, action }) => (
    <Opened>
      {(visible, close) => (
        <Sheet
          visible={visible}
          title="Days"
          onClose={close}
          onConfirm={onConfirm === 'closes' ? close : undefined}
          action={
            action === 'adds' ? { label: 'Add', icon: <Picture name="add" />, onPress: told('onPress') } : undefined
          }
        >
          <Text>Monday</Text>
        </Sheet>
      )}
    </Opened>
  )),
];

function Waiting({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const modal = useRef<WaitModalHandle>(null);
  useEffect(() => {
    if (visible) modal.current?.showModalWithCountdown(30);
  }, [visible]);
  return <WaitModal ref={modal} modalShow={visible} onClose={onClose} />;
}

interface EditedProps extends Omit<ValueQuestion, 'name' | 'value' | 'text' | 'options' | 'onSubmit'> {
  options: string;
  onClose: () => void;
}
function Edited({ options, onClose, ...question }: EditedProps) {
  const [edit] = useState(() => {
    const opened = Object.assign(new ValueEdit({ later: () => () => undefined }), { close: onClose });
    opened.init({
      ...question,
      name: 'Frequency',
      value: '433',
      text: 'Freq range:310M~580M',
      options: options === 'none' ? undefined : ['Hz', 'Khz'].map((label, value) => ({ label, value })),
      onSubmit(...entry) {
        told('onSubmit')(...entry);
        onClose();
      },
    });
    return opened;
  });
  return <ValueEditDialog edit={edit} />;
}

export const entry: Exhibit[] = [...buttons, ...fields, ...switches, ...sliders, ...wheels, ...pickers, ...dialogs];
