/** What the lists say of a timer and of a delay. */
import { DateUtils } from '../../../shell/dates';
import { joined, t, type TextKey } from '../../../shell/i18n';
import { getChongFuStr } from '../../../widgets/wheels/week';
import type { Phrase } from '../../kit/lists/PhraseLine';
import type { Lines } from '../EntryCard';
import { daysOf, type DingShiRecord } from './record';

const everyDay = '11111110';

const line = (label: TextKey, value: string, mark?: string): Phrase[] => [{ label: `${t(label)}:`, value, mark }];
const shown = (ms: number | undefined, pattern = 'yyyy-MM-dd hh:mm') =>
  ms === undefined ? '--' : DateUtils.formatDate(DateUtils.formatTimeZone(ms), pattern);

export function timerLines(record: DingShiRecord): Lines {
  const { type, xingQi, kaiShiTime, zhiXingTime, zhiXingCommandName, zhiXingWanCheng } = record;
  return type === '0'
    ? [
        [{ value: t('SC100022') }],
        line('SC100023', shown(zhiXingTime)),
        line('SC100024', zhiXingCommandName, zhiXingWanCheng ? t('SC100026') : undefined),
      ]
    : [
        [{ value: joined(t('SC100025'), getChongFuStr(daysOf(xingQi), xingQi === everyDay)) }],
        line('SC100023', shown(kaiShiTime, 'hh:mm')),
        line('SC100024', zhiXingCommandName),
      ];
}

const counted = (number: string, unit: TextKey) => number && joined(number, t(unit));

export function delayLines(record: DingShiRecord): Lines {
  if (record.type !== '2') return [];
  const { yanShiTian, yanShiXiaoShi, yanShiFenZhong } = record;
  const delay = joined(
    counted(yanShiTian, 'SC100063'),
    counted(yanShiXiaoShi, 'SC100064'),
    counted(yanShiFenZhong, 'SC100065'),
  );
  return [
    line('SC100069', shown(record.kaiShiTime)),
    line('SC100070', delay),
    line('SC100071', shown(record.zhiXingTime)),
    line('SC100072', record.zhiXingCommandName, record.zhiXingWanCheng ? t('SC100073') : undefined),
  ];
}
