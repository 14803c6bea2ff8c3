/** The screens that edit data groups, one for each generation of supplies. */
import { createScreenVariants } from '../../../navigation/createScreen';
import { supplyGenerations } from '../../kit/dataGroups/DataGroupForm';
import { DataGroupPage } from '../../kit/dataGroups/DataGroupPage';
import { DataGroupEditor } from './DataGroupEditor';

const DataGroupEditorView = ({ screen }: { screen: DataGroupEditor }) => (
  <DataGroupPage form={screen.form} theme={screen.params.theme} />
);

export default createScreenVariants(DataGroupEditor, DataGroupEditorView, supplyGenerations);
