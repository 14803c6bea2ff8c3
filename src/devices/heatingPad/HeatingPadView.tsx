/** The view of the heating pad screen. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../navigation/createScreen';
import { clamp } from '../../shell/clamp';
import { t } from '../../shell/i18n';
import { Card, Page } from '../../widgets/Page';
import { Icon, type IconName } from '../../widgets/Icon';
import { Slider, type SliderProps } from '../../widgets/slider/Slider';
import { Text } from '../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../widgets/theme';
import { Touch, type TouchProps } from '../../widgets/Touch';
import { BusyOverlayView } from '../kit/link/BusyOverlayView';
import { ReadOnlyValue } from '../kit/page/ReadOnlyValue';
import { WhileOnline } from '../kit/page/OfflineView';
import { UpgradeButton } from '../kit/page/UpgradeButton';
import { HeatingPad } from './HeatingPad';
import { getColorByTemp, getTimeRemain, renderError } from './status';

type Props = { screen: HeatingPad };

/** Returns the newest firmware version if the pad doesn't have it yet, otherwise the installed one. */
function getFirmwareText({ hasUpgrade, device, state }: HeatingPad): string {
  if (hasUpgrade) return `${t('SC1000158')}:\n${device.guJianBanBen}`;
  return state.guJianVersion || '--';
}

const StatusCard = observer(({ screen }: Props) => {
  const { zaiXian, status } = screen.state;
  const timer = status?.timer;
  const fault = renderError(status?.fault);
  return (
    <Card style={styles.top}>
      <View style={styles.columns}>
        <View style={styles.side}>
          {timer ? (
            <>
              <ReadOnlyValue
                small
                name={t('INDEXWENDU01状态')}
                value={t(timer.isStartTimer ? 'DIANRETAN定时开机' : 'DIANRETAN定时关机')}
              />
              <ReadOnlyValue small name={t('DIANRETAN剩余时间')} value={getTimeRemain(timer)} />
            </>
          ) : null}
        </View>
        <View style={[styles.disc, { backgroundColor: getColorByTemp(zaiXian, status) }]}>
          <Text style={styles.reading} testID="reading">
            {status?.temperature ?? '--'}
            <Text style={styles.degrees}>℃</Text>
          </Text>
        </View>
        <View style={styles.side}>
          <ReadOnlyValue small name={t('SC1000156')} value={getFirmwareText(screen)} />
          {zaiXian && screen.hasUpgrade ? <UpgradeButton screen={screen} /> : null}
        </View>
      </View>
      {fault ? (
        <Text role="alert" style={styles.fault}>
          {fault}
        </Text>
      ) : null}
    </Card>
  );
});

/** A value outside the slider's range appears in the text. The thumb then stays at the end of the track. */
const SliderSetting = ({ value, unit, ...sliderProps }: SliderProps & { minimumValue: number; unit: string }) => (
  <View style={styles.setting}>
    <View style={styles.settingHead}>
      <Text style={styles.settingName}>{sliderProps.label}</Text>
      <Text style={styles.settingValue} testID={`${sliderProps.testID}-value`}>
        {Number.isFinite(value) ? value : '--'}
        {unit}
      </Text>
    </View>
    <View style={styles.track}>
      <Slider {...sliderProps} value={clamp(value || 0, sliderProps.minimumValue, sliderProps.maximumValue)} />
    </View>
  </View>
);

const timerButtons = [
  { button: 't_off', text: 'DIANRETAN定时关机', color: colors.bad },
  { button: 't_on', text: 'DIANRETAN定时开机', color: colors.good },
] as const;

/** `texts` are the labels while the button is off and while it is on. */
const toggleButtons = [
  { button: 'switch', icon: 'power', texts: ['关机', '开机'] },
  { button: 'sleep', icon: 'sleep', texts: ['DIANRETAN睡眠', 'DIANRETAN睡眠'] },
  { button: 'lock', icon: 'lock', texts: ['DIANRETAN童锁', 'DIANRETAN童锁'] },
] as const;

const RoundButton = ({ icon, ...touchProps }: TouchProps & { icon: IconName; label: string }) => {
  const { on, role, label } = touchProps;
  const isSwitch = role !== undefined;
  const offColor = isSwitch ? colors.faint : colors.accent;
  return (
    <Touch {...touchProps} style={styles.round}>
      <View style={[styles.circle, on && styles.circleOn]}>
        <Icon name={icon} size={26} color={on ? colors.card : offColor} />
      </View>
      <Text style={[styles.roundText, on && { color: colors.text }]}>{label}</Text>
    </Touch>
  );
};

const SettingsCards = observer(({ screen }: Props) => {
  const { state } = screen;
  const disabled = !state.status;
  const setCountdown = (hours: number) => (state.countdown = hours);
  return (
    <>
      <Card title={t('DIANRETAN温度设置')}>
        <SliderSetting
          label={t('DIANRETAN设定温度')}
          value={state.temp}
          unit="℃"
          minimumValue={27}
          maximumValue={80}
          disabled={disabled}
          onValueChange={temp => screen.dragTemperature(temp)}
          onSlidingComplete={temp => screen.setTemperature(temp)}
          onSlidingCancel={() => screen.cancelTemperatureDrag()}
          testID="temp"
        />
      </Card>
      <Card title={t('DIANRETAN设定倒计时')}>
        <SliderSetting
          label={t('DIANRETAN倒计时')}
          value={state.countdown}
          unit="h"
          minimumValue={1}
          maximumValue={12}
          onValueChange={setCountdown}
          onSlidingComplete={setCountdown}
          testID="countdown"
        />
        <View style={styles.timers}>
          {timerButtons.map(({ button, text, color }) => (
            <Touch
              key={button}
              role="switch"
              on={screen.isButtonOn(button)}
              disabled={disabled}
              onPress={() => screen.toggleButton(button)}
              style={[styles.timer, screen.isButtonOn(button) && { backgroundColor: color }]}
            >
              <Text style={[styles.timerText, screen.isButtonOn(button) && { color: colors.card }]}>{t(text)}</Text>
            </Touch>
          ))}
        </View>
      </Card>
      <Card title={t('KAIJIBANG操作')} style={styles.rounds}>
        {toggleButtons.map(({ button, icon, texts }) => (
          <RoundButton
            key={button}
            role="switch"
            icon={icon}
            label={t(texts[screen.isButtonOn(button) ? 1 : 0])}
            on={screen.isButtonOn(button)}
            disabled={disabled}
            onPress={() => screen.toggleButton(button)}
          />
        ))}
        <RoundButton icon="thermometer" label={t('DIANRETAN实时温度')} onPress={() => screen.openZoneTemperatures()} />
      </Card>
    </>
  );
});

const HeatingPadView = ({ screen }: Props) => (
  <Page>
    <StatusCard screen={screen} />
    <WhileOnline title={t('SC100081')} isOnline={screen.state.zaiXian}>
      <SettingsCards screen={screen} />
    </WhileOnline>
    <BusyOverlayView busy={screen.busy} />
  </Page>
);

const styles = StyleSheet.create({
  top: { paddingHorizontal: 4, paddingVertical: 20, gap: 12 },
  columns: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  side: { flex: 1, alignItems: 'center', gap: 12 },
  disc: { width: '33%', aspectRatio: 1, borderRadius: 999, alignItems: 'center', justifyContent: 'center' },
  reading: { fontSize: font.huge, fontWeight: '600', color: colors.card },
  degrees: { fontSize: font.text, fontWeight: '400', color: colors.card },
  fault: { color: colors.bad, textAlign: 'center' },
  setting: { paddingTop: 14, paddingBottom: 8 },
  settingHead: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  settingName: { fontSize: font.text },
  settingValue: { fontSize: font.title, fontWeight: '600', color: colors.accentDeep, fontVariant: ['tabular-nums'] },
  track: { height: 44, justifyContent: 'center', paddingHorizontal: 12 },
  timers: { flexDirection: 'row', gap: 12, paddingBottom: cardPadding },
  timer: {
    flex: 1,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.button,
    backgroundColor: colors.page,
  },
  timerText: { fontSize: font.text, fontWeight: '600', color: colors.quiet },
  rounds: { flexDirection: 'row', paddingHorizontal: 4, paddingVertical: cardPadding },
  round: { flex: 1, alignItems: 'center', gap: 8 },
  circle: {
    width: 52,
    height: 52,
    borderRadius: 26,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.page,
  },
  circleOn: { backgroundColor: colors.accent },
  roundText: { fontSize: font.small, textAlign: 'center', color: colors.quiet },
});

export default createScreen(HeatingPad, HeatingPadView);
