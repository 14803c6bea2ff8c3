/**
 * The card for the automatic mode of a thermostat: the reading, the work state, and the settings for the regulation.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Switch } from '../../../widgets/entry/Switch';
import { Card, Row } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { Text } from '../../../widgets/Text';
import { colors, font } from '../../../widgets/theme';
import { WorkStateLabel } from '../../kit/page/BigReading';
import { huoQuGongZuoZhuangTaiTuBiaoLaoSheBei, longWorkStateText, type WorkState } from '../../kit/readings/workStates';
import type { Calibration } from '../controls/Calibration';
import { labelText } from '../link/models';
import type { ThermostatLink } from '../link/ThermostatLink';
import { CalibrateButton, ModeHeader, Reading } from './Reading';
import { type PanelProps, ValueRow } from './ValueRow';

export const WorkStateIndicator = ({ workState }: { workState: WorkState | undefined }) =>
  workState ? <WorkStateLabel workState={workState} text={t(longWorkStateText(workState))} /> : null;

export const RelayStateIndicator = observer(({ link }: { link: ThermostatLink }) => {
  const { relay = NaN, direction } = link.state.status ?? {};
  const { relayLabels } = link.rules;
  if (!relayLabels) return <WorkStateIndicator workState={huoQuGongZuoZhuangTaiTuBiaoLaoSheBei(relay, direction)} />;
  const label = relayLabels[relay];
  if (!label) return null;
  const isEnergized = relay === 1;
  return (
    <WorkStateLabel
      workState={isEnergized ? { icon: 'pump', activity: 'cool' } : { icon: 'standby' }}
      text={labelText(label)}
    />
  );
});

interface CurrentStateRowProps {
  link: ThermostatLink;
  workState: ReactNode;
  children: ReactNode;
}

/** Shows the reading (`children`) on the left and the work state, if it is known, on the right. */
export const CurrentStateRow = observer(({ link, workState, children }: CurrentStateRowProps) => (
  <View style={styles.currentState}>
    <View style={styles.left}>{children}</View>
    {link.state.isStatusOutdated ? null : (
      <View style={styles.right}>
        <Text style={styles.caption}>{t('INDEXWENDU01状态')}</Text>
        {workState}
      </View>
    )}
  </View>
));

export const CurrentReading = observer(
  ({ link, calibration, badge }: { link: ThermostatLink; calibration: Calibration; badge?: ReactNode }) => (
    <>
      {link.readingFault ? null : (
        <View style={styles.above}>
          {badge ?? <Text style={styles.caption}>{t('INDEXWENDU01当前')}</Text>}
          <CalibrateButton calibration={calibration} />
        </View>
      )}
      <Reading link={link} />
    </>
  ),
);

/** Selects heating or cooling. A tap always sends the choice, even if it is already selected. */
export const DirectionSelector = observer(({ link, switches }: Pick<PanelProps, 'link' | 'switches'>) => (
  <SegmentedControl
    small
    label={t('INDEXWENDU01模式')}
    choices={[
      { label: labelText(link.rules.directions.H), value: true },
      { label: labelText(link.rules.directions.C), value: false },
    ]}
    selected={switches.isOn('mode')}
    onChoice={isHeating => switches.setSwitch('mode', isHeating)}
  />
));

type AutoPanelProps = PanelProps & {
  calibration: Calibration;
  /** Replaces the work state of the relay, for thermostats with two relays. */
  workState?: ReactNode;
  /** Rows below the set point. */
  children?: ReactNode;
};

export const AutoPanel = observer(({ link, switches, calibration, workState, children, ...rest }: AutoPanelProps) => (
  <Card>
    <ModeHeader link={link} mode="A" switches={switches} />
    <CurrentStateRow link={link} workState={workState ?? <RelayStateIndicator link={link} />}>
      <CurrentReading link={link} calibration={calibration} />
    </CurrentStateRow>
    <ValueRow {...rest} name="setPoint" />
    {link.rules.hasDirection ? (
      <Row label={t('INDEXWENDU01模式')} value={<DirectionSelector link={link} switches={switches} />} />
    ) : null}
    {children}
    <ValueRow {...rest} name="hysteresis" />
    <ValueRow {...rest} name="delay" last>
      <Switch
        on={switches.isOn('sw_dly')}
        label={t('INDEXWENDU01延时')}
        onPress={() => switches.toggleSwitch('sw_dly')}
      />
    </ValueRow>
  </Card>
));

const styles = StyleSheet.create({
  currentState: {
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
  caption: { fontSize: font.small, color: colors.quiet },
});
