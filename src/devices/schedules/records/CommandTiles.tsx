/** The commands that a record may run, two in a line; one of them is chosen, or none. */
import { observer } from 'mobx-react-lite';

import { ChoiceTiles, type TileLook } from '../../../widgets/entry/ChoiceTiles';
import { colors } from '../../../widgets/theme';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import type { CommandCode, RecordEditor } from './RecordEditor';

const looks: Record<CommandCode, TileLook> = {
  '1': { icon: 'power', color: colors.good },
  '0': { icon: 'power', color: colors.quiet },
  '2': { icon: 'emergencyStop', color: colors.bad },
  '3': { icon: 'play', color: colors.good },
};

interface CommandTilesProps {
  /** What a screen reader calls the group. */
  label: string;
  editor: RecordEditor<object>;
  chosen: string;
  onChoice: (businessId: string) => void;
}

export const CommandTiles = observer(({ editor, chosen, ...group }: CommandTilesProps) => {
  const { commandList, isLost } = editor.commands;
  return commandList ? (
    <ChoiceTiles
      {...group}
      choices={commandList.map(({ businessId, code, name }) => ({ label: name, value: businessId, ...looks[code] }))}
      selected={chosen}
    />
  ) : (
    <ListPlaceholder list={commandList} isLost={isLost} onRetry={() => void editor.getCommand()} />
  );
});
