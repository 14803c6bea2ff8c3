/** A thermostat's two alarms, its buzzer and its emergency stop. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Pulse } from '../../../platform/display/Pulse';
import { t } from '../../../shell/i18n';
import { Card, CardHead, Row } from '../../../widgets/Page';
import { Picture, type PictureName } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { AlarmMark } from '../../kit/page/BigReading';
import type { Switches, Toggle } from '../controls/Switches';
import { say } from '../line/models';
import { highAlarmReached, lowAlarmReached } from '../line/status';
import { type PanelProps, ValueRow } from './ValueRow';

const alarms = [
  { name: 'high', toggle: 'sw_otp', isReached: highAlarmReached },
  { name: 'low', toggle: 'sw_ltp', isReached: lowAlarmReached },
] as const;

interface PictureToggleProps {
  switches: Switches;
  toggle: Toggle;
  label: string;
  role: 'checkbox' | 'switch';
  pictures: [off: PictureName, on: PictureName];
}

const PictureToggle = observer(({ switches, toggle, pictures, ...touch }: PictureToggleProps) => {
  const on = switches.isOn(toggle);
  return (
    <Touch {...touch} on={on === true} disabled={on === undefined} reach={10} onPress={() => switches.flip(toggle)}>
      <Picture name={pictures[on ? 1 : 0]} size={26} color={on ? colors.accent : colors.faint} />
    </Touch>
  );
});

export const ThresholdCard = observer(
  ({ line, switches, children, ...value }: PanelProps & { children?: ReactNode }) => {
    const { status } = line.state;
    return (
      <Card>
        <CardHead title={t('INDEXWENDU01告警阀值')}>
          <PictureToggle
            switches={switches}
            toggle="beep"
            role="switch"
            label={t('DIANLIANG蜂鸣器')}
            pictures={['buzzerOff', 'buzzer']}
          />
        </CardHead>
        {alarms.map(({ name, toggle, isReached }) => (
          <ValueRow key={name} {...value} name={name} last={name === 'low' && !children}>
            {!status || !switches.isOn(toggle) || status.sensor === 1 ? null : isReached(status) ? (
              <AlarmMark label={t(name === 'high' ? '高温报警' : '低温报警')} />
            ) : (
              <View accessible role="img" aria-label={t('正常')}>
                <Picture name="allWell" size={22} color={colors.good} />
              </View>
            )}
            <PictureToggle
              switches={switches}
              toggle={toggle}
              role="checkbox"
              label={say(value.values.rowOf(name).title)}
              pictures={['unticked', 'ticked']}
            />
          </ValueRow>
        ))}
        {children}
      </Card>
    );
  },
);

/** Before the first status it shows neither state. */
export const StopRow = observer(({ switches, runningPicture }: { switches: Switches; runningPicture: PictureName }) => {
  const stopped = switches.isOn('stop');
  const text = stopped === undefined ? '--' : t(stopped ? 'INDEXWENDU01急停开启' : 'INDEXWENDU01急停关闭');
  const [color, backgroundColor] =
    stopped === undefined
      ? [colors.text, colors.page]
      : stopped
        ? [colors.bad, colors.badSoft]
        : [colors.good, colors.goodSoft];
  return (
    <Row
      last
      label={t('INDEXWENDU01紧急制动')}
      value={
        <Touch
          label={`${t('INDEXWENDU01紧急制动')} ${text}`}
          disabled={stopped === undefined}
          onPress={() => switches.askToStop()}
          style={[styles.stop, { backgroundColor }]}
          testID="stop"
        >
          {stopped ? (
            <Pulse>
              <Picture name="emergencyStop" size={22} color={color} />
            </Pulse>
          ) : null}
          {stopped === false ? <Picture name={runningPicture} size={22} color={color} /> : null}
          <Text style={[styles.stopText, { color }]}>{text}</Text>
        </Touch>
      }
    />
  );
});

const styles = StyleSheet.create({
  stop: {
    minWidth: 88,
    height: 38,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    paddingHorizontal: 14,
    borderRadius: radius.button,
  },
  stopText: { fontWeight: '600' },
});
