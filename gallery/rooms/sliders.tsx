/** What is dragged or turned: sliders, wheels and colours. */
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
import { exhibit, type Exhibit } from '../exhibit';
import { WithOpenButton, WithState, showCall } from '../owner';

/** The same for all that lie. */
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
const createStyleProps = (chosen: { [option in 'trackStyle' | 'thumbStyle' | 'thumbImage' | 'style']: string }) => ({
  trackStyle: chosen.trackStyle === 'square' && squareCorners,
  thumbStyle: chosen.thumbStyle === 'square' && squareCorners,
  thumbImage: chosen.thumbImage === 'sun' && <Icon name="skySun" size={30} color={colors.accent} />,
  style: chosen.style === 'narrow' && { width: '50%' },
});
const slidingHandlers = {
  onSlidingStart: showCall('onSlidingStart'),
  onSlidingComplete: showCall('onSlidingComplete'),
};

const trackSliders = [
  exhibit('Slider', { ...sliderOptions, defaultValue: [30, 80] }, chosen => (
    <Slider key={chosen.defaultValue} label="Duty" {...chosen} {...createStyleProps(chosen)} {...slidingHandlers} />
  )),
  exhibit('DragSlider', { ...sliderOptions, value: [undefined, 50], defaultValue: [30, 80] }, chosen => (
    <DragSlider key={chosen.defaultValue} label="Duty" {...chosen} {...createStyleProps(chosen)} {...slidingHandlers} />
  )),
  exhibit(
    'UprightSlider',
    { height: [160, 90], step: [1, 10], disabled: [false, true], thumbOnly: [false, true] },
    chosen => <VerticalSlider label="1 kHz" maximumValue={100} defaultValue={40} {...chosen} {...slidingHandlers} />,
    { small: true },
  ),
];

const wheels = [
  exhibit('WheelColumn', { last: [23, 59], rows: [3, 5], rowHeight: [40, 60], onBlank: [false, true] }, chosen => (
    <WithState<number | undefined> initial={8}>
      {(value, setValue) => (
        <WheelColumn
          {...chosen}
          label="Hour"
          value={value}
          onChange={setValue}
          onBlank={chosen.onBlank ? () => setValue(undefined) : undefined}
        />
      )}
    </WithState>
  )),
  exhibit(
    'DateTimePicker',
    {
      mode: ['date', 'time'],
      value: ['a date', undefined],
      showSecond: [false, true],
      locale: [undefined, 'en'],
      words: ['none', 'Chinese'],
    },
    ({ value, words, ...chosen }) => (
      <WithOpenButton>
        {(show, close) => (
          <DateTimePicker
            key={value}
            {...chosen}
            mode={chosen.showSecond ? 'time' : chosen.mode}
            show={show}
            value={value && new Date(2024, 1, 29, 18, 30, 15)}
            buttonTexts={words === 'none' ? undefined : { cancel: '取消', confirm: '确定' }}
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
  exhibit('DateTimePicker by its ref', {}, () => <PickerOpenedByRef />),
  exhibit('WeekButtons', {}, () => (
    <WithState<number[]> initial={[1, 2]}>
      {(days, setDays) => (
        <WeekButtons
          days={days}
          onToggle={day => setDays(days.includes(day) ? days.filter(otherDay => otherDay !== day) : [...days, day])}
        />
      )}
    </WithState>
  )),
  exhibit('TimeCountdown', { seconds: [3700, 5, undefined], idle: ['--', 'Off'] }, ({ seconds, idle }) => (
    <RunningCountdown key={seconds} seconds={idle === 'Off' ? undefined : seconds} idle={idle} />
  )),
];

function PickerOpenedByRef() {
  const picker = useRef<DateTimePickerHandle>(null);
  return (
    <>
      <Button text="openPicker" onPress={() => picker.current?.openPicker()} />
      <DateTimePicker ref={picker} mode="time" onChange={showCall('onChange')} closeEvent={showCall('closeEvent')} />
    </>
  );
}

/** Begins anew with each form. */
function RunningCountdown({ seconds, idle }: { seconds: number | undefined; idle: string }) {
  const [countdown] = useState(() => new Countdown());
  useEffect(() => {
    countdown.show(seconds);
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

/** What their owner may call. */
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
      <WithPickerButtons>
        {ref => (
          <View style={{ height: 560 }}>
            <ColorPicker
              {...chosen}
              discrete={chosen.discrete || chosen.discreteLength !== 10}
              {...createColorStyleProps(chosen)}
              {...colorHandlers}
              ref={ref}
            />
          </View>
        )}
      </WithPickerButtons>
    ),
  ),
  exhibit('HueBarColorPicker', colorOptions, chosen => (
    <View style={{ height: chosen.row ? 420 : 300 }}>
      <HueBarColorPicker {...chosen} {...createColorStyleProps(chosen)} {...colorHandlers} />
    </View>
  )),
];

export const sliders: Exhibit[] = [...trackSliders, ...wheels, ...pickers];
