/** The cards that the editors of timers, schedules and alarms are made of. */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { ValueBox } from '../../../widgets/entry/NumberField';
import { Card, CardHead } from '../../../widgets/Page';
import { Segments } from '../../../widgets/entry/Segments';
import { space } from '../../../widgets/theme';
import { WeekButtons, type WeekButtonsProps } from '../../../widgets/wheels/WeekButtons';

/** `beside` stands at the right of the title. */
export const Section = ({ title, beside, children }: { title: string; beside?: ReactNode; children?: ReactNode }) => (
  <Card>
    <CardHead title={title}>{beside}</CardHead>
    {children ? <View style={styles.body}>{children}</View> : null}
  </Card>
);

export const Repeatability = ({ once, onChoice }: { once: boolean; onChoice: (once: boolean) => void }) => (
  <Section title={t('SC10003')}>
    <Segments
      label={t('SC10003')}
      choices={[
        { label: t('SC10004'), value: true },
        { label: t('SC10005'), value: false },
      ]}
      marked={once}
      onChoice={onChoice}
    />
  </Section>
);

export const Week = (week: WeekButtonsProps) => (
  <Section title={t('SC100010')}>
    <WeekButtons {...week} />
  </Section>
);

/** A date, a time or a part of one; a tap opens its picker. */
export const TimeBox = (box: { label: string; value: string; onPress: () => void; testID: string }) => (
  <ValueBox {...box} style={styles.time} />
);

const styles = StyleSheet.create({
  body: { paddingBottom: space, gap: 12 },
  time: { minWidth: 64, height: 44, justifyContent: 'center' },
});
