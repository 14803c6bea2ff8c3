/** The outputs A1 and A2, for brake and direction: each by itself, or both as a combination. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { joined, t, type TextKey } from '../../shell/i18n';
import { CustomModal } from '../../widgets/overlay/dialogs';
import { Card, CardHead, Row } from '../../widgets/Page';
import { Segments } from '../../widgets/entry/Segments';
import { Text } from '../../widgets/Text';
import { HelpLine } from '../kit/entry/ValueEditDialog';
import type { Motor } from './Motor';
import type { MotorDialogs } from './MotorDialogs';
import { type Output, outputs } from './status';
import { font } from '../../widgets/theme';

/** The place is the code. */
const combinations = [
  { name: 'DIANJI刹车', a1: 0, a2: 0 },
  { name: 'DIANJI悬空', a1: 1, a2: 1 },
  { name: 'SHEBEICAOZUO正转', a1: 1, a2: 0 },
  { name: 'SHEBEICAOZUO反转', a1: 0, a2: 1 },
] as const;

const words = {
  brake: { name: 'DIANJI刹车', on: 'SC1000193', off: 'SC1000194', title: 'DIANJI刹车', help: 'DIANJIA1电平介绍' },
  dir: {
    name: 'SHEBEICAOZUO转向',
    on: 'SHEBEICAOZUO正转',
    off: 'SHEBEICAOZUO反转',
    title: 'DIANJI正向',
    help: 'DIANJIA2电平介绍',
  },
} satisfies Record<Output, Record<string, TextKey>>;

const levelName = (level: number) => (Number.isNaN(level) ? '--' : t(level ? 'DIANJI高电平' : 'DIANJI低电平'));

const OneOutput = observer(({ motor, output }: { motor: Motor; output: Output }) => {
  const { name, on, off } = words[output];
  return (
    <>
      <View style={styles.sides}>
        <Text style={styles.name}>{`${t(name)}:`}</Text>
        <Segments<0 | 1>
          small
          label={t(name)}
          choices={[
            { label: t(on), value: 1 },
            { label: t(off), value: 0 },
          ]}
          marked={motor.sideOf(output)}
          onChoice={side => motor.setSide(output, side)}
          disabled={!motor.state.hasStatus}
        />
      </View>
      <Row
        label={output === 'brake' ? joined(t('DIANJI刹车使能'), ':') : joined(t('DIANJI正向'), t('DIANJI使能'), ':')}
        value={levelName(motor.state[outputs[output].active])}
        onPress={() => motor.dialogs.openLevel(output)}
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
      <CardHead title={t('DIANJIA1A2控制模式')} />
      <Segments
        label={t('DIANJIA1A2控制模式')}
        choices={[
          { label: t('DIANJI独立'), value: 0 },
          { label: t('DIANJI组合'), value: 1 },
        ]}
        marked={a1a2KongZhi}
        onChoice={mode => motor.set('control', mode)}
        disabled={!motor.state.hasStatus}
      />
      {a1a2KongZhi === 1 ? (
        <View style={styles.combinations}>
          <Segments
            inPairs
            label={t('DIANJI组合')}
            choices={choices}
            marked={combinations.findIndex(({ a1, a2 }) => a1 === a1State && a2 === a2State)}
            onChoice={code => motor.set('comp', code)}
          />
        </View>
      ) : (
        <View style={styles.outputs}>
          <OneOutput motor={motor} output="brake" />
          <OneOutput motor={motor} output="dir" />
        </View>
      )}
    </Card>
  );
});

export const LevelPicker = observer(({ dialogs }: { dialogs: MotorDialogs }) => {
  const { picking, inputVal } = dialogs.state;
  if (!picking) return null;
  const { title, help } = words[picking.output];
  return (
    <CustomModal
      visible
      title={joined(t(title), t('DIANJI使能'))}
      buttonAlone={t('SC1000320')}
      onConfirm={() => dialogs.submitLevel()}
      onOutside={() => dialogs.closeLevel()}
      onBack={() => dialogs.closeLevel()}
    >
      <Segments
        label={t(help)}
        choices={[1, 0].map(value => ({ label: levelName(value), value }))}
        marked={inputVal}
        onChoice={level => (dialogs.state.inputVal = level)}
      />
      <HelpLine text={t(help)} />
    </CustomModal>
  );
});

const styles = StyleSheet.create({
  combinations: { paddingVertical: 16 },
  // On a narrow phone the choices go below their name.
  sides: {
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
