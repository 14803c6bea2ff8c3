/** Cards for the editors of timers, schedules and alarms. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHeader } from '../../../widgets/Page';
import { SegmentedControl } from '../../../widgets/entry/SegmentedControl';
import { cardPadding } from '../../../widgets/theme';
import { WeekButtons, type WeekButtonsProps } from '../../../widgets/wheels/WeekButtons';

/** `headerRight` is shown to the right of the title. */
export const SectionCard = ({
  title,
  headerRight,
  children,
}: {
  title: string;
  headerRight?: ReactNode;
  children?: ReactNode;
}) => (
  <Card>
    <CardHeader title={title}>{headerRight}</CardHeader>
    {children ? <View style={styles.content}>{children}</View> : null}
  </Card>
);

export const RepeatCard = ({ isOnce, onChoice }: { isOnce: boolean; onChoice: (once: boolean) => void }) => (
  <SectionCard title={t('SC10003')}>
    <SegmentedControl
      label={t('SC10003')}
      choices={[
        { label: t('SC10004'), value: true },
        { label: t('SC10005'), value: false },
      ]}
      selected={isOnce}
      onChoice={onChoice}
    />
  </SectionCard>
);

export const WeekdaysCard = (props: WeekButtonsProps) => (
  <SectionCard title={t('SC100010')}>
    <WeekButtons {...props} />
  </SectionCard>
);

/** Shows a date or a time, or a part of them such as the hours. A tap opens the picker. */
export const TimeButton = (props: { label: string; value: string; onPress: () => void; testID: string }) => (
  <ValueBox {...props} style={styles.timeBox} />
);

const styles = StyleSheet.create({
  content: { paddingBottom: cardPadding, gap: 12 },
  timeBox: { minWidth: 64, height: 44, justifyContent: 'center' },
});
