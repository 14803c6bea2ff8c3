/** The outputs A1 (brake) and A2 (direction). The user controls each of them separately, or chooses a combination. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joinTexts, t, type TextKey } from '../../shell/i18n';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Card, CardHeader, Row } from '../../widgets/Page';
import { SegmentedControl } from '../../widgets/entry/SegmentedControl';
import { Text } from '../../widgets/Text';
import { HelpLine } from '../kit/entry/ValueEditDialog';
import type { Motor } from './Motor';
import type { MotorDialogs } from './MotorDialogs';
import { type Output, outputFields } from './status';
import { font } from '../../widgets/theme';

/** The levels of both outputs. The position in this list is the combination's code in commands. */
const combinations = [
  { name: 'DIANJI刹车', a1: 0, a2: 0 },
  { name: 'DIANJI悬空', a1: 1, a2: 1 },
  { name: 'SHEBEICAOZUO正转', a1: 1, a2: 0 },
  { name: 'SHEBEICAOZUO反转', a1: 0, a2: 1 },
] as const;

const outputTexts = {
  brake: { name: 'DIANJI刹车', on: 'SC1000193', off: 'SC1000194', title: 'DIANJI刹车', help: 'DIANJIA1电平介绍' },
  dir: {
    name: 'SHEBEICAOZUO转向',
    on: 'SHEBEICAOZUO正转',
    off: 'SHEBEICAOZUO反转',
    title: 'DIANJI正向',
    help: 'DIANJIA2电平介绍',
  },
} satisfies Record<Output, Record<string, TextKey>>;

function formatLevel(level: number): string {
  if (Number.isNaN(level)) return '--';
  const isHigh = level !== 0;
  return t(isHigh ? 'DIANJI高电平' : 'DIANJI低电平');
}

const OutputControls = observer(({ motor, output }: { motor: Motor; output: Output }) => {
  const { name, on, off } = outputTexts[output];
  return (
    <>
      <View style={styles.outputState}>
        <Text style={styles.name}>{`${t(name)}:`}</Text>
        <SegmentedControl<0 | 1>
          small
          label={t(name)}
          choices={[
            { label: t(on), value: 1 },
            { label: t(off), value: 0 },
          ]}
          selected={motor.getOutputState(output)}
          onChoice={newState => motor.setOutputState(output, newState)}
          disabled={!motor.state.hasStatus}
        />
      </View>
      <Row
        label={
          output === 'brake' ? joinTexts(t('DIANJI刹车使能'), ':') : joinTexts(t('DIANJI正向'), t('DIANJI使能'), ':')
        }
        value={formatLevel(motor.state[outputFields[output].activeLevel])}
        onPress={() => motor.dialogs.openLevelPicker(output)}
        last={output === 'dir'}
        testID={`level-${output}`}
      />
    </>
  );
});

export const OutputPanel = observer(({ motor }: { motor: Motor }) => {
  const { a1a2KongZhi, a1State, a2State } = motor.state;
  const choices = combinations.map(({ name }, value) => ({ label: t(name), value }));
  return (
    <Card>
      <CardHeader title={t('DIANJIA1A2控制模式')} />
      <SegmentedControl
        label={t('DIANJIA1A2控制模式')}
        choices={[
          { label: t('DIANJI独立'), value: 0 },
          { label: t('DIANJI组合'), value: 1 },
        ]}
        selected={a1a2KongZhi}
        onChoice={mode => motor.sendOutputControl('control', mode)}
        disabled={!motor.state.hasStatus}
      />
      {a1a2KongZhi === 1 ? (
        <View style={styles.combinations}>
          <SegmentedControl
            twoPerRow
            label={t('DIANJI组合')}
            choices={choices}
            selected={combinations.findIndex(({ a1, a2 }) => a1 === a1State && a2 === a2State)}
            onChoice={code => motor.sendOutputControl('comp', code)}
          />
        </View>
      ) : (
        <View style={styles.outputs}>
          <OutputControls motor={motor} output="brake" />
          <OutputControls motor={motor} output="dir" />
        </View>
      )}
    </Card>
  );
});

export const LevelPicker = observer(({ dialogs }: { dialogs: MotorDialogs }) => {
  const { levelPicker, inputVal } = dialogs.state;
  if (!levelPicker) return null;
  const { title, help } = outputTexts[levelPicker.output];
  return (
    <CustomModal
      visible
      title={joinTexts(t(title), t('DIANJI使能'))}
      buttonAlone={t('SC1000320')}
      onConfirm={() => dialogs.sendActiveLevel()}
      onClose={() => dialogs.closeLevelPicker()}
      onBackKey={() => dialogs.closeLevelPicker()}
    >
      <SegmentedControl
        label={t(help)}
        choices={[1, 0].map(value => ({ label: formatLevel(value), value }))}
        selected={inputVal}
        onChoice={level => (dialogs.state.inputVal = level)}
      />
      <HelpLine text={t(help)} />
    </CustomModal>
  );
});

const styles = StyleSheet.create({
  combinations: { paddingVertical: 16 },
  // On narrow phones, the choices wrap below the name.
  outputState: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 6,
    paddingTop: 10,
  },
  name: { flexGrow: 1, fontSize: font.text },
  outputs: { paddingTop: 6 },
});
