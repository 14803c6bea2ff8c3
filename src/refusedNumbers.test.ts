import { expect, test } from 'vitest';

import { PianoController } from './devices/climate/PianoController';
import { SlaveList } from './devices/group/list/SlaveList';
import type { Inching } from './devices/kit/entry/Inching';
import type { PendingEdit } from './devices/kit/entry/PendingEdit';
import { Regulator } from './devices/regulator/single/Regulator';
import { PcStick } from './devices/relay/PcStick';
import { RelaySwitch } from './devices/relay/RelaySwitch';
import { HeatCoolThermostat } from './devices/thermostat/variants/HeatCoolThermostat';
import { RunLogThermostat } from './devices/thermostat/variants/RunLogThermostat';
import { clearToasts, discardBrokerCalls, openDeviceScreen, takeBrokerCalls } from './testing/mocks';
import { mac, sendReport } from './testing/programs';
import { createDeviceReport } from './testing/regulator';
import { createPianoReport, createThermostatReport, setUpTypedNumberTests } from './testing/typedNumbers';
import { toasts } from './widgets/overlay/overlays';

interface Entry {
  /** Types a text and returns what the field then shows. */
  type: (text: string) => string | undefined;
  confirm: () => void;
  /** How many units of the command are one unit of the field. 1 by default. */
  scale?: number;
}

const hideKeyboard = setUpTypedNumberTests();
const record = { macAddress: mac };
const inField = <Key extends string>(edit: PendingEdit<Key>, key: Key): Entry => ({
  type(text) {
    edit.changeText(key, text);
    return edit.state.dangQianBianJiXiangValue;
  },
  confirm: hideKeyboard,
});
/** The seconds of a hold time without minutes. */
const inHoldTime = (inching: Inching, confirm: () => void): Entry => ({
  type(text) {
    inching.form.changeSettings({ jiDianQiZiSuoZhuangTai: true, baoChiShiJianFen: '0' });
    inching.setSeconds(text);
    return inching.form.values.baoChiShiJian;
  },
  confirm,
});

const entries: Record<string, () => Entry> = {
  'master, address of a new slave'() {
    const { addPanel } = openDeviceScreen(SlaveList, record);
    return { type: text => (addPanel.state.address = text), confirm: () => addPanel.confirm() };
  },
  'piano controller, start humidity'() {
    const { pendingEdit } = openDeviceScreen(PianoController, record);
    sendReport(createPianoReport('C'));
    return inField(pendingEdit, 'start');
  },
  'heat-and-cool thermostat, set point'() {
    const { fields } = openDeviceScreen(HeatCoolThermostat, record);
    sendReport(createThermostatReport('C'));
    return inField(fields.pendingEdit, 'setPoint');
  },
  'regulator, hold time'() {
    const { inching } = openDeviceScreen(Regulator, record).panel;
    sendReport(createDeviceReport({ inching: 1 }));
    return {
      type(text) {
        inching.changeHoldTime(text);
        return inching.form.values.baoChiShiJian;
      },
      confirm: () => inching.jiDianQiZiSuoUpdate(),
      scale: 10,
    };
  },
  'relay, hold time'() {
    const screen = openDeviceScreen(RelaySwitch, record);
    return inHoldTime(screen.inching, () => screen.jiDianQiZiSuoUpdate());
  },
  'relay thermostat, hold time'() {
    const { inching } = openDeviceScreen(RunLogThermostat, record);
    return inHoldTime(inching, () => inching.jiDianQiZiSuoUpdate());
  },
  'power-on stick, minutes until the computer shuts down'() {
    const screen = openDeviceScreen(PcStick, record);
    const { form } = screen.autoOff;
    return {
      type(text) {
        form.changeSettings({ jiDianQiZiSuoZhuangTai: true, baoChiShiJian: '0' });
        screen.autoOff.setMinutes(text);
        return form.values.baoChiShiJianFen;
      },
      confirm: () => screen.jiDianQiZiSuoUpdate(),
    };
  },
};

/** Returns the numbers in all commands and queries since the last call. */
const takeSentNumbers = () =>
  takeBrokerCalls(mac).flatMap(call => {
    const { param } = JSON.parse(call.replace(/^\S+ \d /, '')) as { param?: unknown };
    return [param ?? []].flat().map(Number);
  });

test.each(Object.entries(entries))(
  'sends a number exactly as the field shows it, or refuses it with a message: %s',
  (_, open) => {
    const { type, confirm, scale = 1 } = open();
    for (const text of ['88888', '3.777', '.777', '-5']) {
      discardBrokerCalls();
      clearToasts();
      const shownNumber = Number(type(text));
      confirm();
      const sentNumbers = takeSentNumbers();
      const message = (toasts.top ?? toasts.middle)?.text;
      const isExact = sentNumbers.includes(shownNumber * scale);
      const isRefused = !sentNumbers.length && Boolean(message);
      expect({ text, sentNumbers, isCorrect: isExact || isRefused }).toMatchObject({ isCorrect: true });
    }
  },
);
