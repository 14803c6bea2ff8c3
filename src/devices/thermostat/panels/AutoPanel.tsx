/** A thermostat that regulates by itself: its reading, what it is doing, and what it aims at. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { Pulse } from '../../../platform/Pulse';
import { t, type TextKey } from '../../../shell/i18n';
import { Switch } from '../../../widgets/Field';
import { Card, Row } from '../../../widgets/Page';
import { Picture, type PictureName } from '../../../widgets/Picture';
import { Segments } from '../../../widgets/Segments';
import { Text } from '../../../widgets/Text';
import { colors } from '../../../widgets/theme';
import { huoQuGongZuoZhuangTaiTuBiaoLaoSheBei } from '../../kit/readings/workStates';
import type { Calibration } from '../controls/Calibration';
import type { ThermostatStatus } from '../line/status';
import { CalibrateButton, ModeHead, Reading } from './Reading';
import { type PanelProps, ValueRow } from './ValueRow';

/** These pages have words of their own for the work states. */
const words: Partial<Record<PictureName, TextKey>> = {
  heat: 'INDEXWENDU01加热中',
  heatOff: 'INDEXWENDU01停止加热',
  cool: 'INDEXWENDU01制冷中',
  coolOff: 'INDEXWENDU01停止制冷',
};
const tints = { warm: colors.bad, cool: colors.cool, rest: colors.offline };

function WorkState({ status }: { status: ThermostatStatus | undefined }) {
  const work = huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(status?.relay, status?.direction);
  if (!work) return null;
  const picture = <Picture name={work.picture} size={28} color={tints[work.active ?? 'rest']} />;
  return (
    <>
      {work.active ? <Pulse>{picture}</Pulse> : picture}
      <Text style={styles.work} testID="work-state">
        {t(words[work.picture] ?? work.text)}
      </Text>
    </>
  );
}

export const AutoPanel = observer(
  ({ line, switches, calibration, ...value }: PanelProps & { calibration: Calibration }) => (
    <Card>
      <ModeHead title={t('SC1000233')} mode="A" switches={switches} />
      <View style={styles.now}>
        <View style={styles.left}>
          {line.hasSensorFault ? null : (
            <View style={styles.above}>
              <Text style={styles.caption}>{t('INDEXWENDU01当前')}</Text>
              <CalibrateButton calibration={calibration} />
            </View>
          )}
          <Reading line={line} />
        </View>
        <View style={styles.right}>
          <Text style={styles.caption}>{t('INDEXWENDU01状态')}</Text>
          <WorkState status={line.state.status} />
        </View>
      </View>
      <ValueRow {...value} name="setPoint" />
      {line.rules.hasDirection ? (
        <Row
          label={t('INDEXWENDU01模式')}
          value={
            <Segments
              small
              label={t('INDEXWENDU01模式')}
              choices={[
                { label: t('INDEXWENDU01加热'), value: true },
                { label: t('INDEXWENDU01制冷'), value: false },
              ]}
              marked={switches.isOn('mode')}
              onChoice={() => switches.flip('mode')}
            />
          }
        />
      ) : null}
      <ValueRow {...value} name="hysteresis" />
      <ValueRow {...value} name="delay" last>
        <Switch
          on={switches.isOn('sw_dly') === true}
          label={t('INDEXWENDU01延时')}
          onPress={() => switches.flip('sw_dly')}
        />
      </ValueRow>
    </Card>
  ),
);

const styles = StyleSheet.create({
  now: {
    flexDirection: 'row',
    gap: 4,
    paddingTop: 4,
    paddingBottom: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.line,
  },
  left: { flex: 1, justifyContent: 'center' },
  right: { minWidth: 88, minHeight: 78, alignItems: 'center', gap: 4, paddingTop: 8 },
  above: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  caption: { fontSize: 13, color: colors.quiet },
  work: { fontSize: 12, color: colors.quiet },
});
