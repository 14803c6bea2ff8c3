/** The head of a regulator's page: its reading between the alarm thresholds, and the two power buttons. */
import { observer } from 'mobx-react-lite';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Card } from '../../../widgets/Page';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { PowerButton } from '../../kit/page/PowerButton';
import { WorkPicture } from '../../kit/page/WorkPicture';
import { rounded } from '../../kit/readings/decimals';
import { unitSign } from '../../kit/readings/degrees';
import { getYiChangZhuangTai } from '../../kit/readings/readings';
import { huoQuGongZuoZhuangTaiImg, longWordOf } from '../../kit/readings/workStates';
import { manual } from '../status';
import type { IndexWenDuZDLK8 } from './IndexWenDuZDLK8';
import { TempArcIndicatorK8 } from './TempArcIndicatorK8';

/** By the fault's code: too cold and too humid are blue. */
const faultColors = [colors.good, colors.bad, colors.bad, colors.cool, colors.cool, colors.bad];
/**
 * The fault code is the index: 3 and 4 give the cool color, 1, 2 and 5 the bad one. A code beyond
 * the list, such as 6, falls back to the good color instead of `undefined`.
 */
const getStatusColor = (fault: number) => faultColors[fault] ?? colors.good;

/**
 * Returns an empty string while the unit is unknown. `RingCard` relies on that: its `||` then puts
 * a general text in place of the title.
 */
export const offsetTitle = (unit: string | undefined): string =>
  unit === '%' ? t('SC1000256') : unit === 'C' || unit === 'F' ? t('SC1000253') : '';

/**
 * The work state needs `zaiXian` to be true. While it is still `undefined`, the state is left out,
 * as it is in manual mode, and the ring has no content below the reading.
 */
export const RingCard = observer(({ screen }: { screen: IndexWenDuZDLK8 }) => {
  const { reading, unit, fault, mode, work, power } = screen.panel.status;
  // What it was doing when it went away is not what it does now.
  const state = mode === manual || !screen.state.zaiXian ? undefined : huoQuGongZuoZhuangTaiImg(work);
  // Shared by both power buttons, which differ in their text, value and corner. `onPress` receives
  // the value to set, 1 for on and 0 for off.
  const button = { reported: power, onPress: (on: 0 | 1) => screen.setPower(on) };
  return (
    <Card style={styles.card}>
      <View style={styles.ring}>
        <TempArcIndicatorK8
          lowTemp={rounded(screen.alarms.low, 1)}
          highTemp={rounded(screen.alarms.high, 1)}
          currentTemp={reading}
          wenDuDanWei={unit === undefined ? '--' : unitSign(unit, '℉', '%')}
          title={getYiChangZhuangTai(fault)}
          titleColor={getStatusColor(fault)}
          action={offsetTitle(unit) || t('SC1000255')}
          callBack={() => screen.offset.open()}
        >
          {state ? (
            <>
              <WorkPicture {...state} size={20} />
              <Text style={styles.work} testID="work-state">
                {t(longWordOf(state))}
              </Text>
            </>
          ) : null}
        </TempArcIndicatorK8>
      </View>
      <PowerButton {...button} text={t('开机')} value={1} style={styles.on} />
      <PowerButton {...button} text={t('关机')} value={0} style={styles.off} />
    </Card>
  );
});

/**
 * The distance of both power buttons from the top and side edges of the card.
 */
const inset = 12;

/**
 * The indicator fills the width of `ring` and scales its texts by width / 400, so 232 gives 0.58
 * and a title of 32 × 0.58 ≈ 18.6. The buttons are positioned absolutely, so they take no space
 * and the ring stays centered.
 */
const styles = StyleSheet.create({
  card: { alignItems: 'center', paddingTop: 8 },
  ring: { width: 232 },
  work: { fontSize: font.small, color: colors.quiet },
  on: { position: 'absolute', top: inset, left: inset },
  off: { position: 'absolute', top: inset, right: inset },
});
