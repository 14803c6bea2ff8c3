/** What a heating pad's page shows. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../navigation/asScreen';
import { clamp } from '../../shell/clamp';
import { t } from '../../shell/i18n';
import { Card, Page } from '../../widgets/Page';
import { Picture, type PictureName } from '../../widgets/Picture';
import { Slider, type SliderProps } from '../../widgets/slider/Slider';
import { Text } from '../../widgets/Text';
import { colors, font, radius, space } from '../../widgets/theme';
import { Touch, type TouchProps } from '../../widgets/Touch';
import { BusyCover } from '../kit/line/BusyCover';
import { Fact } from '../kit/page/Fact';
import { WhileOnline } from '../kit/page/OfflineView';
import { UpgradeButton } from '../kit/page/UpgradeButton';
import { HeatingPad } from './HeatingPad';
import { getColorByTemp, getTimeRemain, renderError } from './status';

type Props = { screen: HeatingPad };

const TopCard = observer(({ screen }: Props) => {
  const { zaiXian, status, guJianVersion } = screen.state;
  const timer = status?.timer;
  const fault = renderError(status?.fault);
  return (
    <Card style={styles.top}>
      <View style={styles.columns}>
        <View style={styles.side}>
          {timer ? (
            <>
              <Fact
                small
                name={t('INDEXWENDU01状态')}
                value={t(timer.starts ? 'DIANRETAN定时开机' : 'DIANRETAN定时关机')}
              />
              <Fact small name={t('DIANRETAN剩余时间')} value={getTimeRemain(timer)} />
            </>
          ) : null}
        </View>
        <View style={[styles.disc, { backgroundColor: getColorByTemp(zaiXian, status) }]}>
          <Text style={styles.reading} testID="reading">
            {status?.reading ?? '--'}
            <Text style={styles.degrees}>℃</Text>
          </Text>
        </View>
        <View style={styles.side}>
          <Fact
            small
            name={t('SC1000156')}
            value={screen.hasUpgrade ? `${t('SC1000158')}:\n${screen.device.guJianBanBen}` : guJianVersion || '--'}
          />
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

/** A value beyond the track stands in the label, with the thumb at the end. */
const Setting = ({ value, unit, ...slider }: SliderProps & { minimumValue: number; unit: string }) => (
  <View style={styles.setting}>
    <View style={styles.settingHead}>
      <Text style={styles.settingName}>{slider.label}</Text>
      <Text style={styles.settingValue} testID={`${slider.testID}-value`}>
        {Number.isFinite(value) ? value : '--'}
        {unit}
      </Text>
    </View>
    <View style={styles.track}>
      <Slider {...slider} value={clamp(value || 0, slider.minimumValue, slider.maximumValue)} />
    </View>
  </View>
);

const timers = [
  { button: 't_off', text: 'DIANRETAN定时关机', color: colors.bad },
  { button: 't_on', text: 'DIANRETAN定时开机', color: colors.good },
] as const;

/** Their words for off and on. */
const toggles = [
  { button: 'switch', picture: 'power', words: ['SHEBEICAOZUO开机', 'KAIJIBANG关机'] },
  { button: 'sleep', picture: 'sleep', words: ['DIANRETAN睡眠', 'DIANRETAN睡眠'] },
  { button: 'lock', picture: 'lock', words: ['DIANRETAN童锁', 'DIANRETAN童锁'] },
] as const;

const Round = ({ picture, ...touch }: TouchProps & { picture: PictureName; label: string }) => (
  <Touch {...touch} style={styles.round}>
    <View style={[styles.circle, touch.on && styles.circleOn]}>
      <Picture name={picture} size={26} color={touch.on ? colors.card : touch.role ? colors.faint : colors.accent} />
    </View>
    <Text style={[styles.roundText, touch.on && { color: colors.text }]}>{touch.label}</Text>
  </Touch>
);

const Controls = observer(({ screen }: Props) => {
  const { state } = screen;
  const disabled = !state.status;
  const choose = (hours: number) => (state.countdown = hours);
  return (
    <>
      <Card title={t('DIANRETAN温度设置')}>
        <Setting
          label={t('DIANRETAN设定温度')}
          value={state.temp}
          unit="℃"
          minimumValue={27}
          maximumValue={80}
          disabled={disabled}
          onValueChange={temp => screen.slide(temp)}
          onSlidingComplete={temp => screen.release(temp)}
          onSlidingCancel={() => screen.letGo()}
          testID="temp"
        />
      </Card>
      <Card title={t('DIANRETAN设定倒计时')}>
        <Setting
          label={t('DIANRETAN倒计时')}
          value={state.countdown}
          unit="h"
          minimumValue={1}
          maximumValue={12}
          onValueChange={choose}
          onSlidingComplete={choose}
          testID="countdown"
        />
        <View style={styles.timers}>
          {timers.map(({ button, text, color }) => (
            <Touch
              key={button}
              role="switch"
              on={screen.isOn(button)}
              disabled={disabled}
              onPress={() => screen.press(button)}
              style={[styles.timer, screen.isOn(button) && { backgroundColor: color }]}
            >
              <Text style={[styles.timerText, screen.isOn(button) && { color: colors.card }]}>{t(text)}</Text>
            </Touch>
          ))}
        </View>
      </Card>
      <Card title={t('KAIJIBANG操作')} style={styles.rounds}>
        {toggles.map(({ button, picture, words }) => (
          <Round
            key={button}
            role="switch"
            picture={picture}
            label={t(words[screen.isOn(button) ? 1 : 0])}
            on={screen.isOn(button)}
            disabled={disabled}
            onPress={() => screen.press(button)}
          />
        ))}
        <Round picture="thermometer" label={t('DIANRETAN实时温度')} onPress={() => screen.openZones()} />
      </Card>
    </>
  );
});

const HeatingPadView = ({ screen }: Props) => (
  <Page>
    <TopCard screen={screen} />
    <WhileOnline title={t('SC100081')} online={screen.state.zaiXian}>
      <Controls screen={screen} />
    </WhileOnline>
    <BusyCover busy={screen.busy} />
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
  timers: { flexDirection: 'row', gap: 12, paddingBottom: space },
  timer: {
    flex: 1,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.button,
    backgroundColor: colors.page,
  },
  timerText: { fontSize: font.text, fontWeight: '600', color: colors.quiet },
  rounds: { flexDirection: 'row', paddingHorizontal: 4, paddingVertical: space },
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

export default asScreen(HeatingPad, HeatingPadView);
