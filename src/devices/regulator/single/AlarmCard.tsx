/**
 * The card with a regulator's low and high alarm, and the switch that decides whether an alarm turns off the output.
 */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Card, CardHeader } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { CheckboxIcon } from '../../../widgets/entry/Checkbox';
import { Touch } from '../../../widgets/Touch';
import { parseSwitch } from '../../kit/readings/readings';
import { ValueRow } from '../panel/ValueRow';
import { valueDefinitions } from '../panel/valueDefinitions';
import type { Regulator } from './Regulator';

const alarmRows = [
  { name: 'low', switchName: 'lowOn' },
  { name: 'high', switchName: 'highOn' },
] as const;

export const AlarmCard = observer(({ screen }: { screen: Regulator }) => {
  const { alarms, panel } = screen;
  return (
    <Card>
      <CardHeader title={t('INDEXWENDU01告警阀值')}>
        <Text style={styles.shutdown}>{t('报警停机')}</Text>
        <Switch
          on={parseSwitch(alarms.shutdown)}
          label={t('报警停机')}
          onPress={() => screen.toggleAlarmSwitch('shutdown')}
        />
      </CardHeader>
      {alarmRows.map(({ name, switchName }) => {
        const on = parseSwitch(alarms[switchName]);
        const label = valueDefinitions[name].title(panel.status);
        return (
          <ValueRow key={name} panel={panel} name={name} value={alarms[name]} last={name === 'high'}>
            <Touch
              role="checkbox"
              on={on === true}
              disabled={on === undefined}
              label={label}
              hitSlop={10}
              onPress={() => screen.toggleAlarmSwitch(switchName)}
            >
              <CheckboxIcon on={on} size={26} />
            </Touch>
          </ValueRow>
        );
      })}
    </Card>
  );
});

const styles = StyleSheet.create({
  shutdown: { maxWidth: '34%', fontSize: font.small, textAlign: 'right', color: colors.quiet },
});
