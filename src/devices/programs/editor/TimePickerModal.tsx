/** A dialog that asks for a time of day. The user selects numbers by tapping them. Scrolling selects nothing. */
import { Fragment, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { twoDigits } from '../../../shell/dates';
import { t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { snapRowStyle, SnapRows } from '../../../widgets/wheels/SnapRows';

interface TimePickerModalProps {
  /** The time that is selected at first, in Unix milliseconds. The time that the user selects has the same date. */
  initialTimestamp: number;
  withSeconds?: boolean;
  onTimeSelected: (timestamp: number) => void;
  onClose: () => void;
}

const columns = [
  { part: 'hour', label: 'SC100064', count: 24 },
  { part: 'minute', label: 'SC100065', count: 60 },
  { part: 'second', label: 'SC1000176', count: 60 },
] as const;
const rowHeight = 40;

function splitTime(timestamp: number) {
  const date = new Date(timestamp);
  return { hour: date.getHours(), minute: date.getMinutes(), second: date.getSeconds() };
}

export function TimePickerModal({ initialTimestamp, withSeconds, onTimeSelected, onClose }: TimePickerModalProps) {
  const initial = splitTime(initialTimestamp);
  const [picked, setPicked] = useState(initial);

  function confirm() {
    onTimeSelected(new Date(initialTimestamp).setHours(picked.hour, picked.minute, withSeconds ? picked.second : 0, 0));
    onClose();
  }

  return (
    <CustomModal
      visible
      title={t('SC100054')}
      button1={t('SC10009')}
      button2={t('SC10008')}
      onCancel={onClose}
      onBackKey={onClose}
      onConfirm={confirm}
    >
      <View style={styles.columns}>
        {columns.slice(0, withSeconds ? 3 : 2).map(({ part, label, count }, n) => (
          <Fragment key={part}>
            {n ? <Text style={styles.colon}>:</Text> : null}
            <View
              role="radiogroup"
              aria-label={t(label)}
              style={{ width: withSeconds ? 70 : 80 }}
              testID={`column-${part}`}
            >
              <SnapRows rowHeight={rowHeight} rows={5} rowCount={count} topRow={initial[part] - 1}>
                {Array.from({ length: count }, (_, value) => {
                  const on = value === picked[part];
                  return (
                    <Touch
                      key={value}
                      role="radio"
                      on={on}
                      onPress={() => setPicked({ ...picked, [part]: value })}
                      style={[styles.row, snapRowStyle, on && styles.picked]}
                    >
                      <Text style={[styles.digits, on && styles.pickedDigits]}>{twoDigits(value)}</Text>
                    </Touch>
                  );
                })}
              </SnapRows>
            </View>
          </Fragment>
        ))}
      </View>
    </CustomModal>
  );
}

const styles = StyleSheet.create({
  columns: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 6 },
  // Next to the second row, which shows the selected numbers when the dialog opens.
  colon: { marginBottom: 2 * rowHeight, fontSize: font.large, fontWeight: '600' },
  row: { height: rowHeight, alignItems: 'center', justifyContent: 'center', borderRadius: 10 },
  picked: { backgroundColor: colors.accentBackground },
  digits: { fontSize: font.title, fontVariant: ['tabular-nums'] },
  pickedDigits: { color: colors.card, fontWeight: '600' },
});
