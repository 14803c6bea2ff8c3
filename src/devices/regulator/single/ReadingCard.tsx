/** The card with a regulator's power buttons, and its reading on an arc between the two alarm limits. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { PowerButton } from '../../kit/page/PowerButton';
import { WorkStateIcon } from '../../kit/page/WorkStateIcon';
import { roundDecimal } from '../../kit/readings/decimals';
import { unitSymbol } from '../../kit/readings/temperatureUnits';
import { getYiChangZhuangTai } from '../../kit/readings/readings';
import { huoQuGongZuoZhuangTaiImg, longWorkStateText } from '../../kit/readings/workStates';
import { manualMode } from '../status';
import type { Regulator } from './Regulator';
import { TempArcIndicatorK8 } from './TempArcIndicatorK8';

/** The index is the fault code. */
const faultColors = [colors.good, colors.bad, colors.bad, colors.cool, colors.cool, colors.bad];
/**
 * A code beyond the table gets the good colour: 3 is cool, 5 is bad, and 6 falls back to good.
 */
const getStatusColor = (fault: number) => faultColors[fault] ?? colors.good;

/**
 * Empty while the unit is unknown. The card relies on that and puts a general label in its place
 * with `||`; a `??` would let the empty text through.
 */
export function getOffsetTitle(unit: string | undefined): string {
  if (unit === '%') return t('SC1000256');
  return unit === 'C' || unit === 'F' ? t('SC1000253') : '';
}

/**
 * Everything shown comes from the last status and alarms, so the card follows each report by
 * itself. The limits are rounded to one decimal, while the reading is passed on as it was
 * reported. Without a unit the arc shows `--`; a unit that has no symbol of its own falls back to
 * `%`.
 */
export const ReadingCard = observer(({ screen }: { screen: Regulator }) => {
  const { reading, unit, fault, mode, workState: workStateCode, power } = screen.panel.status;
  // In manual mode there is no work state to show, so the icon and its text are left out.
  const workState = mode === manualMode ? undefined : huoQuGongZuoZhuangTaiImg(workStateCode);
  // Shared by both buttons. Each adds its own `value`, 1 or 0, and can compare it with the
  // reported power.
  const powerButton = { reportedValue: power, onPress: (on: 0 | 1) => screen.setPower(on) };
  return (
    <Card style={styles.card}>
      <View style={styles.ring}>
        <TempArcIndicatorK8
          lowTemp={roundDecimal(screen.alarms.low, 1)}
          highTemp={roundDecimal(screen.alarms.high, 1)}
          currentTemp={reading}
          wenDuDanWei={unit === undefined ? '--' : unitSymbol(unit, { fallback: '%' })}
          title={getYiChangZhuangTai(fault)}
          titleColor={getStatusColor(fault)}
          actionLabel={getOffsetTitle(unit) || t('SC1000255')}
          callBack={() => screen.offset.open()}
        >
          {workState ? (
            <>
              <WorkStateIcon {...workState} size={20} />
              <Text style={styles.work} testID="work-state">
                {t(longWorkStateText(workState))}
              </Text>
            </>
          ) : null}
        </TempArcIndicatorK8>
      </View>
      <PowerButton {...powerButton} text={t('开机')} value={1} style={styles.on} />
      <PowerButton {...powerButton} text={t('关机')} value={0} style={styles.off} />
    </Card>
  );
});

/**
 * The same distance from the top and the side for both buttons, which keeps them level in their
 * corners.
 */
const inset = 12;

/**
 * The buttons are positioned absolutely and take no room in the layout, so the ring stays centred
 * between them.
 */
const styles = StyleSheet.create({
  card: { alignItems: 'center', paddingTop: 8 },
  ring: { width: 232 },
  work: { fontSize: font.small, color: colors.quiet },
  on: { position: 'absolute', top: inset, left: inset },
  off: { position: 'absolute', top: inset, right: inset },
});
