/** A speaker's own settings: prompt tone, whether it asks for its password, its name and that password. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Field, type FieldProps } from '../../../widgets/entry/Field';
import { Card, CardHead } from '../../../widgets/Page';
import { space } from '../../../widgets/theme';
import { SwitchRow } from '../../kit/page/SwitchRow';
import type { TextSetting } from '../TextSetting';
import { PillButton } from './PillButton';

export interface SettingsCardProps {
  title?: string;
  /** Nothing until the speaker has told: it may only be asked to turn a switch round. */
  promptTone: boolean | undefined;
  passwordEnabled: boolean | undefined;
  onPromptTone: (on: boolean) => void;
  onPasswordEnabled: (on: boolean) => void;
  name: TextSetting;
  password: TextSetting;
  /** The fields take no key beyond their limit, where otherwise a toast tells of it. */
  stopsAtLimit?: boolean;
}

export function SettingsCard({ title, name, password, stopsAtLimit, ...switches }: SettingsCardProps) {
  const passwordLabel = t('LANYA蓝牙密码').trim();
  return (
    <Card>
      {title ? <CardHead title={title} /> : null}
      <SwitchRow
        label={t('LANYA提示音')}
        on={switches.promptTone}
        onSwitch={switches.onPromptTone}
        testID="prompt-tone"
      />
      <SwitchRow
        label={passwordLabel}
        on={switches.passwordEnabled}
        onSwitch={switches.onPasswordEnabled}
        testID="password-enabled"
      />
      <View style={styles.fields}>
        <SettingField id="name" label={t('LANYA蓝牙名称')} setting={name} stopsAtLimit={stopsAtLimit} />
        <SettingField
          id="password"
          label={passwordLabel}
          setting={password}
          stopsAtLimit={stopsAtLimit}
          secret
          inputMode="numeric"
        />
      </View>
    </Card>
  );
}

type SettingFieldProps = FieldProps & { id: string; setting: TextSetting; stopsAtLimit?: boolean };

const SettingField = observer(({ id, setting, stopsAtLimit, ...field }: SettingFieldProps) => (
  <Field
    selectTextOnFocus
    {...field}
    value={setting.text}
    maxLength={stopsAtLimit ? setting.kind.longest : undefined}
    onChangeText={text => setting.type(text)}
    behind={<PillButton text={t('LANYA设置')} onPress={() => setting.save()} testID={`set-${id}`} />}
  />
));

const styles = StyleSheet.create({
  fields: { gap: 14, paddingVertical: space },
});
