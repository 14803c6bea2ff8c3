import { expect, test } from 'vitest';

import { PianoController } from './devices/climate/PianoController';
import type { Keypad } from './devices/kit/entry/Keypad';
import { SecondGenerationSupply } from './devices/power/supply/SecondGenerationSupply';
import { MultiChannelController } from './devices/regulator/multi/MultiChannelController';
import { Regulator } from './devices/regulator/single/Regulator';
import { BaseThermostat, SecondThermostat } from './devices/thermostat/Thermostat';
import { HeatCoolThermostat } from './devices/thermostat/variants/HeatCoolThermostat';
import { ProgramThermostat } from './devices/thermostat/variants/ProgramThermostat';
import { RunLogThermostat } from './devices/thermostat/variants/RunLogThermostat';
import { clearToasts, discardBrokerCalls, openDeviceScreen, takeBrokerCalls } from './testing/mocks';
import { mac, openProgramEditor, sendReport } from './testing/programs';
import { createChannelReport, createDeviceReport } from './testing/regulator';
import { createPianoReport, createThermostatReport, setUpTypedNumberTests } from './testing/typedNumbers';
import { toasts } from './widgets/overlay/overlays';

type Unit = 'C' | 'F';
/** How a user enters the number 7. `type` and `confirm` run again after the app has refused the number. */
interface Entry {
  start?: () => void;
  /** Replaces the text of the field. */
  type?: (text: string) => void;
  confirm: () => void;
}

const hideKeyboard = setUpTypedNumberTests();
const record = { macAddress: mac };
const inKeypad = (keypad: Keypad, start: () => void): Entry => ({ start, confirm: () => keypad.handleConfirm('7') });
const inField = (type: (text: string) => void): Entry => ({ type, confirm: hideKeyboard });

const reportRegulator = (unit: Unit) => createDeviceReport({ unit });
const reportChannels = (unit: Unit) => ({ method: 'front', info: [1, 1, 0], param: [createChannelReport({ unit })] });
const reportSupply = (unit: Unit) => ({
  method: 'pw_return',
  ERR: 0,
  param: Object.assign(Array<number>(41).fill(1), { 17: Number(unit === 'F') }),
});

/** The status that the device reports, and a function that opens its screen. */
const entries: Record<string, [report: (unit: Unit) => object, open: (unit: Unit) => Entry]> = {
  'thermostat, set point': [
    createThermostatReport,
    () => {
      const { values } = openDeviceScreen(BaseThermostat, record);
      return inKeypad(values.keypad, () => values.openKeypad('setPoint'));
    },
  ],
  'second thermostat, alarm': [
    createThermostatReport,
    () => {
      const { values } = openDeviceScreen(SecondThermostat, record);
      return inKeypad(values.keypad, () => values.openKeypad('high'));
    },
  ],
  'heat-and-cool thermostat': [
    createThermostatReport,
    () => {
      const { fields } = openDeviceScreen(HeatCoolThermostat, record);
      return inField(text => fields.pendingEdit.changeText('setPoint', text));
    },
  ],
  'program thermostat': [
    createThermostatReport,
    () => {
      const { fields } = openDeviceScreen(ProgramThermostat, record);
      return inField(text => fields.pendingEdit.changeText('preAlarm', text));
    },
  ],
  'relay thermostat': [
    createThermostatReport,
    () => {
      const { fields } = openDeviceScreen(RunLogThermostat, record);
      return inField(text => fields.pendingEdit.changeText('hysteresis', text));
    },
  ],
  'regulator, alarm': [
    reportRegulator,
    () => {
      const { panel, keypad } = openDeviceScreen(Regulator, record);
      return inKeypad(keypad, () => panel.openKeypad('high', 30));
    },
  ],
  'regulator, calibration': [
    reportRegulator,
    () => {
      const { offset } = openDeviceScreen(Regulator, record);
      return { start: () => offset.open(), type: text => offset.changeOffset(text), confirm: () => offset.confirm() };
    },
  ],
  channel: [
    reportChannels,
    () => {
      const { state, keypad } = openDeviceScreen(MultiChannelController, record);
      return inKeypad(keypad, () => state.panels[0]!.openKeypad('first', 20));
    },
  ],
  'piano controller': [
    createPianoReport,
    () => {
      const { pendingEdit } = openDeviceScreen(PianoController, record);
      return inField(text => pendingEdit.changeText('otp', text));
    },
  ],
  'piano controller, calibration': [
    createPianoReport,
    () => {
      const screen = openDeviceScreen(PianoController, record);
      return {
        start: () => screen.temperature.openOffsetDialog(),
        type: text => screen.changeOffset(screen.temperature, text),
        confirm: () => screen.confirmOffset(screen.temperature),
      };
    },
  ],
  'power supply': [
    reportSupply,
    () => {
      const screen = openDeviceScreen(SecondGenerationSupply, record);
      return inKeypad(screen.keypad, () => screen.editRegister('S-OTP'));
    },
  ],
  'program of a regulator': [
    reportRegulator,
    unit => {
      const editor = openProgramEditor('regulatorIntervals', { unit });
      return { confirm: () => editor.save() };
    },
  ],
};

test.each(Object.entries(entries))(
  'sends no number if somebody else has changed the unit since the user started to type: %s',
  (_, [report, open]) => {
    for (const [unitBefore, presentUnit] of [
      ['F', 'C'],
      ['C', 'F'],
    ] as const) {
      const entry = open(unitBefore);
      const confirm = () => {
        discardBrokerCalls();
        clearToasts();
        entry.confirm();
        return [takeBrokerCalls(mac).length, (toasts.top ?? toasts.middle)?.text];
      };
      sendReport(report(unitBefore));
      entry.start?.();
      entry.type?.('7');
      sendReport(report(presentUnit));
      const message = expect.stringMatching(presentUnit === 'C' ? /^Not sent.* (℃|ºC)$/ : /^Not sent.* (℉|°F|ºF)$/);
      expect(confirm()).toEqual([0, message]);
      entry.type?.('7');
      expect(confirm()).toEqual([1, undefined]);
      if (!entry.type) continue;

      sendReport(report(unitBefore));
      entry.start?.();
      // After clearing the field, the user types a number in the present unit.
      entry.type('7');
      sendReport(report(presentUnit));
      for (const text of ['', '7']) entry.type(text);
      expect(confirm()).toEqual([1, undefined]);
    }
  },
);
