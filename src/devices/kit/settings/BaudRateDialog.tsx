/** The choice of the rate at which a Wi-Fi module speaks to its controller. */
import { t } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import { baudRates } from './modbus';

export interface BaudRateDialogProps {
  visible: boolean;
  marked?: number;
  onChoice: (rate: number) => void;
  onClose: () => void;
}

export const BaudRateDialog = (props: BaudRateDialogProps) => (
  <ChoiceDialog
    {...props}
    title={t('INDEXWENDU01选择波特率')}
    titleCloses
    choices={baudRates.map(rate => ({ label: String(rate), value: rate }))}
  />
);
