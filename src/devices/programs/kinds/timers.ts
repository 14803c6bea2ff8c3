/** A regulator's timers, which switch its output once, and its loop timers, which switch it to and fro. */
import { chinese, joined, t } from '../../../shell/i18n';
import { AiListType } from '../../kit/readings/counts';
import { holdTime, whole } from '../numbers/rules';
import { thermostat } from '../sides';
import type { Kind } from './kind';
import { action, known, number, repeats, runs, startsAt, startTime, titleOf } from './pieces';

const timeList = (write: string) => ({ read: 'rTimeList', write, remove: 'dTimeList' });
const startToTheSecond = { ...startTime, withSeconds: true } as const;

export const timers: Kind = {
  side: thermostat,
  type: AiListType.timers,
  methods: timeList('wTimeCtl'),
  editor: 'SheBeiCaoZuoIndexWenDuCaoZuoDingShiEditScreen',
  slots: ['executionTime', 'action'],
  switchCuts: [],
  fresh: () => ({ action: 0 }),
  list: { afterDelete: ['rTimeTotal', [1]], onClosing: ['rTimeTotal', [0]] },
  card: program => ({
    title: `${program.id}.${t('SHEBEICAOZUO定时器')}`,
    lines: [
      [startsAt(program, true)],
      [repeats(program)],
      [action(t(program.action ? 'SHEBEICAOZUO打开' : 'SHEBEICAOZUO关闭'))],
    ],
  }),
  fields: () => ({}),
  form: () => [[startToTheSecond, { is: 'week' }], [{ is: 'tiles', slot: 'action' }]],
};

const held = (on: number | undefined, seconds: number | undefined) =>
  joined(t(on ? 'INDEXWENDU01打开' : 'INDEXWENDU01关闭'), known(seconds), t('SC1000176'));

export const loopTimers: Kind = {
  side: thermostat,
  type: AiListType.loopTimers,
  methods: timeList('wTimeCircle'),
  editor: 'SheBeiCaoZuoIndexWenDuCaoZuoXunHuanEditScreen',
  slots: ['customName', 'executionTime', 'loopCount', 'startAction', 'startTime', 'endAction', 'endTime'],
  switchCuts: [],
  fresh: id => ({
    customName: `${t('WENDUAI循环定时器')}${id}`,
    loopCount: 2,
    startAction: 1,
    startTime: 10,
    endAction: 0,
    endTime: 20,
  }),
  list: {
    afterDelete: ['rTimeTotal', [0]],
    execute: { start: id => ['CircleStart', [id]], asksStatus: true },
    onClosing: ['rTimeTotal', [0]],
  },
  card: program => ({
    title: titleOf(program),
    lines: [[startsAt(program, true)], [runs(program)], [repeats(program)]],
    foot: joined(
      held(program.startAction, program.startTime),
      ',',
      held(program.endAction, program.endTime),
      ',',
      joined(t('循环'), known(program.loopCount), t('ALISLSINDEX次')),
    ),
  }),
  fields: () => ({
    loopCount: { label: t('DIANYUANAI循环次数'), rule: whole({ least: 1 }) },
    startTime: { label: t('SC100047'), unit: t('SC1000176'), rule: holdTime },
    endTime: { label: chinese('随后执行'), unit: chinese('秒'), rule: holdTime },
  }),
  form: () => [
    [{ is: 'name' }, startToTheSecond, number('loopCount'), { is: 'week' }],
    [{ is: 'tiles', slot: 'startAction', heldFor: 'startTime' }],
    [{ is: 'tiles', slot: 'endAction', heldFor: 'endTime' }],
  ],
};
