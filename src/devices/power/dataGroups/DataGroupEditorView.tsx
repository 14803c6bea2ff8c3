/** The editor's screen for each generation. */
import { asScreen } from '../../../navigation/asScreen';
import { DataGroupPage } from '../../kit/dataGroups/DataGroupPage';
import { DataGroupEditor, generations } from './DataGroupEditor';

const DataGroupEditorView = ({ screen }: { screen: DataGroupEditor }) => (
  <DataGroupPage form={screen.form} theme={screen.params.theme} />
);

export const dataGroupScreen = (generation: keyof typeof generations) => ({
  default: asScreen(DataGroupEditor, DataGroupEditorView, generations[generation]),
});
