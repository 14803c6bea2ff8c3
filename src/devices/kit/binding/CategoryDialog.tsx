/** Asks for the category that devices are to move to. */
import type { ReactNode } from 'react';

import { takesDevices, type UserDeviceClassify } from '../../../accounts/categories';
import { t } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';

interface CategoryDialogProps {
  visible: boolean;
  /** All of the account's; those that take no devices are left out. */
  categories: readonly UserDeviceClassify[];
  onChoice: (category: UserDeviceClassify) => void;
  /** A tap beside the card. */
  onClose: () => void;
  /** Below the categories. */
  children?: ReactNode;
}

export const CategoryDialog = ({ categories, onChoice, ...dialog }: CategoryDialogProps) => (
  <ChoiceDialog
    {...dialog}
    title={t('SC1000145')}
    choices={categories.filter(takesDevices).map(category => ({ label: category.name, value: category }))}
    onChoice={onChoice}
  />
);
