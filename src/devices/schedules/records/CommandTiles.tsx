/** Tiles to choose the command that a timer, delay or loop runs. */
import { observer } from 'mobx-react-lite';

import { ChoiceTiles, type TileAppearance } from '../../../widgets/entry/ChoiceTiles';
import { colors } from '../../../widgets/theme';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { type CommandCode, commandCodes, type RecordEditor } from './RecordEditor';

const tileAppearances: Record<CommandCode, TileAppearance> = {
  [commandCodes.on]: { icon: 'power', color: colors.good },
  [commandCodes.off]: { icon: 'power', color: colors.quiet },
  [commandCodes.emergencyStop]: { icon: 'emergencyStop', color: colors.bad },
  [commandCodes.endOfEmergencyStop]: { icon: 'play', color: colors.good },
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
  if (!commandList)
    return (
      <ListPlaceholder
        list={commandList}
        hasLoadingFailed={hasLoadingFailed}
        onRetry={() => void editor.getCommand()}
      />
    );
  const choices = commandList.map(({ businessId, code, name }) => ({
    label: name,
    value: businessId,
    ...tileAppearances[code],
  }));
  return <ChoiceTiles {...tilesProps} choices={choices} selected={selectedId} />;
});
