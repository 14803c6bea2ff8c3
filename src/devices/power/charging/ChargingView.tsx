/** The pages for battery charging and for MPPT, with a card for each setting. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreenVariants } from '../../../navigation/createScreen';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Switch } from '../../../widgets/entry/Switch';
import { NumberField } from '../../../widgets/entry/NumberField';
import { Card, CardHeader, Page, Row } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { ChargingScreen, chargingModes, type Setting } from './ChargingScreen';

const ChargingView = ({ screen }: { screen: ChargingScreen }) => (
  <Page footer={<Button text={t('DUOLU保存')} onPress={() => screen.handleSave()} testID="save" />} testID="charging">
    {screen.mode.settings.map(setting => (
      <SettingCard key={setting.id} screen={screen} setting={setting} />
    ))}
    <BusyOverlayView busy={screen.busy} />
  </Page>
);

const SettingCard = observer(({ screen, setting }: { screen: ChargingScreen; setting: Setting }) => {
  const { id, title, label, unit, switchLabel, noteTitle, note } = setting;
  const text = screen.formatValue(setting);
  const isOn = screen.isOn(setting);
  return (
    <Card>
      {title ? <CardHeader title={t(title)} /> : null}
      <Row
        label={`${t(label)}:`}
        value={
          <NumberField
            label={t(label)}
            unit={unit}
            value={text ?? '--'}
            editable={text !== undefined}
            onChangeText={newText => screen.changeText(setting, newText)}
            onBlur={() => screen.finishEditing(setting)}
            testID={id}
          />
        }
      />
      <Row
        label={`${t(switchLabel)}:`}
        value={isOn === undefined ? '--' : undefined}
        endContent={
          <Switch
            on={isOn}
            label={t(title ?? switchLabel)}
            onPress={() => screen.toggleSwitch(setting)}
            testID={`${id}-switch`}
          />
        }
      />
      <View style={styles.notes}>
        {noteTitle ? <Text style={styles.noteTitle}>{t(noteTitle)}</Text> : null}
        <Text style={styles.note}>{t(note)}</Text>
      </View>
    </Card>
  );
});

export default createScreenVariants(ChargingScreen, ChargingView, chargingModes);

const styles = StyleSheet.create({
  notes: { gap: 6, paddingVertical: 14 },
  noteTitle: { fontSize: font.text, fontWeight: '600' },
  note: { color: colors.quiet, fontSize: font.small, lineHeight: 19 },
});
