/** Asks for the category that devices are to move to, and makes it if it is missing. */
import { canHoldDevices, type UserDeviceClassify } from '../../../accounts/categories';
import { t } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import type { NewCategory } from './NewCategory';
import { NewCategoryDialog, NewCategoryRow } from './NewCategoryDialog';

interface CategoryDialogProps {
  visible: boolean;
  /** All of the account's; those that take no devices are left out. */
  categories: readonly UserDeviceClassify[];
  onChoice: (category: UserDeviceClassify) => void;
  /** A tap beside the card. */
  onClose: () => void;
  newCategory: NewCategory;
}

export const CategoryDialog = ({ categories, newCategory, ...dialog }: CategoryDialogProps) => (
  <>
    <ChoiceDialog
      {...dialog}
      title={t('SC1000145')}
      choices={categories.filter(canHoldDevices).map(category => ({ label: category.name, value: category }))}
    >
      <NewCategoryRow
        text={t('SC1000146')}
        onPress={() => {
          dialog.onClose();
          newCategory.openDialog();
        }}
      />
    </ChoiceDialog>
    <NewCategoryDialog
      category={newCategory}
      title={t('SC1000147')}
      hint={t('SC1000148')}
      buttonText={t('SC1000139')}
    />
  </>
);
