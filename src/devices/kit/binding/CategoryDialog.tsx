/** The dialog that asks which category to move devices to. Its last row creates a new category. */
import { canAddDevicesTo, type UserDeviceClassify } from '../../../accounts/categories';
import { t } from '../../../shell/i18n';
import { ChoiceDialog } from '../../../widgets/overlay/ChoiceDialog';
import type { NewCategory } from './NewCategory';
import { NewCategoryDialog, NewCategoryRow } from './NewCategoryDialog';

interface CategoryDialogProps {
  visible: boolean;
  /** All categories of the account. The dialog leaves out those that can't hold devices. */
  categories: readonly UserDeviceClassify[];
  onChoice: (category: UserDeviceClassify) => void;
  /** Runs when the dialog should close. */
  onClose: () => void;
  newCategory: NewCategory;
}

export const CategoryDialog = ({ categories, newCategory, ...dialog }: CategoryDialogProps) => (
  <>
    <ChoiceDialog
      {...dialog}
      title={t('SC1000145')}
      choices={categories.filter(canAddDevicesTo).map(category => ({ label: category.name, value: category }))}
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
