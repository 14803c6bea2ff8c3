/** Sequences: they play a range of the action rows. */
import { keepChinese, t } from '../../../shell/i18n';
import { truncateDecimal } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/counts';
import type { ProgramUnits } from '../ProgramUnits';
import { toMinutes, intervalInMinutes, type Rule, wholeNumber } from '../numbers/rules';
import { power, thermostat } from '../deviceFamily';
import type { CardText, ProgramKind, LabelledText } from './ProgramKind';
import {
  actionText,
  aiListMethods,
  aiStartOptions,
  textOrDashes,
  loopFields,
  nameAndLoopCards,
  loopIntervalText,
  repeatText,
  loopCountText,
  startTimeText,
  programTitle,
} from './programTexts';
import { loopedSlots, type Program } from './program';

const sharedBySequences = {
  type: AiListType.sequences,
  methods: aiListMethods('wListScan'),
  slots: [...loopedSlots, 'startIndex', 'endIndex'],
  truncatedOnSwitch: ['loopCount', 'loopInterval', 'startIndex', 'endIndex'],
  form: () => [...nameAndLoopCards, [{ type: 'range' }]],
} satisfies Partial<ProgramKind>;

const card = (program: Program, loopInterval: LabelledText): CardText => ({
  title: programTitle(program),
  lines: [[startTimeText(program)], [repeatText(program, true)], [loopCountText(program)], [loopInterval]],
  footer: actionText(`${textOrDashes(program.startIndex)} ~ ${textOrDashes(program.endIndex)}`),
});

/** While the number of action rows is unknown the range has no upper bound. */
function rangeFields({ state }: ProgramUnits, { numeric, reminder }: Pick<Rule, 'numeric' | 'reminder'>) {
  const max = state.count?.current;
  return {
    startIndex: { label: t('WENDURIZHI开始'), rule: wholeNumber({ max, numeric }) },
    endIndex: { label: t('WENDURIZHI结束'), rule: wholeNumber({ max, numeric, reminder }) },
  };
}

export const powerSequences: ProgramKind = {
  ...sharedBySequences,
  family: power,
  editorRoute: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieEditScreen',
  defaultValues: () => ({
    customName: keepChinese('自定义名字'),
    loopCount: 2,
    loopInterval: 20,
    startIndex: 0,
    endIndex: 0,
  }),
  list: {
    queryAfterDelete: ['rAiTotal'],
    execute: aiStartOptions(AiListType.sequences, { closesList: true, queriesStatus: true }),
  },
  card: program => card(program, loopIntervalText(program.loopInterval, t('SC1000176'))),
  numberFields: (_, units) => ({
    ...loopFields(wholeNumber({ numeric: true }), wholeNumber({ numeric: true }), t('SC1000176')),
    ...rangeFields(units, { numeric: true }),
  }),
};

export const thermostatSequences: ProgramKind = {
  ...sharedBySequences,
  family: thermostat,
  editorRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieEditScreen',
  defaultValues: id => ({
    customName: `${t('WENDUAI序列温控')}${id}`,
    loopCount: 2,
    loopInterval: 60,
    startIndex: 0,
    endIndex: 0,
  }),
  list: {
    queryAfterDelete: ['rAiTotal'],
    execute: aiStartOptions(AiListType.sequences, { requiresPowerOn: true }),
    showsSortToast: true,
    queryOnClose: ['rAiTotal', [1]],
    hasActionTable: true,
  },
  card: program =>
    card(program, loopIntervalText(truncateDecimal(toMinutes(program.loopInterval ?? NaN), 0), t('ALISLSINDEX分钟'))),
  numberFields: (_, units) => ({
    ...loopFields(wholeNumber({ min: 1 }), intervalInMinutes, t('ALISLSINDEX分钟')),
    ...rangeFields(units, { reminder: 'WENDUAI序列提醒' }),
  }),
};
