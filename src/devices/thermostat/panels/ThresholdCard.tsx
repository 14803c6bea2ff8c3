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
  { name: 'high', toggle: 'sw_otp', isReached: isHighAlarmReached },
  { name: 'low', toggle: 'sw_ltp', isReached: isLowAlarmReached },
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

export const ThresholdCard = observer(
  ({ link, switches, children, ...rest }: PanelProps & { children?: ReactNode }) => {
    const { status } = link.state;
    return (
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
        {alarms.map(({ name, toggle, isReached }) => (
          <ValueRow key={name} {...rest} name={name} last={name === 'low' && !children}>
            {!status || !switches.isOn(toggle) || status.sensor === 1 ? null : isReached(status) ? (
              <AlarmIcon label={t(name === 'high' ? '高温报警' : '低温报警')} />
            ) : (
              <View accessible role="img" aria-label={t('正常')}>
                <Icon name="allWell" size={22} color={colors.good} />
              </View>
            )}
            <IconToggle
              switches={switches}
              switchName={toggle}
              role="checkbox"
              label={labelText(rest.values.getValueConfig(name).title)}
              icons={['unticked', 'ticked']}
            />
          </ValueRow>
        ))}
        {children}
      </Card>
    );
  },
);

/** Shows "--" until the first report. */
export const EmergencyStopRow = observer(({ switches, runningIcon }: { switches: Switches; runningIcon: IconName }) => {
  const isStopped = switches.isOn('stop');
  const text = isStopped === undefined ? '--' : t(isStopped ? 'INDEXWENDU01急停开启' : 'INDEXWENDU01急停关闭');
  const [color, backgroundColor] =
    isStopped === undefined
      ? [colors.text, colors.page]
      : isStopped
        ? [colors.bad, colors.badSoft]
        : [colors.good, colors.goodSoft];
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
