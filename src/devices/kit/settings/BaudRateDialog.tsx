/** The choice of the rate at which a Wi-Fi module speaks to its controller. */
import { t } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { numberOf } from '../readings/numberOf';
import { baudRates } from './modbus';

export interface BaudRateDialogProps {
  visible: boolean;
  rates?: readonly number[];
  /** In force, as the device has told it. */
  rate: unknown;
  onChoice: (rate: number) => void;
  onClose: () => void;
}

export const BaudRateDialog = ({ rates = baudRates, rate, ...dialog }: BaudRateDialogProps) => (
  <ChoiceDialog
    {...dialog}
    title={t('INDEXWENDU01选择波特率')}
    closeOnTitlePress
    choices={rates.map(value => ({ label: String(value), value }))}
    selected={numberOf(rate)}
  />
);
