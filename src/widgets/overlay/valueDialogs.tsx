/** Dialogs that ask for one value, with a slider or a text field. The parent stores the value and closes the dialog. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../shell/i18n';
import { NumberField, type NumberFieldProps } from '../entry/NumberField';
import { Slider } from '../slider/Slider';
import { Text } from '../Text';
import { colors, font } from '../theme';
import { CustomModal } from './dialogs';

interface SingleButtonDialogProps {
  visible: boolean;
  title: string;
  /** The text of the button, "Confirm" by default. */
  button?: string;
  onConfirm: () => void;
  /** Disables the button and shows a spinner on it. */
  busy?: boolean;
  /** Runs for a tap outside the dialog, or on its close button. */
  onClose: () => void;
  closeOnTitlePress?: boolean;
}

const SingleButtonDialog = ({
  button = t('SC1000139'),
  onClose,
  ...modalProps
}: SingleButtonDialogProps & { children: ReactNode }) => (
  <CustomModal {...modalProps} buttonAlone={button} onClose={onClose} />
);

export interface SliderDialogProps extends SingleButtonDialogProps {
  value: number;
  /** The formatted value, shown beside the slider. */
  valueText: string;
  max: number;
  onChange: (value: number) => void;
}

export const SliderDialog = ({ value, valueText, max, onChange, ...dialogProps }: SliderDialogProps) => (
  <SingleButtonDialog {...dialogProps}>
    <View style={styles.row}>
      <Text style={styles.valueText} testID="slider-value">
        {valueText}
      </Text>
      <View style={styles.track}>
        <Slider
          label={dialogProps.title}
          value={value}
          maximumValue={max}
          onValueChange={onChange}
          onSlidingComplete={onChange}
          testID="slider"
        />
      </View>
    </View>
  </SingleButtonDialog>
);

export interface ValueDialogProps extends SingleButtonDialogProps {
  field: NumberFieldProps;
  /** Shown in red below the field. */
  warning?: string;
  /** Shown above the field. */
  children?: ReactNode;
}

export const ValueDialog = ({ field, warning, children, ...dialogProps }: ValueDialogProps) => (
  <SingleButtonDialog {...dialogProps}>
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
  </SingleButtonDialog>
);

const styles = StyleSheet.create({
  rows: { gap: 12 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  label: { flex: 1, fontSize: font.text },
  valueText: { minWidth: 48, fontSize: font.title, fontWeight: '600', fontVariant: ['tabular-nums'] },
  track: { flex: 1, paddingHorizontal: 13 },
  warning: { color: colors.bad, fontSize: font.small, lineHeight: 19 },
});
