/** Asks for confirmation before the power-on state of a device is changed. */
import { observer } from 'mobx-react-lite';
import { StyleSheet } from 'react-native';

import { spaceBetween, t } from '../../../shell/i18n';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { type PowerOnSetting, powerOnOptions } from './PowerOnSetting';

export const ConfirmPowerOnDialog = observer(({ powerOn }: { powerOn: PowerOnSetting }) => {
  const { xiuGaiShangDianVisable, shangDianUpdateStatus } = powerOn.state;
  const chosenState = powerOnOptions[shangDianUpdateStatus];
  const close = () => (powerOn.state.xiuGaiShangDianVisable = false);
  return (
    <CustomModal
      visible={xiuGaiShangDianVisable}
      title={t('SC1000165')}
      buttonAlone={t('SC100057')}
      onConfirm={() => powerOn.confirm()}
      onClose={close}
    >
      <Text onPress={close} style={styles.text}>
        {t('SC1000166')}
        {spaceBetween(t('SC1000166'), '[')}
        <Text style={styles.chosenState}>[{chosenState && t(chosenState)}]</Text>
        {t('SC1000138')}
      </Text>
    </CustomModal>
  );
});

const styles = StyleSheet.create({
  text: { fontSize: font.text, lineHeight: 26, textAlign: 'center' },
  chosenState: { fontSize: font.title, fontWeight: '600', color: colors.good },
});
