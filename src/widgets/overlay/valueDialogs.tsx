/** Dialogs that ask for one value, by a slider or typed. Their owner holds the value, and closes them. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { NumberField, type NumberFieldProps } from '../entry/NumberField';
import { Slider } from '../slider/Slider';
import { Text } from '../Text';
import { colors, font } from '../theme';
import { CustomModal } from './dialogs';

interface OneValueProps {
  visible: boolean;
  title: string;
  /** "Confirm" unless told otherwise. */
  button?: string;
  onConfirm: () => void;
  /** As in `CustomModal`. */
  busy?: boolean;
  /** A tap beside the box, or on its cross. */
  onClose: () => void;
  titleCloses?: boolean;
}

const OneValue = ({ button = t('SC1000139'), onClose, ...modal }: OneValueProps & { children: ReactNode }) => (
  <CustomModal {...modal} buttonAlone={button} onOutside={onClose} />
);

export interface SliderDialogProps extends OneValueProps {
  value: number;
  /** The value as people read it. */
  text: string;
  max: number;
  onChange: (value: number) => void;
}

export const SliderDialog = ({ value, text, max, onChange, ...dialog }: SliderDialogProps) => (
  <OneValue {...dialog}>
    <View style={styles.row}>
      <Text style={styles.reading} testID="slider-value">
        {text}
      </Text>
      <View style={styles.track}>
        <Slider
          label={dialog.title}
          value={value}
          maximumValue={max}
          onValueChange={onChange}
          onSlidingComplete={onChange}
          testID="slider"
        />
      </View>
    </View>
  </OneValue>
);

export interface ValueDialogProps extends OneValueProps {
  field: NumberFieldProps;
  /** A line in red. */
  warning?: string;
  /** Above the field. */
  children?: ReactNode;
}

export const ValueDialog = ({ field, warning, children, ...dialog }: ValueDialogProps) => (
  <OneValue {...dialog}>
    <View style={styles.rows}>
      {children}
      <View style={styles.row}>
        <Text style={styles.label}>{field.label}</Text>
        <NumberField autoFocus {...field} />
      </View>
      {warning ? (
        <Text role="alert" style={styles.warning}>
          {warning}
        </Text>
      ) : null}
    </View>
  </OneValue>
);

const styles = StyleSheet.create({
  rows: { gap: 12 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  label: { flex: 1, fontSize: font.text },
  reading: { minWidth: 48, fontSize: font.title, fontWeight: '600', fontVariant: ['tabular-nums'] },
  track: { flex: 1, paddingHorizontal: 13 },
  warning: { color: colors.bad, fontSize: font.small, lineHeight: 19 },
});
