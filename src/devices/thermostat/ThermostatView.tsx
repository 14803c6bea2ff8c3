/** What a thermostat's page shows. */
import { observer } from 'mobx-react-lite';

import { asScreen } from '../../navigation/asScreen';
import { Page } from '../../widgets/Page';
import { KeypadView } from '../kit/entry/KeypadView';
import { RelayInching } from '../kit/entry/RelayInching';
import { HistoryCard } from '../kit/history/HistoryCard';
import { BusyCover } from '../kit/line/BusyCover';
import { LoadingCover } from './line/LoadingCover';
import { WhileOnline } from '../kit/page/OfflineView';
import type { ValueName } from './controls/Values';
import { AutoPanel } from './panels/AutoPanel';
import { BaudRatePicker, CalibrationDialog, PowerOnPicker, StopQuestion } from './panels/dialogs';
import { ManualPanel } from './panels/ManualPanel';
import { ModbusCard } from './panels/ModbusCard';
import { ProductLabel } from './panels/Reading';
import { StopRow, ThresholdCard } from './panels/ThresholdCard';
import { StopTimerCard } from './panels/timerTiles';
import { KeypadValue } from './panels/ValueRow';
import { IndexWenDu01, IndexWenDu02, IndexWenDuYeWeiDingZhi, type Thermostat } from './Thermostat';

const Controls = observer(({ screen }: { screen: Thermostat }) => {
  const { line, switches, values, calibration, inching, timers } = screen;
  const mode = line.state.status?.mode;
  const parts = { line, switches, values, box: (name: ValueName) => <KeypadValue values={values} name={name} /> };
  return (
    <>
      {mode === 'A' ? <AutoPanel {...parts} calibration={calibration} /> : null}
      {mode === 'A' ? <StopTimerCard timers={timers} /> : null}
      {mode === 'M' ? <ManualPanel {...{ line, switches, calibration, inching, timers }} /> : null}
      <ThresholdCard {...parts}>
        <StopRow switches={switches} runningPicture={screen.family.runningPicture} />
      </ThresholdCard>
      {screen.showsBus ? <ModbusCard {...parts} /> : null}
    </>
  );
});

const ThermostatView = ({ screen }: { screen: Thermostat }) => {
  const { line, switches, values, calibration, inching } = screen;
  return (
    <Page>
      <ProductLabel text={screen.label} />
      <HistoryCard window={screen.history.window} />
      <WhileOnline online={line.state.zaiXian}>
        <Controls screen={screen} />
      </WhileOnline>
      <PowerOnPicker switches={switches} />
      <CalibrationDialog calibration={calibration} />
      <RelayInching inching={inching} onConfirm={() => inching.jiDianQiZiSuoUpdate()} />
      <StopQuestion switches={switches} />
      <BaudRatePicker line={line} switches={switches} />
      <KeypadView keypad={values.keypad} />
      <BusyCover busy={line.busy} />
      <LoadingCover loading={line.loading} />
    </Page>
  );
};

export const BaseThermostat = asScreen<Thermostat>(IndexWenDu01, ThermostatView);
export const SecondThermostat = asScreen<Thermostat>(IndexWenDu02, ThermostatView);
export const LevelController = asScreen<Thermostat>(IndexWenDuYeWeiDingZhi, ThermostatView);
