/** Tiles to choose the command that a timer, delay or loop runs. */
import { observer } from 'mobx-react-lite';

import { ChoiceTiles, type TileAppearance } from '../../../widgets/entry/ChoiceTiles';
import { colors } from '../../../widgets/theme';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import type { CommandCode, RecordEditor } from './RecordEditor';

const tileAppearances: Record<CommandCode, TileAppearance> = {
  '1': { icon: 'power', color: colors.good },
  '0': { icon: 'power', color: colors.quiet },
  '2': { icon: 'emergencyStop', color: colors.bad },
  '3': { icon: 'play', color: colors.good },
};

interface CommandTilesProps {
  /** The name of the group for screen readers. */
  label: string;
  editor: RecordEditor<object>;
  /** The `businessId` of the selected command. Empty if there is none. */
  selectedId: string;
  onChoice: (businessId: string) => void;
}

export const CommandTiles = observer(({ editor, selectedId, ...tilesProps }: CommandTilesProps) => {
  const { commandList, hasLoadingFailed } = editor.commands;
  return commandList ? (
    <ChoiceTiles
      {...tilesProps}
      choices={commandList.map(({ businessId, code, name }) => ({
        label: name,
        value: businessId,
        ...tileAppearances[code],
      }))}
      selected={selectedId}
    />
  ) : (
    <ListPlaceholder list={commandList} hasLoadingFailed={hasLoadingFailed} onRetry={() => void editor.getCommand()} />
  );
});
