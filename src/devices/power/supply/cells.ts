/** The small cells on the panel of a supply: what each one shows, and what a tap on it does. */
import { t, type TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import {
  getDianYuanGongZuoMoShi,
  type RegisterName,
  formatRegister,
  type SupplyValues,
  getRegisterUnit,
} from '../../kit/readings/registers';
import type { Cell } from '../CellBar';
import {
  createAlarmContent,
  createBuzzerContent,
  createContentOrDashes,
  createLockContent,
  createOutputContent,
} from '../statusCells';
import { type SliderName, sliders, type SupplyScreen } from './SupplyScreen';

/**
 * The unit follows without a space, and it is added even if the value is unknown: an input of 2400
 * reads 24.00V, and before the first report the cell reads --V.
 */
export const formatWithUnit = (supply: SupplyValues, name: RegisterName): string =>
  formatRegister(supply, name) + getRegisterUnit(supply, name);

/** A cell that opens a dialog with a slider. */
const createSliderCell = (screen: SupplyScreen, name: SliderName, label: TextKey, icon?: IconName): Cell => ({
  id: name,
  label: t(label),
  text: sliders[name].formatValue(formatRegister(screen.state.supply, name)),
  icon,
  // The handler is set even while the register is unknown. The cell relies on openSlider to open
  // nothing in that case.
  onPress: () => screen.openSlider(name),
});

/**
 * The functions build a new cell from the state at the moment of the call, so they have to be
 * called again after a change. Where onPress is a parameter, the caller decides what a tap does.
 */
export const cells = {
  output(screen: SupplyScreen): Cell {
    const { standby } = screen.state.supply;
    const cell = { id: 'output', label: t('输出') };
    // Standby goes before the switch position. A supply that reports standby together with an
    // output that is on still shows Power OFF, and a tap asks for confirmation and sends DEVICE
    // instead of toggling ONOFF.
    if (standby)
      return { ...cell, text: 'Power OFF', tone: 'violet', onPress: () => screen.confirmAndSendCommand('DEVICE') };
    // The position comes from screen.switches and not from the last report, since a tap has to
    // show at once, even if an older report arrives after it. An unknown position gives dashes and
    // no tap handler.
    const content = createContentOrDashes(screen.switches.ONOFF, raw =>
      createOutputContent(raw, () => screen.toggleSwitch('ONOFF')),
    );
    return { ...cell, ...content };
  },

  alarm: (screen: SupplyScreen): Cell => ({
    id: 'alarm',
    label: t('报警码'),
    ...createContentOrDashes(screen.state.supply.alarm, code =>
      createAlarmContent(code, screen, () => screen.commonSingleMessage('PROTECT', 0)),
    ),
  }),

  // The dashes appear in two cases: no mode is known, or the reported number has no name. Only
  // mode 0 gets the good tone.
  mode: ({ state: { supply } }: SupplyScreen): Cell => ({
    id: 'mode',
    label: t('WENDU工作模式'),
    ...createContentOrDashes(supply.mode, mode => ({
      text: getDianYuanGongZuoMoShi(mode) || '--',
      tone: mode === 0 ? 'good' : 'cool',
    })),
  }),

  buzzer: (screen: SupplyScreen): Cell => ({
    id: 'buzzer',
    label: t('DIANLIANG蜂鸣器'),
    ...createContentOrDashes(screen.switches.BUZZER, raw =>
      createBuzzerContent(raw, () => screen.toggleSwitch('BUZZER')),
    ),
  }),

  lock: (screen: SupplyScreen): Cell => ({
    id: 'lock',
    label: t('按键锁'),
    ...createContentOrDashes(screen.switches.LOCK, raw => createLockContent(raw, () => screen.toggleSwitch('LOCK'))),
  }),

  battery({ state }: SupplyScreen, onPress: () => void): Cell {
    const { battery } = state.supply;
    const cell = { id: 'battery', label: t('DIANYUANDIANCHI智能电池充电'), onPress };
    // This check has to come first: only after a report has arrived does an undefined battery mean
    // that the array was too short.
    if (!state.powerReadParam) return { ...cell, text: '--', tone: 'faint' };
    // The status array is too short for the battery's state.
    if (battery === undefined) return { ...cell, icon: 'batteryFull', tone: 'quiet' };
    // States 0 and 1 share the empty icon, 2 means charging, and 3 or more counts as full.
    if (battery < 2) return { ...cell, icon: 'battery', tone: 'quiet' };
    if (battery === 2) return { ...cell, icon: 'batteryCharging', tone: 'accent' };
    return { ...cell, icon: 'batteryFull', tone: 'good' };
  },

  input: ({ state }: SupplyScreen): Cell => ({
    id: 'input',
    label: t('DIANYUAN输入电压'),
    text: formatWithUnit(state.supply, 'input'),
    icon: 'flash',
  }),
  sleep: (screen: SupplyScreen) => createSliderCell(screen, 'SLEEP', 'SC1000322', 'sleep'),
  backlight: (screen: SupplyScreen) => createSliderCell(screen, 'B-LED', 'DIANYUAN背光', 'backlight'),
  group: (screen: SupplyScreen) => createSliderCell(screen, 'EXTRACT-M', 'DIANYUAN数据组调出'),

  /** The icon is gray if MPPT is off. Supplies report this as 0 at the position of the bus address. */
  mppt: ({ state }: SupplyScreen, onPress: () => void): Cell => ({
    id: 'mppt',
    label: 'MPTT',
    icon: 'solar',
    tone: state.powerReadParam && state.supply.SlaveAdd !== 0 ? 'accent' : 'faint',
    onPress,
  }),
  ai: (isAnimated: boolean, onPress: () => void): Cell => ({
    id: 'ai',
    label: t('DIANYUANAI序列控制'),
    icon: 'ai',
    isAnimated,
    onPress,
  }),
};

/**
 * The readings in two rows: the two temperatures, and the counters for time, charge and energy. A tap on a temperature
 * changes the unit, and a tap on a counter resets it.
 */
export function createReadingCells(screen: SupplyScreen): Cell[][] {
  const { supply } = screen.state;
  // The id is also the name of the register that is formatted, so the two can't differ.
  const createReadingCell = (id: RegisterName, label: TextKey, onPress: () => void): Cell => ({
    id,
    label: t(label),
    text: formatWithUnit(supply, id),
    onPress,
  });
  const switchUnit = () => screen.qieHuanWenDuDanWei();
  // The parts aren't padded: 1 hour, 5 minutes and 9 seconds read 1:5:9, and unknown parts read
  // --:--:--.
  const outputTime = (['hours', 'minutes', 'seconds'] as const).map(name => formatRegister(supply, name)).join(':');
  // The cell with the id hours stands for the whole time counter. Its own text would be the hours
  // alone, so outputTime has to come after the spread to replace it.
  return [
    [createReadingCell('temperature', 'SC1000323', switchUnit), createReadingCell('probe', 'SC1000324', switchUnit)],
    [
      { ...createReadingCell('hours', 'SC1000325', () => screen.confirmAndSendCommand('clearTime')), text: outputTime },
      createReadingCell('capacity', 'SC1000326', () => screen.confirmAndSendCommand('clearAh')),
      createReadingCell('energy', 'SC1000327', () => screen.confirmAndSendCommand('clearWh')),
    ],
  ];
}
