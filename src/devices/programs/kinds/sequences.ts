/** Sequences: they play a range of the action rows. */
import { chinese, t } from '../../../shell/i18n';
import { cut } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/counts';
import type { Measures } from '../Measures';
import { minutesOf, pauseInMinutes, type Rule, whole } from '../numbers/rules';
import { power, thermostat } from '../sides';
import type { CardText, Kind, Phrase } from './kind';
import {
  action,
  aiList,
  aiStart,
  known,
  loopFields,
  namedAndLooped,
  pause,
  repeats,
  runs,
  startsAt,
  titleOf,
} from './pieces';
import { loopedSlots, type Program } from './program';

const sequence = {
  type: AiListType.sequences,
  methods: aiList('wListScan'),
  slots: [...loopedSlots, 'startIndex', 'endIndex'],
  switchCuts: ['loopCount', 'loopInterval', 'startIndex', 'endIndex'],
  form: () => [...namedAndLooped, [{ is: 'range' }]],
} satisfies Partial<Kind>;

const card = (program: Program, itsPause: Phrase): CardText => ({
  title: titleOf(program),
  lines: [[startsAt(program)], [repeats(program, true)], [runs(program)], [itsPause]],
  foot: action(`${known(program.startIndex)} ~ ${known(program.endIndex)}`),
});

/** While the number of action rows is unknown the range has no upper bound. */
function rangeFields({ state }: Measures, { numeric, reminder }: Pick<Rule, 'numeric' | 'reminder'>) {
  const most = state.count?.current;
  return {
    startIndex: { label: t('WENDURIZHI开始'), rule: whole({ most, numeric }) },
    endIndex: { label: t('WENDURIZHI结束'), rule: whole({ most, numeric, reminder }) },
  };
}

export const powerSequences: Kind = {
  ...sequence,
  side: power,
  editor: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieEditScreen',
  fresh: () => ({ customName: chinese('自定义名字'), loopCount: 2, loopInterval: 20, startIndex: 0, endIndex: 0 }),
  list: { afterDelete: ['rAiTotal'], execute: aiStart(AiListType.sequences, { leaves: true, asksStatus: true }) },
  card: program => card(program, pause(program.loopInterval, t('SC1000176'))),
  fields: (_, measures) => ({
    ...loopFields(whole({ numeric: true }), whole({ numeric: true }), t('SC1000176')),
    ...rangeFields(measures, { numeric: true }),
  }),
};

export const thermostatSequences: Kind = {
  ...sequence,
  side: thermostat,
  editor: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieEditScreen',
  fresh: id => ({
    customName: `${t('WENDUAI序列温控')}${id}`,
    loopCount: 2,
    loopInterval: 60,
    startIndex: 0,
    endIndex: 0,
  }),
  list: {
    afterDelete: ['rAiTotal'],
    execute: aiStart(AiListType.sequences, { notWhileOff: true }),
    sortToast: true,
    onClosing: ['rAiTotal', [1]],
    withActions: true,
  },
  card: program => card(program, pause(cut(minutesOf(program.loopInterval ?? NaN), 0), t('ALISLSINDEX分钟'))),
  fields: (_, measures) => ({
    ...loopFields(whole({ least: 1 }), pauseInMinutes, t('ALISLSINDEX分钟')),
    ...rangeFields(measures, { reminder: 'WENDUAI序列提醒' }),
  }),
};
