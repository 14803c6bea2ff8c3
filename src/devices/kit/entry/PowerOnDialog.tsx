/** The dialog for the power-on state of a relay. A choice takes effect without a confirmation. */
import { t, type TextKey } from '../../../shell/i18n';
import { ChoiceDialog, type ChoiceDialogProps } from '../../../widgets/overlay/ChoiceDialog';

export type PowerOnCode = 0 | 1 | 2;

/** The text of each state. The index is the code that devices use. */
export const powerOnTexts = ['SC1000222', 'SC1000221', 'SC1000223'] as const;

/** The order of the choices, from top to bottom. */
const defaultOrder: readonly PowerOnCode[] = [1, 0, 2];

interface PowerOnDialogProps extends Omit<ChoiceDialogProps<PowerOnCode>, 'title' | 'choices'> {
  texts?: Readonly<Record<PowerOnCode, TextKey>>;
  order?: readonly PowerOnCode[];
}

export const PowerOnDialog = ({ texts = powerOnTexts, order = defaultOrder, ...dialog }: PowerOnDialogProps) => (
  <ChoiceDialog<PowerOnCode>
    {...dialog}
    title={t('SC1000257')}
    choices={order.map(value => ({ label: t(texts[value]), value }))}
  />
);
