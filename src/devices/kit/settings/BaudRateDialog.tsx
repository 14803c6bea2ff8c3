/** A dialog to choose the baud rate between a Wi-Fi module and its controller. */
import { t } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { parseNumber } from '../readings/parseNumber';
import { baudRates } from './modbus';

export interface BaudRateDialogProps {
  visible: boolean;
  rates?: readonly number[];
  /** The current rate, as the device reported it. */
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
    selected={parseNumber(rate)}
  />
);
