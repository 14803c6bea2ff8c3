/** The page of the focus timer's plans, and the dialog that changes one. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { asScreen } from '../../../navigation/asScreen';
import { joined, t } from '../../../shell/i18n';
import { Field } from '../../../widgets/entry/Field';
import { NumberField } from '../../../widgets/entry/NumberField';
import { Sheet } from '../../../widgets/overlay/Sheet';
import { Page, Row } from '../../../widgets/Page';
import { Scrolling } from '../../../widgets/Scrolling';
import { Slider } from '../../../widgets/slider/Slider';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, space } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { BusyCover } from '../../kit/line/BusyCover';
import { SwitchRow } from '../../kit/page/SwitchRow';
import { LongText } from './LongText';
import { type Minutes, nameOf, typedMinutes } from './plans';
import { Tomato } from './Tomato';

const cardColors = ['#7ED6CB', '#FFC947', '#F77FBE', '#83C5BE', '#FFB6C1', '#AEE4FF'];

const TomatoView = ({ screen }: { screen: Tomato }) => (
  <Page>
    {[...screen.state.list.entries()].map(([place, plan]) =>
      plan ? (
        <View key={place} style={[styles.card, { backgroundColor: cardColors[place % 6] }]} testID="plan">
          <Touch onPress={() => screen.edit(place)} style={styles.about}>
            <LongText style={styles.name} text={nameOf(plan)} />
            <Text>{joined(plan.focus, t('SC100051'))}</Text>
          </Touch>
          <Touch onPress={() => screen.start(place)} style={styles.start}>
            <View style={styles.pill}>
              <Text style={styles.startText}>{t('WENDURIZHI开始')}</Text>
            </View>
            <Text style={styles.completed}>{joined(t('WEATHER已完成'), plan.completed)}</Text>
          </Touch>
        </View>
      ) : null,
    )}
    <PlanSheet screen={screen} />
    <BusyCover busy={screen.line.busy} />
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
      onConfirm={() => screen.save()}
    >
      <Scrolling>
        <Field
          bare
          selectTextOnFocus
          label={t('WEATHER请输入')}
          placeholder={t('WEATHER请输入')}
          maxLength={15}
          value={plan.name}
          onChangeText={name => screen.change({ name })}
        />
        <Period label={t('WEATHER专注时间')} least={1} minutes={plan.focus} set={focus => screen.change({ focus })} />
        <Period label={t('WEATHER休息时间')} least={0} minutes={plan.rest} set={rest => screen.change({ rest })} />
        <SwitchRow
          label={t('WEATHER声音提醒')}
          on={plan.sound === 1}
          onSwitch={on => screen.change({ sound: Number(on) })}
          last
          testID="plan-sound"
        />
      </Scrolling>
    </Sheet>
  );
});

function Period(props: { label: string; least: number; minutes: Minutes; set: (minutes: Minutes) => void }) {
  const { label, least, minutes, set } = props;
  return (
    <View style={styles.period}>
      <Row
        label={label}
        last
        value={
          <NumberField
            label={label}
            unit={t('SC100051')}
            keyboardType="number-pad"
            maxLength={2}
            value={String(minutes)}
            onChangeText={text => set(typedMinutes(text))}
          />
        }
      />
      <View style={styles.slider}>
        <Slider
          label={label}
          minimumValue={least}
          maximumValue={99}
          value={minutes === '' ? 1 : minutes}
          onValueChange={set}
          onSlidingComplete={set}
        />
      </View>
    </View>
  );
}

export default asScreen(Tomato, TomatoView);

const styles = StyleSheet.create({
  card: { flexDirection: 'row', borderRadius: radius.card },
  about: { flex: 1, justifyContent: 'center', gap: 6, padding: space, paddingRight: 0 },
  name: { fontSize: font.title, fontWeight: '600' },
  start: { alignItems: 'center', gap: 6, padding: space },
  pill: { height: 36, paddingHorizontal: 22, borderRadius: 18, justifyContent: 'center', backgroundColor: colors.card },
  startText: { fontSize: font.text, fontWeight: '600' },
  completed: { fontSize: font.small },
  period: { paddingTop: 8 },
  slider: { paddingHorizontal: 14 },
});
