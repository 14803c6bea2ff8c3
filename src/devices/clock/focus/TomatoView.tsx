/** The list of the focus timer's plans, and the dialog that edits a plan. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { createScreen } from '../../../navigation/createScreen';
import { joinTexts, t } from '../../../shell/i18n';
import { Field } from '../../../widgets/entry/Field';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { Page, Row } from '../../../widgets/Page';
import { AppScrollView } from '../../../widgets/AppScrollView';
import { Slider } from '../../../widgets/slider/Slider';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { StoredNumberField } from '../../kit/entry/StoredNumberField';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { SwitchRow } from '../../kit/page/SwitchRow';
import { LongText } from './LongText';
import { type Minutes, planName } from './plans';
import { Tomato } from './Tomato';

const cardColors = ['#7ED6CB', '#FFC947', '#F77FBE', '#83C5BE', '#FFB6C1', '#AEE4FF'];

const TomatoView = ({ screen }: { screen: Tomato }) => (
  <Page>
    <WhileOnline isOnline={screen.link.state.zaiXian}>
      {[...screen.state.list.entries()].map(([index, plan]) =>
        plan ? (
          <View key={index} style={[styles.card, { backgroundColor: cardColors[index % 6] }]} testID="plan">
            <Touch onPress={() => screen.openEditDialog(index)} style={styles.planInfo}>
              <LongText style={styles.name} text={planName(plan)} />
              <Text>{joinTexts(plan.focus, t('SC100051'))}</Text>
            </Touch>
            <Touch onPress={() => screen.startPlan(index)} style={styles.start}>
              <View style={styles.pill}>
                <Text style={styles.startText}>{t('WENDURIZHI开始')}</Text>
              </View>
              <Text style={styles.completed}>{joinTexts(t('WEATHER已完成'), plan.completed)}</Text>
            </Touch>
          </View>
        ) : null,
      )}
    </WhileOnline>
    <PlanSheet screen={screen} />
    <BusyOverlayView busy={screen.link.busy} />
  </Page>
);

const PlanSheet = observer(({ screen }: { screen: Tomato }) => {
  const plan = screen.state.editItem;
  if (!plan) return null;
  return (
    <Sheet
      visible
      title={t('WEATHER编辑番茄钟')}
      onClose={() => (screen.state.editItem = undefined)}
      onConfirm={() => screen.savePlan()}
    >
      <AppScrollView>
        <Field
          hideLabel
          selectTextOnFocus
          label={t('WEATHER请输入')}
          placeholder={t('WEATHER请输入')}
          maxLength={15}
          value={plan.name}
          onChangeText={name => screen.changePlan({ name })}
        />
        <MinutesField
          label={t('WEATHER专注时间')}
          min={1}
          minutes={plan.focus}
          onChange={focus => screen.changePlan({ focus })}
        />
        <MinutesField
          label={t('WEATHER休息时间')}
          min={0}
          minutes={plan.rest}
          onChange={rest => screen.changePlan({ rest })}
        />
        <SwitchRow
          label={t('WEATHER声音提醒')}
          on={plan.sound === 1}
          onSwitch={on => screen.changePlan({ sound: Number(on) })}
          last
          testID="plan-sound"
        />
      </AppScrollView>
    </Sheet>
  );
});

function MinutesField(props: { label: string; min: number; minutes: Minutes; onChange: (minutes: Minutes) => void }) {
  const { label, min, minutes, onChange } = props;
  return (
    <View style={styles.period}>
      <Row
        label={label}
        last
        value={
          <StoredNumberField
            label={label}
            unit={t('SC100051')}
            keyboardType="number-pad"
            maxLength={2}
            value={minutes}
            format={{ decimals: 0 }}
            onEdit={onChange}
          />
        }
      />
      <View style={styles.slider}>
        <Slider
          label={label}
          minimumValue={min}
          maximumValue={99}
          value={minutes === '' ? 1 : minutes}
          onValueChange={onChange}
          onSlidingComplete={onChange}
        />
      </View>
    </View>
  );
}

export default createScreen(Tomato, TomatoView);

const styles = StyleSheet.create({
  card: { flexDirection: 'row', borderRadius: radius.card },
  planInfo: { flex: 1, justifyContent: 'center', gap: 6, padding: cardPadding, paddingRight: 0 },
  name: { fontSize: font.title, fontWeight: '600' },
  start: { alignItems: 'center', gap: 6, padding: cardPadding },
  pill: { height: 36, paddingHorizontal: 22, borderRadius: 18, justifyContent: 'center', backgroundColor: colors.card },
  startText: { fontSize: font.text, fontWeight: '600' },
  completed: { fontSize: font.small },
  period: { paddingTop: 8 },
  slider: { paddingHorizontal: 14 },
});
