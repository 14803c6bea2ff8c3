/** Timers of a regulator, which switch its output once, and loop timers, which switch it on and off several times. */
import { keepChinese, joinTexts, t } from '../../../shell/i18n';
import { AiListType } from '../../kit/readings/entryCounts';
import { createWholeNumberRule } from '../numbers/rules';
import { regulatorFamily } from '../deviceFamily';
import type { ProgramKind } from './ProgramKind';
import {
  actionText,
  textOrDashes,
  createNumberCell,
  repeatText,
  loopCountText,
  startTimeText,
  startTimeLine,
  programTitle,
} from './programTexts';

const createTimeListMethods = (write: string) => ({ read: 'rTimeList', write, remove: 'dTimeList' });
const startTimeWithSeconds = { ...startTimeLine, withSeconds: true } as const;

export const timers: ProgramKind = {
  family: regulatorFamily,
  type: AiListType.timers,
  methods: createTimeListMethods('wTimeCtl'),
  editorRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoDingShiEditScreen',
  fieldNames: ['executionTime', 'action'],
  truncatedOnSwitch: [],
  createDefaultValues: () => ({ action: 0 }),
  list: { queryAfterDelete: ['rTimeTotal', [1]], queryOnClose: ['rTimeTotal', [0]] },
  formatCard: program => ({
    title: `${program.id}.${t('SHEBEICAOZUO定时器')}`,
    lines: [
      [startTimeText(program, { withSeconds: true })],
      [repeatText(program)],
      [actionText(t(program.action ? 'SHEBEICAOZUO打开' : 'SHEBEICAOZUO关闭'))],
    ],
  }),
  getNumberFields: () => ({}),
  getFormCards: () => [[startTimeWithSeconds, { type: 'week' }], [{ type: 'tiles', fieldName: 'action' }]],
};

const formatTimedAction = (on: number | undefined, seconds: number | undefined) =>
  joinTexts(t(on ? 'INDEXWENDU01打开' : 'INDEXWENDU01关闭'), textOrDashes(seconds), t('SC1000176'));

export const loopTimers: ProgramKind = {
  family: regulatorFamily,
  type: AiListType.loopTimers,
  methods: createTimeListMethods('wTimeCircle'),
  editorRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoXunHuanEditScreen',
  fieldNames: ['customName', 'executionTime', 'loopCount', 'startAction', 'startTime', 'endAction', 'endTime'],
  truncatedOnSwitch: [],
  createDefaultValues: id => ({
    customName: `${t('WENDUAI循环定时器')}${id}`,
    loopCount: 2,
    startAction: 1,
    startTime: 10,
    endAction: 0,
    endTime: 20,
  }),
  list: {
    queryAfterDelete: ['rTimeTotal', [0]],
    executeOptions: { createStartMessage: id => ['CircleStart', [id]], queriesStatus: true },
    queryOnClose: ['rTimeTotal', [0]],
  },
  formatCard: program => ({
    title: programTitle(program),
    lines: [[startTimeText(program, { withSeconds: true })], [loopCountText(program)], [repeatText(program)]],
    footer: joinTexts(
      formatTimedAction(program.startAction, program.startTime),
      ',',
      formatTimedAction(program.endAction, program.endTime),
      ',',
      joinTexts(t('循环'), textOrDashes(program.loopCount), t('ALISLSINDEX次')),
    ),
  }),
  getNumberFields: () => ({
    loopCount: { label: t('DIANYUANAI循环次数'), rule: createWholeNumberRule({ min: 1 }) },
    startTime: { label: t('SC100047'), unit: t('SC1000176'), rule: createWholeNumberRule() },
    endTime: { label: keepChinese('随后执行'), unit: keepChinese('秒'), rule: createWholeNumberRule() },
  }),
  getFormCards: () => [
    [{ type: 'name' }, startTimeWithSeconds, createNumberCell('loopCount'), { type: 'week' }],
    [{ type: 'tiles', fieldName: 'startAction', durationField: 'startTime' }],
    [{ type: 'tiles', fieldName: 'endAction', durationField: 'endTime' }],
  ],
};
