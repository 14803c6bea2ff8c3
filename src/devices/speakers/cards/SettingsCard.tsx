/** The settings of a speaker: its prompt tone, whether it asks for a password, its name, and the password. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Field, type FieldProps } from '../../../widgets/entry/Field';
import { Card, CardHeader } from '../../../widgets/Page';
import { cardPadding } from '../../../widgets/theme';
import { SwitchRow } from '../../kit/page/SwitchRow';
import type { TextSetting } from '../TextSetting';
import { PillButton } from './PillButton';

export interface SettingsCardProps {
  title?: string;
  /**
   * Whether the prompt tone is on. `undefined` until the speaker reports it. There is no switch until then, because
   * some speakers can only toggle this setting.
   */
  promptTone: boolean | undefined;
  /** Whether the speaker asks for its password. `undefined` until the speaker reports it, like `promptTone`. */
  passwordEnabled: boolean | undefined;
  onPromptTone: (on: boolean) => void;
  onPasswordEnabled: (on: boolean) => void;
  name: TextSetting;
  password: TextSetting;
  /** Stops the input at the maximum length. Without it, a text that is too long causes a toast. */
  enforceMaxLength?: boolean;
}

export function SettingsCard({ title, name, password, enforceMaxLength, ...switchProps }: SettingsCardProps) {
  const passwordLabel = t('LANYA蓝牙密码').trim();
  return (
    <Card>
      {title ? <CardHeader title={title} /> : null}
      <SwitchRow
        label={t('LANYA提示音')}
        on={switchProps.promptTone}
        onSwitch={switchProps.onPromptTone}
        testID="prompt-tone"
      />
      <SwitchRow
        label={passwordLabel}
        on={switchProps.passwordEnabled}
        onSwitch={switchProps.onPasswordEnabled}
        testID="password-enabled"
      />
      <View style={styles.fields}>
        <SettingField id="name" label={t('LANYA蓝牙名称')} setting={name} enforceMaxLength={enforceMaxLength} />
        <SettingField
          id="password"
          label={passwordLabel}
          setting={password}
          enforceMaxLength={enforceMaxLength}
          secret
          inputMode="numeric"
        />
      </View>
    </Card>
  );
}

type SettingFieldProps = FieldProps & { id: string; setting: TextSetting; enforceMaxLength?: boolean };

const SettingField = observer(({ id, setting, enforceMaxLength, ...fieldProps }: SettingFieldProps) => (
  <Field
    selectTextOnFocus
    {...fieldProps}
    value={setting.text}
    maxLength={enforceMaxLength ? setting.rules.maxLength : undefined}
    onChangeText={text => setting.changeText(text)}
    suffix={<PillButton text={t('LANYA设置')} onPress={() => setting.save()} testID={`set-${id}`} />}
  />
));

const styles = StyleSheet.create({
  fields: { gap: 14, paddingVertical: cardPadding },
});
