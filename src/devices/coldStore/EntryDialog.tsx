/** Draws whichever of a cold store's dialogs is open. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { chinese, t } from '../../shell/i18n';
import { Switch } from '../../widgets/entry/Switch';
import { NumberField } from '../../widgets/entry/NumberField';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Text } from '../../widgets/Text';
import { colors, font } from '../../widgets/theme';
import { rawOf } from '../kit/readings/decimals';
import type { IndexLengKu } from './ColdStore';
import { convertMinutesToHoursAndMinutes } from './status';

export const EntryDialog = observer(({ screen: { entries, line } }: { screen: IndexLengKu }) => {
  const { dialog, jingGao } = entries.state;
  if (!dialog) return null;
  const { title, rows, total, closesEasily } = dialog;
  const close = () => entries.close();
  return (
    <CustomModal
      visible
      title={title}
      buttonAlone={t('SC1000139')}
      onConfirm={() => entries.confirm()}
      onOutside={close}
      titleCloses={closesEasily}
    >
      <View style={styles.rows}>
        {jingGao ? (
          <Text role="alert" style={styles.warning}>
            {jingGao}
          </Text>
        ) : null}
        {rows.map(row => {
          const { label, unit, numeric, toggle } = row;
          const text = entries.textOf(row);
          return (
            <View key={label} style={styles.row}>
              <Text onPress={closesEasily && close} style={styles.label}>
                {label}
              </Text>
              {toggle ? <Switch on={entries.isOn(row)} label={label} onPress={() => entries.flip(row)} /> : null}
              <NumberField
                {...{ label, unit }}
                {...(numeric && { keyboardType: 'numeric' })}
                value={text ?? '--'}
                readOnly={text === undefined}
                autoFocus={rows.length === 1}
                onChangeText={typed => entries.type(row, typed)}
              />
            </View>
          );
        })}
        {total ? (
          <View style={styles.row}>
            <Text style={styles.label}>{chinese('累计时间')}</Text>
            <Text style={styles.total} testID="total">
              {convertMinutesToHoursAndMinutes(rawOf(line.textAt(total), 0))}
            </Text>
          </View>
        ) : null}
      </View>
    </CustomModal>
  );
});

const styles = StyleSheet.create({
  rows: { gap: 12 },
  row: { minHeight: 38, flexDirection: 'row', alignItems: 'center', gap: 12 },
  label: { flex: 1, fontSize: font.text },
  total: { paddingRight: 10, fontSize: font.text, color: colors.quiet, fontVariant: ['tabular-nums'] },
  warning: { color: colors.bad, fontSize: font.small, lineHeight: 19 },
});
