/** A regulator's two alarms, and whether they stop its output. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Card, CardHead } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { TickMark } from '../../../widgets/entry/Tick';
import { Touch } from '../../../widgets/Touch';
import { isOn } from '../../kit/readings/readings';
import { ValueRow } from '../panel/ValueRow';
import { valueRows } from '../panel/values';
import type { IndexWenDuZDLK8 } from './IndexWenDuZDLK8';

const rows = [
  { name: 'low', tick: 'lowOn' },
  { name: 'high', tick: 'highOn' },
] as const;

export const AlarmCard = observer(({ screen }: { screen: IndexWenDuZDLK8 }) => {
  const { alarms, panel } = screen;
  return (
    <Card>
      <CardHead title={t('INDEXWENDU01告警阀值')}>
        <Text style={styles.shutdown}>{t('报警停机')}</Text>
        <Switch on={isOn(alarms.shutdown)} label={t('报警停机')} onPress={() => screen.flip('shutdown')} />
      </CardHead>
      {rows.map(({ name, tick }) => {
        const on = isOn(alarms[tick]);
        const label = valueRows[name].title(panel.status);
        return (
          <ValueRow key={name} panel={panel} name={name} value={alarms[name]} last={name === 'high'}>
            <Touch
              role="checkbox"
              on={on === true}
              disabled={on === undefined}
              label={label}
              reach={10}
              onPress={() => screen.flip(tick)}
            >
              <TickMark on={on} size={26} />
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
