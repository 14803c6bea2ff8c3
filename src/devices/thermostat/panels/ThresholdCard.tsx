/** The card with a thermostat's alarm limits and its buzzer, and the row for the emergency stop. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Pulse } from '../../../platform/display/Pulse';
import { t } from '../../../shell/i18n';
import { Card, CardHeader, Row } from '../../../widgets/Page';
import { Icon, type IconName } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { AlarmIcon } from '../../kit/page/BigReading';
import type { Switches, SwitchName } from '../controls/Switches';
import { labelText } from '../link/models';
import { isHighAlarmReached, isLowAlarmReached } from '../link/status';
import { type PanelProps, ValueRow } from './ValueRow';

const alarms = [
  { name: 'high', toggle: 'sw_otp', text: '高温报警', isReached: isHighAlarmReached },
  { name: 'low', toggle: 'sw_ltp', text: '低温报警', isReached: isLowAlarmReached },
] as const;

interface IconToggleProps {
  switches: Switches;
  switchName: SwitchName;
  label: string;
  role: 'checkbox' | 'switch';
  icons: [off: IconName, on: IconName];
}

const IconToggle = observer(({ switches, switchName, icons, ...touchProps }: IconToggleProps) => {
  const on = switches.isOn(switchName);
  return (
    <Touch
      {...touchProps}
      on={on === true}
      disabled={on === undefined}
      hitSlop={10}
      onPress={() => switches.toggleSwitch(switchName)}
    >
      <Icon name={icons[on ? 1 : 0]} size={26} color={on ? colors.accent : colors.faint} />
    </Touch>
  );
});

type AlarmStateIconProps = Pick<PanelProps, 'link' | 'switches'> & { alarm: (typeof alarms)[number] };

/** Shows whether the reading has reached the limit. Shows nothing while the alarm is off or the reading is unknown. */
const AlarmStateIcon = observer(({ link, switches, alarm }: AlarmStateIconProps) => {
  const { status, isStatusOutdated } = link.state;
  if (!status || !switches.isOn(alarm.toggle) || status.sensor === 1 || isStatusOutdated) return null;
  if (alarm.isReached(status)) return <AlarmIcon label={t(alarm.text)} />;
  return (
    <View accessible role="img" aria-label={t('正常')}>
      <Icon name="allWell" size={22} color={colors.good} />
    </View>
  );
});

export const ThresholdCard = observer(
  ({ link, switches, children, ...rest }: PanelProps & { children?: ReactNode }) => (
    <Card>
      <CardHeader title={t('INDEXWENDU01告警阀值')}>
        <IconToggle
          switches={switches}
          switchName="beep"
          role="switch"
          label={t('DIANLIANG蜂鸣器')}
          icons={['buzzerOff', 'buzzer']}
        />
      </CardHeader>
      {alarms.map(alarm => (
        <ValueRow key={alarm.name} {...rest} name={alarm.name} last={alarm.name === 'low' && !children}>
          <AlarmStateIcon link={link} switches={switches} alarm={alarm} />
          <IconToggle
            switches={switches}
            switchName={alarm.toggle}
            role="checkbox"
            label={labelText(rest.values.getValueConfig(alarm.name).title)}
            icons={['unticked', 'ticked']}
          />
        </ValueRow>
      ))}
      {children}
    </Card>
  ),
);

const unknownStop = { text: '--', color: colors.text, backgroundColor: colors.page };
const getStopAppearance = (isStopped: boolean) =>
  isStopped
    ? { text: t('INDEXWENDU01急停开启'), color: colors.bad, backgroundColor: colors.badSoft }
    : { text: t('INDEXWENDU01急停关闭'), color: colors.good, backgroundColor: colors.goodSoft };

/** Shows whether the emergency stop is on, or "--" until the first report. */
export const EmergencyStopRow = observer(({ switches, runningIcon }: { switches: Switches; runningIcon: IconName }) => {
  const isStopped = switches.isOn('stop');
  const { text, color, backgroundColor } = isStopped === undefined ? unknownStop : getStopAppearance(isStopped);
  return (
    <Row
      last
      label={t('INDEXWENDU01紧急制动')}
      value={
        <Touch
          label={`${t('INDEXWENDU01紧急制动')} ${text}`}
          disabled={isStopped === undefined}
          onPress={() => switches.openEmergencyStopDialog()}
          style={[styles.stop, { backgroundColor }]}
          testID="stop"
        >
          {isStopped ? (
            <Pulse>
              <Icon name="emergencyStop" size={22} color={color} />
            </Pulse>
          ) : null}
          {isStopped === false ? <Icon name={runningIcon} size={22} color={color} /> : null}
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
