/** The form for the name and the category of a new device, and the header that two of the screens show above it. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t, type TextKey } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Field } from '../../../widgets/entry/Field';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { Card, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { NewCategoryDialog, NewCategoryRow } from '../../kit/binding/NewCategoryDialog';
import { FlashingIndicator } from '../ModuleIllustrations';
import type { Naming } from './Naming';

interface NamingFormProps {
  naming: Naming;
  button: string;
  onStart: () => void;
  /** Shows two hints that a category can have up to 100 devices. */
  showsLimit?: boolean;
  autoFocus?: boolean;
  aboveButton?: ReactNode;
  /** Shown above the fields. */
  children?: ReactNode;
}

export const NamingForm = observer((props: NamingFormProps) => {
  const { naming, showsLimit } = props;
  const { state } = naming;
  const footer = (
    <View style={styles.group}>
      {props.aboveButton}
      <Button text={props.button} onPress={props.onStart} testID="start" />
    </View>
  );
  return (
    <Page footer={state.isKeyBoardShow ? null : footer}>
      {props.children}
      <Field
        label={t('SC1000106')}
        placeholder={t('SC1000107')}
        maxLength={20}
        selectTextOnFocus
        autoFocus={props.autoFocus}
        value={state.tianJiaSheBeiMingCheng}
        onChangeText={text => (state.tianJiaSheBeiMingCheng = text)}
      />
      <View style={styles.group}>
        <Text style={styles.label}>{t('SC1000108')}</Text>
        <Touch onPress={() => void naming.getSheBeiFenLei()} style={styles.selector} testID="category">
          <Text numberOfLines={2} style={[styles.chosen, !state.fenLeiName && styles.none]}>
            {state.fenLeiName || t('SC1000109')}
          </Text>
          <Icon name="down" size={20} color={colors.faint} />
        </Touch>
        {showsLimit ? <Text style={[styles.label, styles.limit]}>{t('TIANJIA分类提醒')}</Text> : null}
      </View>
      <ChoiceDialog
        visible={state.isAddFenLei}
        title={t('SC1000111')}
        choices={state.sheBeiFenLeiData.map(category => ({ label: category.name, value: category }))}
        selected={state.sheBeiFenLeiData.find(({ businessId }) => businessId === state.fenLeiNumber)}
        onChoice={category => naming.selectFenLei(category)}
        onClose={() => (state.isAddFenLei = false)}
        closeOnTitlePress
      >
        <NewCategoryRow text={t('SC1000101')} onPress={() => naming.openNewCategoryDialog()} />
        {showsLimit ? <Text style={[styles.limit, styles.pickerLimit]}>{t('TIANJIA分类提醒2')}</Text> : null}
      </ChoiceDialog>
      <NewCategoryDialog
        category={naming.newCategory}
        title={t('SC1000112')}
        hint={t('SC1000113')}
        buttonText={t('SC1000114')}
      />
    </Page>
  );
});

const stepCaptions: TextKey[] = ['SC1000190', 'SC1000191', 'SC1000192'];
const currentStep = 1;

/** Shows the current step, and with `explainsLight` how the device's indicator light must flash. */
export const NamingHeader = ({ explainsLight }: { explainsLight: boolean }) => (
  <>
    <Card style={styles.steps}>
      {stepCaptions.map((caption, n) => (
        <View key={caption} style={styles.step}>
          <View style={styles.track}>
            <View style={[styles.joint, n === 0 && styles.noJoint]} />
            <View style={[styles.ring, n === currentStep && styles.currentRing]}>
              <Text style={[styles.digit, n === currentStep && styles.currentDigit]}>{n + 1}</Text>
            </View>
            <View style={[styles.joint, n === stepCaptions.length - 1 && styles.noJoint]} />
          </View>
          <Text style={[styles.caption, n === currentStep && styles.currentCaption]}>{t(caption)}</Text>
        </View>
      ))}
    </Card>
    {explainsLight ? (
      <Card style={styles.explanation}>
        <Text role="heading" style={styles.heading}>
          {t('SC1000103')}
        </Text>
        <Text style={styles.explanationText}>{t('SC1000104')}</Text>
        <View style={styles.light}>
          <FlashingIndicator pattern="fourTimes" />
        </View>
      </Card>
    ) : null}
    <Text role="heading" style={[styles.heading, styles.fieldsHeading]}>
      {t('SC1000105')}
    </Text>
  </>
);

const styles = StyleSheet.create({
  group: { gap: 6 },
  label: { marginLeft: 4, fontSize: font.small, color: colors.quiet },
  selector: {
    minHeight: 50,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 14,
    borderRadius: radius.field,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.card,
  },
  chosen: { flex: 1, fontSize: font.text },
  none: { color: colors.quiet },
  limit: { fontSize: font.small, color: colors.bad },
  pickerLimit: { marginHorizontal: cardPadding, marginBottom: cardPadding, textAlign: 'center' },
  steps: { flexDirection: 'row', paddingVertical: 14, paddingHorizontal: 4 },
  step: { flex: 1, gap: 6 },
  track: { flexDirection: 'row', alignItems: 'center' },
  joint: { flex: 1, height: 2, backgroundColor: colors.line },
  noJoint: { opacity: 0 },
  ring: {
    width: 30,
    height: 30,
    borderRadius: 15,
    borderWidth: 2,
    borderColor: colors.border,
    alignItems: 'center',
    justifyContent: 'center',
  },
  currentRing: { borderColor: colors.good },
  digit: { fontSize: font.small, fontWeight: '600', color: colors.quiet },
  currentDigit: { color: colors.accentDeep },
  caption: { paddingHorizontal: 4, fontSize: font.small, lineHeight: 16, textAlign: 'center', color: colors.quiet },
  currentCaption: { color: colors.text },
  explanation: { paddingVertical: 14, gap: 6 },
  heading: { fontSize: font.text, fontWeight: '600' },
  fieldsHeading: { marginLeft: 4, marginBottom: -6 },
  explanationText: { lineHeight: 23 },
  light: { alignItems: 'center' },
});
