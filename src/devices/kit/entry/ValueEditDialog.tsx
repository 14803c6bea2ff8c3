/** The view of a `ValueEdit`. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { clamp } from '../../../shell/clamp';
import { joinTexts, t } from '../../../shell/i18n';
import { NumberField } from '../../../widgets/entry/NumberField';
import { CustomModal } from '../../../widgets/overlay/dialogs';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { Slider } from '../../../widgets/slider/Slider';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import type { ValueEdit } from './ValueEdit';

export const ValueEditDialog = observer(({ edit }: { edit: ValueEdit }) => {
  const { request, inputVal, sliderUnit } = edit.state;
  if (!request) return null;
  const { title = t('SHEBEICAOZUO修改'), name, options, inputMaxLength, text } = request;
  const { showSlider, sliderLowerLimit = 0, sliderTopLimit = 100 } = request;
  return (
    <CustomModal
      visible
      title={joinTexts(title, name)}
      buttonAlone={t('SC1000320')}
      onConfirm={() => edit.submit()}
      onClose={() => edit.close()}
      onBackKey={() => edit.close()}
    >
      <Text style={styles.name}>{joinTexts(name, ': ')}</Text>
      <View style={styles.row}>
        <NumberField
          label={name}
          value={inputVal}
          onChangeText={typed => edit.changeText(typed)}
          maxLength={inputMaxLength}
          keyboardType="numeric"
          autoFocus
          style={styles.field}
        />
        {options ? (
          <SegmentedControl
            small
            label={name}
            choices={options}
            selected={sliderUnit}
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
            onValueChange={newValue => edit.changeText(String(newValue))}
          />
        </View>
      ) : null}
      {text ? <HelpLine text={text} /> : null}
    </CustomModal>
  );
});

/** Lines may also break after a comma, because lists of ranges contain no spaces. */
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
