/** Sequences: the device runs a range of rows from the action table. */
import { keepChinese, t } from '../../../shell/i18n';
import { truncateDecimal } from '../../kit/readings/decimals';
import { AiListType } from '../../kit/readings/entryCounts';
import type { ProgramUnits } from '../ProgramUnits';
import { formatSecondsAsMinutes, loopIntervalRule, createWholeNumberRule } from '../numbers/rules';
import { supplyFamily, regulatorFamily } from '../deviceFamily';
import type { CardText, ProgramKind, LabelledText } from './ProgramKind';
import {
  actionText,
  createAiListMethods,
  createExecuteOptions,
  textOrDashes,
  createLoopFields,
  nameAndLoopCards,
  loopIntervalText,
  repeatText,
  loopCountText,
  startTimeText,
  programTitle,
} from './programTexts';
import { loopedFieldNames, type Program } from './program';

const sharedBySequences = {
  type: AiListType.sequences,
  methods: createAiListMethods('wListScan'),
  fieldNames: [...loopedFieldNames, 'startIndex', 'endIndex'],
  truncatedOnSwitch: ['loopCount', 'loopInterval', 'startIndex', 'endIndex'],
  getFormCards: () => [...nameAndLoopCards, [{ type: 'range' }]],
} satisfies Partial<ProgramKind>;

const formatSequenceCard = (program: Program, loopInterval: LabelledText): CardText => ({
  title: programTitle(program),
  lines: [
    [startTimeText(program)],
    [repeatText(program, { translated: true })],
    [loopCountText(program)],
    [loopInterval],
  ],
  footer: actionText(`${textOrDashes(program.startIndex)} ~ ${textOrDashes(program.endIndex)}`),
});

/** While the number of actions is unknown, the range has no upper limit. */
function getRangeFields({ state }: ProgramUnits, { usesNumericKeyboard }: { usesNumericKeyboard?: true } = {}) {
  const rule = createWholeNumberRule({ max: state.count?.current, maxError: 'WENDUAI序列提醒', usesNumericKeyboard });
  return {
    startIndex: { label: t('WENDURIZHI开始'), rule },
    endIndex: { label: t('WENDURIZHI结束'), rule },
  };
}

export const supplySequences: ProgramKind = {
  ...sharedBySequences,
  family: supplyFamily,
  editorRoute: 'SheBeiCaoZuoIndexDianYuanCaoZuoAIXuLieEditScreen',
  createDefaultValues: () => ({
    customName: keepChinese('自定义名字'),
    loopCount: 2,
    loopInterval: 20,
    startIndex: 0,
    endIndex: 0,
  }),
  list: {
    queryAfterDelete: ['rAiTotal'],
    executeOptions: createExecuteOptions(AiListType.sequences, { closesList: true, queriesStatus: true }),
  },
  formatCard: program => formatSequenceCard(program, loopIntervalText(program.loopInterval, t('SC1000176'))),
  getNumberFields: (_, units) => ({
    ...createLoopFields(
      createWholeNumberRule({ usesNumericKeyboard: true }),
      createWholeNumberRule({ usesNumericKeyboard: true }),
      t('SC1000176'),
    ),
    ...getRangeFields(units, { usesNumericKeyboard: true }),
  }),
};

export const regulatorSequences: ProgramKind = {
  ...sharedBySequences,
  family: regulatorFamily,
  editorRoute: 'SheBeiCaoZuoIndexWenDuCaoZuoAIXuLieEditScreen',
  createDefaultValues: id => ({
    customName: `${t('WENDUAI序列温控')}${id}`,
    loopCount: 2,
    loopInterval: 60,
    startIndex: 0,
    endIndex: 0,
  }),
  list: {
    queryAfterDelete: ['rAiTotal'],
    executeOptions: createExecuteOptions(AiListType.sequences, { requiresPowerOn: true }),
    showsSortToast: true,
    queryOnClose: ['rAiTotal', [1]],
    hasActionTable: true,
  },
  formatCard(program) {
    const minutes = formatSecondsAsMinutes(program.loopInterval ?? NaN);
    return formatSequenceCard(program, loopIntervalText(truncateDecimal(minutes, 0), t('ALISLSINDEX分钟')));
  },
  getNumberFields: (_, units) => ({
    ...createLoopFields(createWholeNumberRule({ min: 1 }), loopIntervalRule, t('ALISLSINDEX分钟')),
    ...getRangeFields(units),
  }),
};
