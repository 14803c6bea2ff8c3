/** The commands that a record may run, two in a line; one of them is chosen, or none. */
import { StyleSheet, View } from 'react-native';

import { Picture, type PictureName } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { CommandCode, DeviceCommand } from './RecordEditor';

const looks: Record<CommandCode, { name: PictureName; color: string }> = {
  '1': { name: 'power', color: colors.good },
  '0': { name: 'power', color: colors.quiet },
  '2': { name: 'emergencyStop', color: colors.bad },
  '3': { name: 'play', color: colors.good },
};

interface CommandTilesProps {
  /** What a screen reader calls the group. */
  label: string;
  commandList: readonly DeviceCommand[];
  chosen: string;
  onChoice: (businessId: string) => void;
}

export const CommandTiles = ({ label, commandList, chosen, onChoice }: CommandTilesProps) => (
  <View role="radiogroup" aria-label={label} style={styles.tiles}>
    {commandList.map(({ businessId, code, name }) => {
      const on = businessId === chosen;
      return (
        <Touch
          key={businessId}
          role="radio"
          on={on}
          onPress={() => onChoice(businessId)}
          style={[styles.tile, on && styles.chosen]}
        >
          <View style={styles.mark}>
            <Picture name={on ? 'checked' : 'unchecked'} size={20} color={on ? colors.accent : colors.offline} />
          </View>
          <Picture {...looks[code]} size={36} />
          <Text numberOfLines={2} style={styles.name}>
            {name}
          </Text>
        </Touch>
      );
    })}
  </View>
);

const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', rowGap: 12 },
  tile: {
    width: '48%',
    minHeight: 100,
    padding: 10,
    gap: 6,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.field,
    borderWidth: 1.5,
    borderColor: colors.line,
  },
  chosen: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  mark: { position: 'absolute', top: 8, right: 8 },
  name: { textAlign: 'center', fontWeight: '600' },
});
