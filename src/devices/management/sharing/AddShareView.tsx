/** The form for the account that the device will be shared with. */
import { StyleSheet } from 'react-native';

import { CountryField } from '../../../accounts/forms/CountryField';
import { createScreen } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Field } from '../../../widgets/entry/Field';
import { Card, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { AddShare } from './AddShare';

const AddShareView = ({ screen }: { screen: AddShare }) => {
  const { state, isPhoneNumber } = screen;
  const hint = t(isPhoneNumber ? 'S0000026' : 'SC1000204');
  const submit = () => void screen.xinZengFenXiangRen();
  return (
    <Page footer={<Button text={t('SW100020')} onPress={submit} />}>
      <Text style={styles.device}>
        {t('FENXIANG分享设备')}: <Text style={styles.name}>{screen.params.nickName}</Text>
      </Text>
      <Card>
        <CountryField state={state} last />
      </Card>
      <Field
        hideLabel
        label={hint}
        placeholder={hint}
        value={state.phonePad}
        onChangeText={typed => (state.phonePad = typed)}
        keyboardType={isPhoneNumber ? 'phone-pad' : 'email-address'}
        // Otherwise the phone would suggest the user's own account.
        autoComplete="off"
        returnKeyType="done"
        onSubmitEditing={submit}
        prefix={<Icon name={isPhoneNumber ? 'phone' : 'email'} size={20} color={colors.quiet} />}
      />
    </Page>
  );
};

export default createScreen(AddShare, AddShareView);

const styles = StyleSheet.create({
  device: { fontSize: font.text, lineHeight: 22, color: colors.quiet, marginHorizontal: 4 },
  name: { fontSize: font.text, fontWeight: '600', color: colors.accentDeep },
});
