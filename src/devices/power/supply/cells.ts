/** The small cells of a supply's panel: what each shows of the status, and what a tap on it does. */
import { t, type TextKey } from '../../../shell/i18n';
import type { PictureName } from '../../../widgets/Picture';
import { getDianYuanGongZuoMoShi, type RegisterName, shownOf, type Supply, unitOf } from '../../kit/readings/registers';
import type { Cell } from '../CellBar';
import { alarmFace, buzzerFace, faceOf, lockFace, outputFace } from '../statusCells';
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
    const { standby } = screen.state.supply;
    const cell = { id: 'output', label: t('输出') };
    if (standby) return { ...cell, text: 'Power OFF', tone: 'violet', tap: () => screen.confirm('DEVICE') };
    return { ...cell, ...faceOf(screen.switches.ONOFF, raw => outputFace(raw, () => screen.flip('ONOFF'))) };
  },

  alarm: (screen: SupplyScreen): Cell => ({
    id: 'alarm',
    label: t('报警码'),
    ...faceOf(screen.state.supply.alarm, code =>
      alarmFace(code, screen, () => screen.commonSingleMessage('PROTECT', 0)),
    ),
  }),

  mode: ({ state: { supply } }: SupplyScreen): Cell => ({
    id: 'mode',
    label: t('WENDU工作模式'),
    ...faceOf(supply.mode, mode => ({
      text: getDianYuanGongZuoMoShi(mode) || '--',
      tone: mode === 0 ? 'good' : 'cool',
    })),
  }),

  buzzer: (screen: SupplyScreen): Cell => ({
    id: 'buzzer',
    label: t('DIANLIANG蜂鸣器'),
    ...faceOf(screen.switches.BUZZER, raw => buzzerFace(raw, () => screen.flip('BUZZER'))),
  }),

  lock: (screen: SupplyScreen): Cell => ({
    id: 'lock',
    label: t('按键锁'),
    ...faceOf(screen.switches.LOCK, raw => lockFace(raw, () => screen.flip('LOCK'))),
  }),

  battery({ state }: SupplyScreen, tap: () => void): Cell {
    const { battery = Infinity } = state.supply;
    const cell = { id: 'battery', label: t('DIANYUANDIANCHI智能电池充电'), tap };
    if (!state.powerReadParam) return { ...cell, text: '--', tone: 'faint' };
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
  mppt: ({ state }: SupplyScreen, tap: () => void): Cell => ({
    id: 'mppt',
    label: 'MPTT',
    picture: 'solar',
    tone: state.powerReadParam && state.supply.SlaveAdd !== 0 ? 'accent' : 'faint',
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
  const qieHuanWenDuDanWei = () => screen.qieHuanWenDuDanWei();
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
