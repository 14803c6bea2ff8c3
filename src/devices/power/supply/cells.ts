/** The small cells of a supply's panel: what each shows of the status, and what a tap on it does. */
import { t, type TextKey } from '../../../shell/i18n';
import type { PictureName } from '../../../widgets/Picture';
import { getDianYuanGongZuoMoShi, type RegisterName, shownOf, type Supply, unitOf } from '../../kit/readings/registers';
import type { Cell } from '../CellBar';
import { alarmFace, buzzerFace, lockFace, outputFace } from '../statusCells';
import { type SliderName, sliders, type SupplyScreen } from './SupplyScreen';

export const withUnit = (supply: Supply, name: RegisterName): string => shownOf(supply, name) + unitOf(supply, name);

const sliderCell = (screen: SupplyScreen, name: SliderName, label: TextKey, picture?: PictureName): Cell => ({
  id: name,
  label: t(label),
  text: sliders[name].text(shownOf(screen.state.supply, name)),
  picture,
  tap: () => screen.openSlider(name),
});

export const cells = {
  output(screen: SupplyScreen): Cell {
    const { standby, ONOFF } = screen.state.supply;
    const cell = { id: 'output', label: t('输出') };
    if (standby) return { ...cell, text: 'Power OFF', tone: 'violet', tap: () => screen.confirm('DEVICE') };
    if (ONOFF === undefined) return { ...cell, tone: 'faint' };
    return { ...cell, ...outputFace(ONOFF, () => screen.flip('ONOFF')) };
  },

  alarm: (screen: SupplyScreen): Cell => ({
    id: 'alarm',
    label: t('报警码'),
    ...alarmFace(screen.state.supply.alarm, screen, () => screen.commonSingleMessage('PROTECT', 0)),
  }),

  mode({ state: { supply } }: SupplyScreen): Cell {
    const text = getDianYuanGongZuoMoShi(supply.mode) || '--';
    return { id: 'mode', label: t('WENDU工作模式'), text, tone: supply.mode === 0 ? 'good' : 'cool' };
  },

  buzzer: (screen: SupplyScreen): Cell => ({
    id: 'buzzer',
    label: t('DIANLIANG蜂鸣器'),
    ...buzzerFace(screen.state.supply.BUZZER, () => screen.flip('BUZZER')),
  }),

  lock: (screen: SupplyScreen): Cell => ({
    id: 'lock',
    label: t('按键锁'),
    ...lockFace(screen.state.supply.LOCK, () => screen.flip('LOCK')),
  }),

  battery(screen: SupplyScreen, tap: () => void): Cell {
    const { battery = Infinity } = screen.state.supply;
    const cell = { id: 'battery', label: t('DIANYUANDIANCHI智能电池充电'), tap };
    if (battery < 2) return { ...cell, picture: 'battery', tone: 'quiet' };
    if (battery === 2) return { ...cell, picture: 'batteryCharging', tone: 'accent' };
    return { ...cell, picture: 'batteryFull', tone: battery === Infinity ? 'quiet' : 'good' };
  },

  input: ({ state }: SupplyScreen): Cell => ({
    id: 'input',
    label: t('DIANYUAN输入电压'),
    text: withUnit(state.supply, 'input'),
    picture: 'flash',
  }),
  sleep: (screen: SupplyScreen) => sliderCell(screen, 'SLEEP', 'SC1000322', 'sleep'),
  backlight: (screen: SupplyScreen) => sliderCell(screen, 'B-LED', 'DIANYUAN背光', 'backlight'),
  group: (screen: SupplyScreen) => sliderCell(screen, 'EXTRACT-M', 'DIANYUAN数据组调出'),

  /** The supplies use one position for their bus address and for this. */
  mppt: (screen: SupplyScreen, tap: () => void): Cell => ({
    id: 'mppt',
    label: 'MPTT',
    picture: 'solar',
    tone: screen.state.supply.SlaveAdd === 0 ? 'faint' : 'accent',
    tap,
  }),
  ai: (running: boolean, tap: () => void): Cell => ({
    id: 'ai',
    label: t('DIANYUANAI序列控制'),
    picture: 'ai',
    running,
    tap,
  }),
};

/** The two temperatures, and the three counters. */
export function readingCells(screen: SupplyScreen): Cell[][] {
  const { supply } = screen.state;
  const cell = (id: RegisterName, label: TextKey, tap: () => void): Cell => ({
    id,
    label: t(label),
    text: withUnit(supply, id),
    tap,
  });
  const qieHuanWenDuDanWei = () => screen.flip('F-C');
  const outputTime = (['hours', 'minutes', 'seconds'] as const).map(name => shownOf(supply, name)).join(':');
  return [
    [cell('temperature', 'SC1000323', qieHuanWenDuDanWei), cell('probe', 'SC1000324', qieHuanWenDuDanWei)],
    [
      { ...cell('hours', 'SC1000325', () => screen.confirm('clearTime')), text: outputTime },
      cell('capacity', 'SC1000326', () => screen.confirm('clearAh')),
      cell('energy', 'SC1000327', () => screen.confirm('clearWh')),
    ],
  ];
}
