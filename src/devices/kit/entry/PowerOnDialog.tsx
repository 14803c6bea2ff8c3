/** Asks what a relay shall do when power comes back. A choice counts at once. */
import { t } from '../../../shell/i18n';
import { ChoiceDialog, type ChoiceDialogProps } from '../../../widgets/overlay/ChoiceDialog';

export type PowerOnCode = 0 | 1 | 2;

/** By the code that devices use. */
export const powerOnWords = ['SC1000222', 'SC1000221', 'SC1000223'] as const;

export const PowerOnDialog = (dialog: Omit<ChoiceDialogProps<PowerOnCode>, 'title' | 'choices'>) => (
  <ChoiceDialog<PowerOnCode>
    {...dialog}
    title={t('SC1000257')}
    choices={([1, 0, 2] as const).map(value => ({ label: t(powerOnWords[value]), value }))}
  />
);
