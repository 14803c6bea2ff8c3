/** Demos of sliders, wheels, countdowns and color pickers. */
import { type ReactNode, type Ref, useEffect, useRef, useState } from 'react';
import { View } from 'react-native';

import { Button } from '../../src/widgets/buttons/Button';
import { ColorPicker } from '../../src/widgets/color/ColorPicker';
import { HueBarColorPicker } from '../../src/widgets/color/HueBarColorPicker';
import type { ColorPickerHandle } from '../../src/widgets/color/usePickedColor';
import { Countdown } from '../../src/widgets/countdown/Countdown';
import { TimeCountdown } from '../../src/widgets/countdown/TimeCountdown';
import { Icon } from '../../src/widgets/Icon';
import { DragSlider } from '../../src/widgets/slider/DragSlider';
import { Slider } from '../../src/widgets/slider/Slider';
import { VerticalSlider } from '../../src/widgets/slider/VerticalSlider';
import { colors } from '../../src/widgets/theme';
import { DateTimePicker, type DateTimePickerHandle } from '../../src/widgets/wheels/DateTimePicker';
import { WeekButtons } from '../../src/widgets/wheels/WeekButtons';
import { WheelColumn } from '../../src/widgets/wheels/WheelColumn';
import { createDemo, type WidgetDemo } from '../createDemo';
import { WithOpenButton, WithState, showCall } from '../simulatedScreen';

/** The options of all horizontal sliders. */
const sliderOptions = {
  minimumValue: [0, 20],
  maximumValue: [100, 50],
  step: [1, 0, 0.1, 25],
  disabled: [false, true],
  thumbOnly: [false, true],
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

const squareCorners = { borderRadius: 0 };
const createStyleProps = (options: { [option in 'trackStyle' | 'thumbStyle' | 'thumbImage' | 'style']: string }) => ({
  trackStyle: options.trackStyle === 'square' && squareCorners,
  thumbStyle: options.thumbStyle === 'square' && squareCorners,
  thumbImage: options.thumbImage === 'sun' && <Icon name="skySun" size={30} color={colors.accent} />,
  style: options.style === 'narrow' && { width: '50%' },
});
const slidingHandlers = {
  onSlidingStart: showCall('onSlidingStart'),
  onSlidingComplete: showCall('onSlidingComplete'),
};

const trackSliders = [
  createDemo('Slider', { ...sliderOptions, defaultValue: [30, 80] }, options => (
    <Slider key={options.defaultValue} label="Duty" {...options} {...createStyleProps(options)} {...slidingHandlers} />
  )),
  createDemo('DragSlider', { ...sliderOptions, value: [undefined, 50], defaultValue: [30, 80] }, options => (
    <DragSlider
      key={options.defaultValue}
      label="Duty"
      {...options}
      {...createStyleProps(options)}
      {...slidingHandlers}
    />
  )),
  createDemo(
    'VerticalSlider',
    { height: [160, 90], step: [1, 10], disabled: [false, true], thumbOnly: [false, true] },
    options => <VerticalSlider label="1 kHz" maximumValue={100} defaultValue={40} {...options} {...slidingHandlers} />,
    { small: true },
  ),
];

const wheels = [
  createDemo('WheelColumn', { last: [23, 59], rows: [3, 5], rowHeight: [40, 60] }, options => (
    <WithState initial={8}>
      {(value, setValue) => <WheelColumn {...options} label="Hour" value={value} onChange={setValue} />}
    </WithState>
  )),
  createDemo(
    'DateTimePicker',
    {
      mode: ['date', 'time'],
      value: ['a date', undefined],
      showSecond: [false, true],
      locale: [undefined, 'en'],
      buttonTexts: ['none', 'Chinese'],
    },
    ({ value, buttonTexts, ...options }) => (
      <WithOpenButton>
        {(show, close) => (
          <DateTimePicker
            key={value}
            {...options}
            mode={options.showSecond ? 'time' : options.mode}
            show={show}
            value={value && new Date(2024, 1, 29, 18, 30, 15)}
            buttonTexts={buttonTexts === 'none' ? undefined : { cancel: '取消', confirm: '确定' }}
            onChange={date => {
              showCall('onChange')(date.toString().slice(0, 24));
              close();
            }}
            closeEvent={close}
          />
        )}
      </WithOpenButton>
    ),
  ),
  createDemo('DateTimePicker, opened by its ref', {}, () => <DateTimePickerWithRef />),
  createDemo('WeekButtons', {}, () => (
    <WithState<number[]> initial={[1, 2]}>
      {(days, setDays) => (
        <WeekButtons
          days={days}
          onToggle={day => setDays(days.includes(day) ? days.filter(otherDay => otherDay !== day) : [...days, day])}
        />
      )}
    </WithState>
  )),
  createDemo('TimeCountdown', { seconds: [3700, 5, undefined], idle: ['--', 'Off'] }, ({ seconds, idle }) => (
    <TimeCountdownDemo key={seconds} seconds={idle === 'Off' ? undefined : seconds} idle={idle} />
  )),
];

function DateTimePickerWithRef() {
  const picker = useRef<DateTimePickerHandle>(null);
  return (
    <>
      <Button text="openPicker" onPress={() => picker.current?.openPicker()} />
      <DateTimePicker ref={picker} mode="time" onChange={showCall('onChange')} closeEvent={showCall('closeEvent')} />
    </>
  );
}

/** Starts a countdown when it is created. */
function TimeCountdownDemo({ seconds, idle }: { seconds: number | undefined; idle: string }) {
  const [countdown] = useState(() => new Countdown());
  useEffect(() => {
    countdown.setSeconds(seconds);
    countdown.start();
    return () => countdown.stop();
  }, [countdown, seconds]);
  return <TimeCountdown countdown={countdown} idleText={idle} />;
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
const createColorStyleProps = ({ palette, style }: { palette: string; style: string }) => ({
  palette: palette === 'greys' ? ['#ffffff', '#aaa', '#555', '#000000'] : undefined,
  style: style === 'grey' && { backgroundColor: colors.page },
});
const colorHandlers = {
  onKaiguanPress: showCall('onKaiguanPress'),
  onInteractionStart: showCall('onInteractionStart'),
  onColorChangeComplete: showCall('onColorChangeComplete'),
};

/** Shows a color picker, and buttons that call the methods of its ref. */
function WithPickerButtons({ children }: { children: (ref: Ref<ColorPickerHandle>) => ReactNode }) {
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
  createDemo(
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
    options => (
      <WithPickerButtons>
        {ref => (
          <View style={{ height: 560 }}>
            <ColorPicker
              {...options}
              discrete={options.discrete || options.discreteLength !== 10}
              {...createColorStyleProps(options)}
              {...colorHandlers}
              ref={ref}
            />
          </View>
        )}
      </WithPickerButtons>
    ),
  ),
  createDemo('HueBarColorPicker', colorOptions, options => (
    <View style={{ height: options.row ? 420 : 300 }}>
      <HueBarColorPicker {...options} {...createColorStyleProps(options)} {...colorHandlers} />
    </View>
  )),
];

export const sliders: WidgetDemo[] = [...trackSliders, ...wheels, ...pickers];
