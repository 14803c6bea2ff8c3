/** A row with a switch that turns a function of the device on and off. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';

export interface SwitchRowProps {
  label: string;
  /** Names the state of the switch, such as "On". */
  stateText?: string;
  /** `undefined` until the device reports it. Until then "--" is shown instead of the switch. */
  on: boolean | undefined;
  onSwitch: (on: boolean) => void;
  last?: boolean;
  testID: string;
}

export const SwitchRow = ({ label, stateText, on, onSwitch, last, testID }: SwitchRowProps) => (
  <Row
    label={label}
    last={last}
    value={
      on === undefined ? (
        '--'
      ) : (
        <View style={styles.value}>
          {stateText ? <Text style={styles.stateText}>{stateText}</Text> : null}
          <Switch on={on} label={label} onPress={() => onSwitch(!on)} testID={testID} />
        </View>
      )
    }
  />
);

/**
 * Turns a device's notices on and off. Place this row last in its card. It is hidden if another account shares the
 * device with the user, who then gets no notices.
 */
export const NoticeSwitchRow = ({
  isShare,
  ...switchProps
}: Pick<SwitchRowProps, 'stateText' | 'on' | 'onSwitch'> & { isShare: boolean }) =>
  isShare ? null : <SwitchRow {...switchProps} label={`${t('SHEBEICAOZUO微信通知')}:`} last testID="notice" />;

const styles = StyleSheet.create({
  value: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  stateText: { color: colors.quiet },
});
