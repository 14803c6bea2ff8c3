/** Draws a `ValueEdit`. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { clamp } from '../../../shell/clamp';
import { joined, t } from '../../../shell/i18n';
import { NumberField } from '../../../widgets/entry/NumberField';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { Segments } from '../../../widgets/entry/Segments';
import { Slider } from '../../../widgets/slider/Slider';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import type { ValueEdit } from './ValueEdit';

export const ValueEditDialog = observer(({ edit }: { edit: ValueEdit }) => {
  const { question, inputVal, sliderUnit } = edit.state;
  if (!question) return null;
  const { title = t('SHEBEICAOZUO修改'), name, options, inputMaxLength, text } = question;
  const { showSlider, sliderLowerLimit = 0, sliderTopLimit = 100 } = question;
  return (
    <CustomModal
      visible
      title={joined(title, name)}
      buttonAlone={t('SC1000320')}
      onConfirm={() => edit.submit()}
      onOutside={() => edit.close()}
      onBack={() => edit.close()}
    >
      <Text style={styles.name}>{joined(name, ': ')}</Text>
      <View style={styles.row}>
        <NumberField
          label={name}
          value={inputVal}
          onChangeText={typed => edit.type(typed)}
          maxLength={inputMaxLength}
          keyboardType="numeric"
          autoFocus
          style={styles.field}
        />
        {options ? (
          <Segments
            small
            label={name}
            choices={options}
            marked={sliderUnit}
            onChoice={unit => (edit.state.sliderUnit = unit)}
          />
        ) : null}
      </View>
      {showSlider ? (
        <View style={styles.slider}>
          <Slider
            label={name}
            value={clamp(Number(inputVal) || 0, sliderLowerLimit, sliderTopLimit)}
            minimumValue={sliderLowerLimit}
            maximumValue={sliderTopLimit}
            onValueChange={to => edit.type(String(to))}
          />
        </View>
      ) : null}
      {text ? <HelpLine text={text} /> : null}
    </CustomModal>
  );
});

/** Lists of ranges have no blanks, so a line may also break behind a comma. */
export const HelpLine = ({ text }: { text: string }) => (
  <Text style={styles.help}>{text.replace(/,/g, ',\u200b')}</Text>
);

const styles = StyleSheet.create({
  name: { marginBottom: 8, color: colors.quiet },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  field: { flex: 1, height: 40 },
  slider: { marginTop: 12 },
  help: { marginTop: 12, fontSize: font.small, lineHeight: 18, color: colors.quiet },
});
