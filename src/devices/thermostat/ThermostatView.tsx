/** The view of `Thermostat`. */
import { observer } from 'mobx-react-lite';

import { createScreen } from '../../navigation/createScreen';
import { Page } from '../../widgets/Page';
import { KeypadView } from '../kit/entry/KeypadView';
import { RelayInchingDialog } from '../kit/entry/RelayInchingDialog';
import { HistoryCard } from '../kit/history/HistoryCard';
import { BusyOverlayView } from '../kit/link/BusyOverlayView';
import { LoadingOverlay } from './link/LoadingOverlay';
import { WhileOnline } from '../kit/page/OfflineView';
import type { ValueName } from './controls/Values';
import { AutoPanel } from './panels/AutoPanel';
import { BaudRatePicker, CalibrationDialog, PowerOnPicker, EmergencyStopDialog } from './panels/dialogs';
import { ManualPanel } from './panels/ManualPanel';
import { ModbusCard } from './panels/ModbusCard';
import { ProductLabel } from './panels/Reading';
import { EmergencyStopRow, ThresholdCard } from './panels/ThresholdCard';
import { EmergencyStopTimerCard } from './panels/timerTiles';
import { KeypadInput } from './panels/ValueRow';
import { BaseThermostat, SecondThermostat, LevelController, type Thermostat } from './Thermostat';

const Controls = observer(({ screen }: { screen: Thermostat }) => {
  const { link, switches, values, calibration, inching, timers } = screen;
  const mode = link.state.status?.mode;
  const panelProps = {
    link,
    switches,
    values,
    renderInput: (name: ValueName) => <KeypadInput values={values} name={name} />,
  };
  return (
    <>
      {mode === 'A' ? <AutoPanel {...panelProps} calibration={calibration} /> : null}
      {mode === 'A' ? <EmergencyStopTimerCard timers={timers} /> : null}
      {mode === 'M' ? (
        <ManualPanel link={link} switches={switches} calibration={calibration} inching={inching} timers={timers} />
      ) : null}
      <ThresholdCard {...panelProps}>
        <EmergencyStopRow switches={switches} runningIcon={screen.family.runningIcon} />
      </ThresholdCard>
      {link.hasBusSettings ? <ModbusCard {...panelProps} /> : null}
    </>
  );
});

const ThermostatView = ({ screen }: { screen: Thermostat }) => {
  const { link, switches, values, calibration, inching } = screen;
  return (
    <Page>
      <ProductLabel text={screen.customLabel} />
      <HistoryCard window={screen.history.window} />
      <WhileOnline isOnline={link.state.zaiXian}>
        <Controls screen={screen} />
      </WhileOnline>
      <PowerOnPicker switches={switches} />
      <CalibrationDialog calibration={calibration} />
      <RelayInchingDialog inching={inching} onConfirm={() => inching.jiDianQiZiSuoUpdate()} />
      <EmergencyStopDialog switches={switches} />
      <BaudRatePicker link={link} switches={switches} />
      <KeypadView keypad={values.keypad} />
      <BusyOverlayView busy={link.busy} />
      <LoadingOverlay loading={link.loading} />
    </Page>
  );
};

export const BaseThermostatScreen = createScreen<Thermostat>(BaseThermostat, ThermostatView);
export const SecondThermostatScreen = createScreen<Thermostat>(SecondThermostat, ThermostatView);
export const LevelControllerScreen = createScreen<Thermostat>(LevelController, ThermostatView);
