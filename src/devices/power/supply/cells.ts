/** The small cells of a supply's panel: what each shows of the status, and what a tap on it does. */
import { t, type TextKey } from '../../../shell/i18n';
import type { IconName } from '../../../widgets/Icon';
import {
  getDianYuanGongZuoMoShi,
  type RegisterName,
  formatRegister,
  type SupplyValues,
  registerUnit,
} from '../../kit/readings/registers';
import type { Cell } from '../CellBar';
import { alarmContent, buzzerContent, contentOrDashes, lockContent, outputContent } from '../statusCells';
import { type SliderName, sliders, type SupplyScreen } from './SupplyScreen';

export const formatWithUnit = (supply: SupplyValues, name: RegisterName): string =>
  formatRegister(supply, name) + registerUnit(supply, name);

const sliderCell = (screen: SupplyScreen, name: SliderName, label: TextKey, icon?: IconName): Cell => ({
  id: name,
  label: t(label),
  text: sliders[name].formatValue(formatRegister(screen.state.supply, name)),
  icon,
  onPress: () => screen.openSlider(name),
});

export const cells = {
  output(screen: SupplyScreen): Cell {
    const { standby } = screen.state.supply;
    const cell = { id: 'output', label: t('输出') };
    if (standby) return { ...cell, text: 'Power OFF', tone: 'violet', onPress: () => screen.askToConfirm('DEVICE') };
    return {
      ...cell,
      ...contentOrDashes(screen.switches.ONOFF, raw => outputContent(raw, () => screen.toggle('ONOFF'))),
    };
  },

  alarm: (screen: SupplyScreen): Cell => ({
    id: 'alarm',
    label: t('报警码'),
    ...contentOrDashes(screen.state.supply.alarm, code =>
      alarmContent(code, screen, () => screen.commonSingleMessage('PROTECT', 0)),
    ),
  }),

  mode: ({ state: { supply } }: SupplyScreen): Cell => ({
    id: 'mode',
    label: t('WENDU工作模式'),
    ...contentOrDashes(supply.mode, mode => ({
      text: getDianYuanGongZuoMoShi(mode) || '--',
      tone: mode === 0 ? 'good' : 'cool',
    })),
  }),

  buzzer: (screen: SupplyScreen): Cell => ({
    id: 'buzzer',
    label: t('DIANLIANG蜂鸣器'),
    ...contentOrDashes(screen.switches.BUZZER, raw => buzzerContent(raw, () => screen.toggle('BUZZER'))),
  }),

  lock: (screen: SupplyScreen): Cell => ({
    id: 'lock',
    label: t('按键锁'),
    ...contentOrDashes(screen.switches.LOCK, raw => lockContent(raw, () => screen.toggle('LOCK'))),
  }),

  battery({ state }: SupplyScreen, onPress: () => void): Cell {
    const { battery = Infinity } = state.supply;
    const cell = { id: 'battery', label: t('DIANYUANDIANCHI智能电池充电'), onPress };
    if (!state.powerReadParam) return { ...cell, text: '--', tone: 'faint' };
    if (battery < 2) return { ...cell, icon: 'battery', tone: 'quiet' };
    if (battery === 2) return { ...cell, icon: 'batteryCharging', tone: 'accent' };
    return { ...cell, icon: 'batteryFull', tone: battery === Infinity ? 'quiet' : 'good' };
  },

  input: ({ state }: SupplyScreen): Cell => ({
    id: 'input',
    label: t('DIANYUAN输入电压'),
    text: formatWithUnit(state.supply, 'input'),
    icon: 'flash',
  }),
  sleep: (screen: SupplyScreen) => sliderCell(screen, 'SLEEP', 'SC1000322', 'sleep'),
  backlight: (screen: SupplyScreen) => sliderCell(screen, 'B-LED', 'DIANYUAN背光', 'backlight'),
  group: (screen: SupplyScreen) => sliderCell(screen, 'EXTRACT-M', 'DIANYUAN数据组调出'),

  /** The supplies use one position for their bus address and for this. */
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

/** The two temperatures, and the three counters. */
export function readingCells(screen: SupplyScreen): Cell[][] {
  const { supply } = screen.state;
  const readingCell = (id: RegisterName, label: TextKey, onPress: () => void): Cell => ({
    id,
    label: t(label),
    text: formatWithUnit(supply, id),
    onPress,
  });
  const qieHuanWenDuDanWei = () => screen.qieHuanWenDuDanWei();
  const outputTime = (['hours', 'minutes', 'seconds'] as const).map(name => formatRegister(supply, name)).join(':');
  return [
    [
      readingCell('temperature', 'SC1000323', qieHuanWenDuDanWei),
      readingCell('probe', 'SC1000324', qieHuanWenDuDanWei),
    ],
    [
      { ...readingCell('hours', 'SC1000325', () => screen.askToConfirm('clearTime')), text: outputTime },
      readingCell('capacity', 'SC1000326', () => screen.askToConfirm('clearAh')),
      readingCell('energy', 'SC1000327', () => screen.askToConfirm('clearWh')),
    ],
  ];
}
