/** A second-generation power supply, as it speaks over Bluetooth and on the local network. */
import { read } from '../devices/reader.mts';
import { speak, type Build } from './firmware.mts';

/** Commands that set one register, and which. */
const registers: Record<string, number> = {
  'V-SET': 12,
  'I-SET': 13,
  LOCK: 14,
  ONOFF: 16,
  'F-C': 17,
  BUZZER: 18,
  SLEEP: 19,
  'B-LED': 20,
  'EXTRACT-M': 21,
  'S-LVP': 22,
  'S-OVP': 23,
  'S-OCP': 24,
  'S-OPP': 25,
  'S-OHP_H': 26,
  'S-OHP_M': 27,
  'S-OAH': 28,
  'S-OWH': 29,
  'S-OTP': 30,
  'S-INI': 31,
  'S-ETP': 36,
  BaudRate: 38,
  SlaveAdd: 39,
};

/** A small model: volts and watts in hundredths, amperes and what was used in thousandths. */
export const powerSupply =
  (mac: string): Build =>
  say => {
    const tell = speak(say);
    const param = Array.from({ length: 41 }, () => 0);
    // Fed with 24 V, set to 12 V and 2 A, output on, 31.5 degrees inside, no probe.
    Object.assign(param, { 3: 2400, 9: 315, 10: 8888, 12: 1200, 13: 2000, 16: 1, 18: 1, 20: 4 });
    Object.assign(param, { 23: 3200, 24: 5200, 25: 1600, 30: 80, 32: 12010, 33: 109, 36: 80, 38: 9600, 39: 1 });
    const used = { hours: 0, charge: 0, energy: 0 };
    let measured = Date.now();
    let speaksUp = false;

    const report = () => {
      const ohms = 12.5 + Math.sin(Date.now() / 5000) / 4;
      const limit = (param[13]! / 1000) * ohms;
      const volts = param[16] ? Math.min(param[12]! / 100, limit) : 0;
      const amperes = volts / ohms;
      const hours = (Date.now() - measured) / 3_600_000;
      measured += hours * 3_600_000;
      if (param[16]) used.hours += hours;
      used.charge += amperes * hours;
      used.energy += volts * amperes * hours;
      const seconds = Math.floor(used.hours * 3600);
      param.splice(0, 3, ...[volts * 100, amperes * 1000, volts * amperes * 100].map(Math.round));
      param.splice(4, 2, ...[used.charge * 1000, used.energy * 1000].map(Math.round));
      param.splice(6, 3, Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60);
      param[11] = param[16] && volts === limit ? 1 : 0;
      tell({ method: 'pw_return', MAC: mac, param, ERR: 0 });
    };

    const others: Record<string, (value: unknown) => void> = {
      find: () => {},
      AutoRsp: value => (speaksUp = value === 1),
      clearTime: () => (used.hours = 0),
      clearAh: () => (used.charge = 0),
      clearWh: () => (used.energy = 0),
      PROTECT: () => (param[15] = 0),
      DEVICE: () => (param[34] = 0),
    };

    return {
      hear(bytes) {
        const { method, param: value } = read(bytes.toString()) ?? {};
        const name = String(method);
        if (Object.hasOwn(others, name)) others[name]!(value);
        else if (Object.hasOwn(registers, name) && typeof value === 'number') param[registers[name]!] = value;
        else return;
        report();
      },
      beat: () => speaksUp && report(),
    };
  };
